import { rmSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import type { KeyedItem } from '../../../common/records/library-item.ts'
import type { Forge } from '../../lib.ts'
import { desks } from '../../pub/desk.fixture.ts'

declare const QF: Forge

vi.setConfig({ testTimeout: 90_000, expect: { poll: { timeout: 20_000 } } })
const open = desks()

const thing = (ws: 'write' | 'audio', id: string, title: string, more: Partial<KeyedItem> = {}): KeyedItem => ({
  ...{ key: `${ws}:${id}`, ws, id, title, sub: '', updated: 0, cover: '', fromBook: '', listenUrl: '' },
  kind: ws === 'write' ? 'book' : 'audiobook',
  ...more,
})
const LAMP = [thing('write', '7', 'The Lamp'), thing('audio', 'a1', 'The Lamp, read', { fromBook: '7' })]

test('a book and its audiobook are one card, and become one title', async () => {
  const { page, button, group, pub, barriers } = await open({ items: LAMP })
  const said = page.locator('.pub-card > :not(.tile)')
  expect(await said.allTextContents()).toEqual(['The Lamp', 'Book · with its audiobook'])
  expect(await barriers()).toEqual([])
  await page.locator('.pub-card').click()
  await group('The audiobook').getByText('The Lamp, read').waitFor()
  expect(await barriers()).toEqual([])

  await group('The audiobook').getByRole('button', { name: 'Choose another' }).click()
  await button(/^None/).click()
  await group('The audiobook').getByText('None yet').waitFor()
  expect((await pub.ok('pub.find', 'write:7')).rec.parts).toEqual({ book: 'write:7' })

  await page.getByLabel('The day it comes out').fill('2020-03-01')
  await page
    .getByText(/^Was due /)
    .first()
    .waitFor()
  pub.desktop.answers.trash = folder => rmSync(folder, { recursive: true })
  await button('Remove this title from Publish').click()
  await button('Remove').click()
  await page.locator('.pub-card').waitFor()
})

test('a book that has its cover leads to the row of its PDF to read', async () => {
  const { button, page, focused } = await open({
    items: LAMP.slice(0, 1),
    answers: { 'covers.use': () => ({ ok: true, ws: 'write', bookId: '7', title: 'The Lamp' }) },
  })
  await page.evaluate(() => {
    const book = { ws: 'write', id: '7', title: 'The Lamp' }
    const doc = { id: 'c1', title: book.title, size: 'ebook', book, design: null, arts: [{}] }
    const editor = { doc, save: async () => {}, setStatus() {}, fullSize: async () => 'drawn' }
    QF.S.route = { page: 'cover', id: 'c1' }
    QF.coverUseOwn(editor as never)
  })
  await button('A PDF to read').click()
  await expect.poll(focused).toBe('Save the PDF')
  expect(await button('Save the PDF').isVisible()).toBe(true)
})

test('a book that comes into the Library meanwhile is offered without leaving the list', async () => {
  const items = [LAMP[0]]
  const { page, send } = await open({ items })
  await page.getByTitle('Get “The Lamp” ready to publish').waitFor()
  items.push(thing('write', '8', 'Salt Hours'))
  await send('library', { ws: 'write' })
  await page.getByTitle('Get “Salt Hours” ready to publish').waitFor()
})

test('whatever was made can be got ready, however long ago', async () => {
  const items = Array.from({ length: 70 }, (_, n) => thing('write', `${n + 1}`, `Book ${n + 1}`))
  const { page, button } = await open({ items })
  await button(/^Show all /).click()
  await page.getByTitle('Get “Book 70” ready to publish').waitFor()
})

test('details are marked as they are typed, and saved when the desk is left a moment later', async () => {
  const patch = { author: '', language: 'en-GB' }
  const { page, button, toast, stored, barriers } = await open({ section: 'details', patch })
  expect(await button('Details').getAttribute('title')).toBe(
    'Still to fill in: the author, the description and keywords',
  )
  expect(await page.getByLabel('Language').inputValue()).toBe('en-GB')
  await page.getByLabel('ISBN of the paperback').fill('978-0-306-40615-8')
  await page.getByText('Not a valid ISBN').waitFor()

  await page.getByLabel('Add a keyword').fill('salt roads; Ferry  tales; SALT ROADS')
  await page.keyboard.press('Enter')
  await button('Choose').click()
  for (const n of [0, 1, 2, 3, 4, 5, 6]) await page.locator('.pub-headings button').nth(n).click()
  await toast('Six is the most: remove one first.')
  await button('Done').click()
  expect(await barriers()).toEqual([])

  await page.getByLabel('Author', { exact: true }).fill('Mara Ellison')
  await button('All titles').click()
  await expect.poll(stored).toMatchObject({
    author: 'Mara Ellison',
    keywords: ['salt roads', 'Ferry tales'],
    categories: { length: 6 },
    ids: { isbnPrint: '978-0-306-40615-8' },
  })
})

test('drafts wait under their boxes until they are taken; a Stop is silent; no writer leads to set-up', async () => {
  const { page, button, toast, stored, pub } = await open({ section: 'details' })
  await button('Draft what is empty').click()
  await toast('The AI is drafting 5 of them, one after another. Read each, then keep it or not.')
  await page.getByText('The AI’s choice: press the ones to keep').waitFor()
  expect((await stored()).blurb).toBe('')
  await button('Use it').first().click()
  await expect.poll(async () => (await stored()).blurb).not.toBe('')

  const { untilStopped } = await import('../../../main/publish/publish.fixture.ts')
  pub.writer.answer = ({ options }) => untilStopped(options.signal)
  await button('Read my book and say').click()
  await button('Stop').click()
  await button('Read my book and say').waitFor()
  expect(await page.locator('.pub-draft').first().isHidden()).toBe(true)

  await page.setViewportSize({ width: 1000, height: 600 })
  await button('Read my book and say').focus()
  await page.evaluate(() => {
    const field = document.activeElement!.closest('.field')!.querySelector('textarea')!
    field.style.height = `${innerHeight}px`
    document.activeElement!.scrollIntoView({ block: 'center' })
  })
  pub.writer.answer = () => 'A ferry that runs once a year.'
  await page.keyboard.press('Enter')
  const drafted = page.getByText('A ferry that runs once a year.')
  await drafted.waitFor()
  expect(await drafted.evaluate(text => text.getBoundingClientRect().bottom <= innerHeight)).toBe(true)

  pub.writer.name = null
  await button('Read my book and say').click()
  await page.getByRole('dialog', { name: 'Set up a writer first' }).waitFor()
})

test('words that could not be saved when the desk was left are there when it opens again', async () => {
  let isFull = true
  const { page, button, toast, stored, pub } = await open({
    section: 'details',
    answers: {
      'pub.save': (id: string, patch: object) =>
        isFull ? { ok: false, error: 'The disk is full.' } : pub.ask('pub.save', id, patch),
    },
  })
  const description = page.getByRole('textbox', { name: 'Description' })
  await description.fill('An evening’s work')
  await button('All titles').first().click()
  await toast('The disk is full.')
  isFull = false
  await page.getByTitle('Open “The Salt Road”').click()
  await button('Details').click()
  expect(await description.inputValue()).toBe('An evening’s work')
  await expect.poll(async () => (await stored()).blurb).toBe('An evening’s work')
})

test('the top bar names the title once a section’s headline has scrolled away', async () => {
  const { page, button } = await open({ section: 'overview' })
  const opacity = () => page.locator('.top-title').evaluate(title => getComputedStyle(title).opacity)
  await button('Details').click()
  await expect.poll(opacity).toBe('0')
  // Without the rail's title, the bar is the only one to say it.
  await page.setViewportSize({ width: 900, height: 600 })
  await expect.poll(opacity).toBe('1')
  await page.setViewportSize({ width: 1280, height: 800 })
  await expect.poll(opacity).toBe('0')
  await page.getByLabel('Currency').scrollIntoViewIfNeeded()
  await expect.poll(opacity).toBe('1')
})

test('the last section can be reached in a laptop’s low window', async () => {
  const { page, button } = await open({ section: 'overview', width: 911, height: 440 })
  await button('Rights').click({ timeout: 20_000 })
  await page.getByRole('heading', { name: 'Rights' }).waitFor()
})

test('the list’s Back does not lead to the title that was left for it', async () => {
  const { page, button } = await open()
  await page.getByTitle('Open “The Salt Road”').click()
  await button('All titles').click()
  await page.locator('.pub-list:not([aria-busy])').waitFor()
  await button('Back to Write home').waitFor()
})
