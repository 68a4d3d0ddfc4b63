// From a finished book to its stores, its first readers and its sales, on the built suite.

import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { SAMPLE_BOOK } from '../../src/main/publish/sample-book.fixture.ts'
import { shelf } from '../../stand-ins/site/books.ts'
import { ADA } from '../../stand-ins/site/people.ts'
import { readership } from '../../stand-ins/site/readers.ts'
import { wholeSuite } from '../person.ts'

vi.setConfig({ testTimeout: 90_000 })

let bookKey = ''
const suite = await wholeSuite({
  signedIn: true,
  prepare(_, { services }) {
    const books = shelf(services)
    const book = books.add(services.people.byEmail(ADA.email)!.id, { title: SAMPLE_BOOK.title })
    for (const { title, text } of SAMPLE_BOOK.chapters) books.addChapter(book, title, text)
    bookKey = `write:${book.id}`
  },
})
const { shell, window, dialogs, folder, services } = suite
afterAll(() => suite.end())

const button = (name: string | RegExp) => shell.getByRole('button', { name, exact: true })
const region = (name: string) => shell.getByRole('region', { name, exact: true })
const sees = (words: string | RegExp) => shell.getByText(words, { exact: true }).first().waitFor()
const section = (name: string) => shell.getByRole('navigation', { name: 'Sections' }).getByText(name).click()
const choose = (name: string, label: string) => shell.getByLabel(name, { exact: true }).selectOption({ label })
const clipboard = () => window.evaluate(() => navigator.clipboard.readText())
const soon = <Value>(read: () => Value) => expect.poll(read, { timeout: 20_000 })

async function stored() {
  const answer = await suite.ask('pub.find', bookKey)
  if (!answer.ok) throw new Error('The book has no title on the desk.')
  return answer.rec
}

const AT_AMAZON = 'https://www.amazon.com/dp/B0FERRY001'

test('Rights is answered once, and a store’s checklist is filled in from it and gone through', async () => {
  await button('Publish').click()
  await shell.getByTitle(`Get “${SAMPLE_BOOK.title}” ready to publish`).click()
  await section('Rights')
  await choose('The text', 'AI-generated: an AI made it, even if I edited it')
  await choose('The pictures and the cover', 'No AI')
  await choose('How much did you edit what the AI wrote?', 'A great deal: I rewrote and reshaped it')
  await choose('Add a model', 'Qwen3 8B')
  await sees('May you sell it? Yes')

  await section('Stores')
  await button('Add Amazon KDP (Kindle e-book)').click()
  await sees('Entire work, with extensive editing')
  await shell.getByRole('group', { name: 'Title', exact: true }).getByRole('button', { name: 'Copy' }).click()
  await soon(clipboard).toBe(SAMPLE_BOOK.title)
  for (const step of await region('Its steps').getByRole('checkbox').all()) await step.check()
  await choose('Where it stands', 'Live')
  await shell.getByLabel('The book’s page at this store').fill(AT_AMAZON)
  await window.keyboard.press('Enter')
  await sees('Saved, and added to “Where to buy” on your page (Readers).')
  await button('Open its site').click()
  await soon(suite.opened).toEqual(['https://kdp.amazon.com/'])
  await button('All stores').click()
  await sees('E-book · 8 of 8 steps done · link saved')
  await soon(stored).toMatchObject({
    stores: { 'kdp-ebook': { on: true, status: 'live', url: AT_AMAZON } },
    rights: { models: ['qwen3-8b'] },
  })
})

test('a shared book gets a link for its editor, whose note comes back', async () => {
  await section('Readers')
  await button('Share…').click()
  const sheet = shell.getByRole('dialog')
  await sheet.getByLabel('What can people read?').selectOption({ label: 'The whole book' })
  await sheet.getByRole('button', { name: 'Share', exact: true }).click()
  await sees('Private link · with chapters to read · seen 0 times')
  await window.keyboard.press('Escape')

  await shell.getByLabel('The book’s address at a store').fill('https://payhip.com/b/ferry')
  await button('Add').click()
  await soon(() => readership(services).pages).toMatchObject([
    { links: [{ url: AT_AMAZON }], direct: { host: 'payhip.com' } },
  ])

  await shell.getByLabel('Who the link is for').fill('Mirela')
  await choose('Reader or editor', 'An editor')
  await button('Make a link').click()
  await sees('Made, and the link is copied.')
  await soon(clipboard).toContain('/r/p/')
  const link = await clipboard()
  // The address of the public page is shown before there is one.
  expect((await suite.ask('app.state')).accountsHost).toBe(new URL(link).host)
  const editor = await window.context().newPage()
  await editor.goto(link)
  await editor.getByLabel('What you think').fill('The ferry scene <b>sings</b>.')
  await editor.getByRole('button', { name: 'Send' }).click()
  await editor.getByText('Thank you').waitFor()
  await editor.close()

  await section('Stores')
  await section('Readers')
  await sees('The ferry scene <b>sings</b>.')
  await sees(/^Opened 1 time, last on .+ · Until /)
  await shell.getByTitle('1 new note from a reader').waitFor()
  await button('Read').click()
  await shell.getByTitle('1 new note from a reader').waitFor({ state: 'detached' })
  await button('More').click()
  await shell.getByRole('menuitem', { name: 'Stop this link' }).click()
  await sees(/ · Stopped$/)
})

test('a report is brought in and added up, and counts once when it is dropped again', async () => {
  const report = join(folder, 'kobo.csv')
  const lines = [
    'Date,Country,Title,Author,eISBN,Total Qty,Net due (payable currency),Payable currency',
    `2026-09-03,GB,${SAMPLE_BOOK.title},Ada,,12,33.60,GBP`,
    `2026-10-05,US,${SAMPLE_BOOK.title},Ada,,20,69.80,USD`,
    '2026-10-06,US,A Working Title,Ada,,3,10.47,USD',
  ]
  writeFileSync(report, lines.join('\n'))
  const figures = async () => (await shell.locator('.sales-figure').allTextContents()).join(' | ')

  await section('Sales')
  await button('Bring in a report').click()
  await dialogs.open(report)
  await sees('3 lines brought in from Kobo Writing Life.')
  await soon(figures).toBe('32 copies sold | US$69.80 + £33.60 paid to you')
  await button('This is this book').click()
  await soon(figures).toBe('35 copies sold | US$80.27 + £33.60 paid to you')
  await suite.drop(region('This title'), report)
  await sees('0 lines brought in from Kobo Writing Life (3 were already here).')

  await button('Save everything as a spreadsheet').click()
  await dialogs.save(join(folder, 'Sales.csv'))
  await sees('Saved: Sales.csv')
  expect(readFileSync(join(folder, 'Sales.csv'), 'utf8')).toContain('69.8')
  expect(suite.troubles()).toEqual([])
})
