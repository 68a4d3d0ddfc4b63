// A written book goes through "Finish it for me", and what was made of it is shared, on the built suite.

import { afterAll, expect, test } from 'vitest'
import { bookCovers } from '../../stand-ins/site/book-covers.ts'
import { shelf } from '../../stand-ins/site/books.ts'
import { ADA } from '../../stand-ins/site/people.ts'
import { shelves } from '../../stand-ins/site/shelf.ts'
import { wholeSuite } from '../person.ts'

const suite = await wholeSuite({ signedIn: true, models: true, voices: true })
const { shell, audio, services } = suite
afterAll(() => suite.end())

const [book] = shelf(services).of(ADA)
const { items } = shelves(services)
const button = (name: string | RegExp) => shell.getByRole('button', { name, exact: true })
const toast = (words: string | RegExp) => shell.locator('.toast').getByText(words).last().waitFor()

async function openBook() {
  await button('Library').click()
  await shell
    .locator('article', { hasText: 'Book' })
    .getByRole('button', { name: book.title, exact: true })
    .first()
    .click()
  await button('Check').waitFor()
}

test('check, cover and audiobook follow each other, also after a restart in between', async () => {
  await openBook()
  await button('Check').click()
  await button('Finish it for me').click()
  await shell.getByText(`Finishing “${book.title}” for you`).waitFor()
  await button('Go on to the cover').click()
  await shell.getByText(/^Your choice: the cover\./).waitFor()

  await suite.restart()
  await shell.locator('.finish-bar').getByRole('button', { name: 'Use it for this book' }).click()
  await toast(/^Last step: choose a narrator/)
  expect(bookCovers(services)[book.id]).toBeDefined()
  await audio.getByText(book.title).first().waitFor()
}, 150_000)

test('the book is shared, put on a new public page, and taken back', async () => {
  await openBook()
  await button('Share').click()
  const sheet = shell.getByRole('dialog')
  const inSheet = (name: string) => sheet.last().getByRole('button', { name, exact: true })
  await sheet.getByLabel('A few words about it (optional)').fill('A ferryman counts his sacks.')
  await sheet.getByLabel('What can people read?').selectOption('first')
  await sheet.getByLabel('Also show it on my public page').check()
  await inSheet('Share').click()
  await inSheet('Not now').click()
  await expect.poll(() => sheet.getByLabel('Also show it on my public page').isChecked()).toBe(false)
  expect(items).toEqual([])

  await inSheet('Share').click()
  await sheet.getByAltText('QR code of the link').waitFor()
  expect(items).toMatchObject([{ blurb: 'A ferryman counts his sacks.', visibility: 'link', chapters: { length: 1 } }])
  expect(items[0].cover).not.toBe('')

  await sheet.getByLabel('Also show it on my public page').check()
  await inSheet('Save changes').click()
  await shell.getByLabel('The address of your page').pressSequentially('Ink & Paper!')
  expect(await shell.getByLabel('The address of your page').inputValue()).toBe('ink-paper-')
  await inSheet('Make my page').click()
  await sheet.getByText('On your public page, and open to anyone with this link.').waitFor()
  expect(shelves(services).profiles[ADA.id]).toMatchObject({ handle: 'ink-paper', public: true })

  services.troubles.push({ path: '/wp-json/quillane/v1/shelf/items/', how: 'cut' })
  await inSheet('Stop sharing').click()
  await inSheet('Keep sharing').waitFor()
  await inSheet('Stop sharing').click()
  await sheet
    .getByRole('alert')
    .getByText(/^Can’t reach Quillane Forge/)
    .waitFor()
  services.troubles.length = 0
  await inSheet('Stop sharing').click()
  await inSheet('Keep sharing').waitFor()
  await inSheet('Stop sharing').click()
  await toast('No longer shared.')
  expect(items).toEqual([])
  expect([suite.errors, suite.refused]).toEqual([[], []])
}, 120_000)
