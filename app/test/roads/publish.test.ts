// From a finished book to the files that a store asks for, at the Publish desk of the built suite.

import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { strFromU8, unzipSync } from 'fflate'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { SAMPLE_BOOK } from '../../src/main/publish/sample-book.fixture.ts'
import { shelf } from '../../stand-ins/site/books.ts'
import { ADA } from '../../stand-ins/site/people.ts'
import { wholeSuite } from '../person.ts'

const suite = await wholeSuite({
  signedIn: true,
  models: true,
  prepare(_profile, { services }) {
    const books = shelf(services)
    const book = books.add(books.of(ADA)[0].owner, { title: SAMPLE_BOOK.title })
    for (const { title, text } of SAMPLE_BOOK.chapters) books.addChapter(book, title, text)
  },
})
const { shell, dialogs, folder } = suite
afterAll(() => suite.end())

const button = (name: string | RegExp) => shell.getByRole('button', { name, exact: true })
const box = (name: string) => shell.getByRole('textbox', { name, exact: true })
const output = (program: string, ...args: string[]) => execFileSync(program, args, { encoding: 'utf8' })

async function save(label: string, name: string) {
  const path = join(folder, name)
  await button(label).click()
  const proposed = await dialogs.save(path)
  await shell.getByText(`Saved: ${name}`).waitFor()
  return { path, proposed: proposed.name }
}

function insideOf(epub: string) {
  const files = Object.entries(unzipSync(readFileSync(epub)))
  const texts = files.filter(([name]) => /\.(xhtml|opf)$/.test(name)).map(([, bytes]) => strFromU8(bytes))
  return { words: texts.join(' '), cover: files.find(([name]) => /cover\.jpe?g$/.test(name))?.[1] }
}

test('a finished book is opened at the desk, and given its details and a cover', async () => {
  await button('Publish').click()
  await shell.getByTitle('Get “The Salt Road” ready to publish').click()
  await button('Details').click()
  await box('Author').fill('Mara Ellison')
  await box('Subtitle').fill('A Tale of the Estuary')
  await box('ISBN of the e-book').fill('978-0-306-40615-7')
  await button('Cover & files').click()
  await button('Make the cover').click()
  await button('Create my cover').click()
  await shell.getByText('The AI designed 3 letterings for this picture.').waitFor()
  await button(/^Back to /).click()
  await shell.locator('.pub-print-small > canvas').waitFor()
}, 90_000)

test('the e-book holds the cover, the details and what was typed a moment ago', async () => {
  await box('Dedication').fill('For the ferrymen')
  const whole = await save('Save the EPUB', 'book.epub')
  expect(whole.proposed).toBe('The Salt Road.epub')
  const { words, cover } = insideOf(whole.path)
  const lastChapter = SAMPLE_BOOK.chapters.at(-1)!.title
  for (const held of ['Mara Ellison', 'A Tale of the Estuary', '9780306406157', 'For the ferrymen', lastChapter])
    expect(words).toContain(held)
  expect(await sharp(cover).metadata()).toMatchObject({ format: 'jpeg', width: 1600, height: 2560 })

  await shell.getByRole('spinbutton', { name: 'How many chapters the sample has' }).fill('1')
  const sample = insideOf((await save('Save the sample', 'sample.epub')).path)
  expect(sample.words).toContain('This is where the sample ends. The whole book is out now.')
  expect(sample.words).not.toContain(lastChapter)
}, 60_000)

test('the interior has the chosen size, and its pages become the title’s count', async () => {
  await shell.getByRole('combobox', { name: 'Page size', exact: true }).selectOption('5x8')
  const { path, proposed } = await save('Save the interior', 'interior.pdf')
  expect(proposed).toBe('The Salt Road (interior 5 x 8).pdf')
  const pages = await shell.getByRole('spinbutton', { name: 'Pages', exact: true }).inputValue()
  const facts = output('pdfinfo', path)
  expect(facts).toMatch(new RegExp(`^Pages: +${pages}$`, 'm'))
  expect(facts).toMatch(/^Page size: +360 x 576 pts/m)
  expect(output('pdftotext', path, '-')).toContain('For the ferrymen')
  expect([suite.errors, suite.refused]).toEqual([[], []])
}, 60_000)
