// A finished title on the Publish desk: e-book, interior, printed cover, a store, a sales report.

import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { strFromU8, unzipSync } from 'fflate'
import type { WholeSuite } from '../person.ts'
import { goHome } from './arrive.ts'
import type { Book } from './book.ts'
import { handsOn, LONG, until, type Walk } from './walk.ts'

const AUTHOR = 'Ada Quill'
const DESCRIPTION = 'Six boats went out at dusk. Mara counts seven coming home, and nobody else will look.'
const AT_AMAZON = 'https://www.amazon.com/dp/B0FERRY001'

/**
 * Needs the program pdfinfo on the computer. It throws when that is missing or ends with an error,
 * so a PDF that it cannot read fails the check too.
 */
const pdfFacts = (file: string) => execFileSync('pdfinfo', [file], { encoding: 'utf8' })

/**
 * Asks the suite and not the screen, by “write:” and the book's id. It fails when the desk does
 * not know the book, so callers can use the record without checking.
 */
async function recordOf(suite: WholeSuite, book: Book) {
  const answer = await suite.ask('pub.find', `write:${book.id}`)
  assert.ok(answer.ok, `“${book.title}” is not on the desk.`)
  return answer.rec
}

const toSection = ({ shell }: WholeSuite, name: string) =>
  shell.getByRole('navigation', { name: 'Sections' }).getByRole('button', { name, exact: true }).click()

async function details({ suite, look, saved }: Walk, book: Book) {
  const { box, button } = handsOn(suite.shell)
  await toSection(suite, 'Details')
  await box('Author').fill(AUTHOR)
  // The check digit is right: weighted 1 and 3 in turn, the first twelve digits add up to 93, and
  // 7 makes it 100.
  await box('ISBN of the paperback').fill('978-0-306-40615-7')
  await box('Description').fill(DESCRIPTION)
  // Typed as one entry, which must become three keywords at the semicolons; the wait below counts
  // them.
  await box('Add a keyword').fill('ferry tales; quiet mystery; fog')
  await suite.window.keyboard.press('Enter')
  await until('the details', async () => (await button('Details').getAttribute('aria-description')) === 'Done')
  // “Done” on the screen is not yet proof of what is kept, so the record is asked as well before
  // the details are claimed as saved.
  await until('the keywords', async () => (await recordOf(suite, book)).keywords.length === 3)
  saved(`the details of “${book.title}”`, async suite => {
    const { author, keywords } = await recordOf(suite, book)
    assert.deepEqual([author, keywords.length], [AUTHOR, 3])
  })
  await look('publish-details')
}

async function files({ suite, turn, look, saved }: Walk, book: Book) {
  const { press, sees } = handsOn(suite.shell)
  // The turn in the name keeps a second walk in the same folder from writing over the first one's
  // files, whose proofs still read them. The check runs as soon as the suite reports the file, and
  // once more as its proof.
  async function save(label: string, name: string, check: (file: string) => void) {
    const file = join(suite.folder, `${turn}-${name}`)
    await press(label)
    await suite.dialogs.save(file)
    await sees(new RegExp(`^Saved.*: ${turn}-${name}$`), LONG)
    check(file)
    saved(`the ${name} of “${book.title}”`, async () => check(file))
  }

  await toSection(suite, 'Cover & files')
  await suite.shell.locator('.pub-print-small > canvas').waitFor()
  await look('publish-files')
  await save('Save the EPUB', 'e-book.epub', file => {
    const inside = Object.entries(unzipSync(readFileSync(file)))
    // An EPUB is a zip, and its .opf file holds the title and the author. The author is there only
    // because the details were filled in before.
    const facts = inside.filter(([name]) => name.endsWith('.opf')).map(([, bytes]) => strFromU8(bytes))
    assert.ok([book.title, AUTHOR].every(words => facts.join().includes(words)))
    assert.ok(inside.some(([name]) => /cover\.jpe?g$/.test(name)))
  })
  await suite.shell.getByRole('combobox', { name: 'Page size', exact: true }).selectOption('6x9')
  // 6 × 9 inches at 72 points each are 432 × 648. The m flag lets ^ match at the line in question,
  // as pdfinfo prints many.
  await save('Save the interior', 'interior.pdf', file => assert.match(pdfFacts(file), /^Page size: +432 x 648 pts/m))
  // The number of pages decides how wide the spine is, and so the width of the whole cover.
  await suite.shell.getByRole('spinbutton', { name: 'Pages', exact: true }).fill('300')
  await suite.window.keyboard.press('Enter')
  // At 300 dots per inch this is 13 × 9.25 inches, which at 72 points are the 936 × 666 that the
  // PDF must have: the screen and the file are held to the same size.
  await sees('3,900 × 2,775 dots')
  await save('Save as PDF', 'cover.pdf', file => assert.match(pdfFacts(file), /^Page size: +936 x 666 pts/m))
}

async function store({ suite, look, saved }: Walk, book: Book) {
  const { shell } = suite
  const { press, sees } = handsOn(shell)
  await toSection(suite, 'Stores')
  await look('publish-stores')
  await press('Add Amazon KDP (Kindle e-book)')
  const steps = shell.getByRole('region', { name: 'Its steps' }).getByRole('checkbox')
  // Playwright's all() does not wait. Without this, a list that is not drawn yet would be empty,
  // and the loop would tick nothing without failing.
  await steps.first().waitFor()
  for (const step of await steps.all()) await step.check()
  await shell.getByLabel('Where it stands', { exact: true }).selectOption({ label: 'Live' })
  await shell.getByLabel('The book’s page at this store').fill(AT_AMAZON)
  await suite.window.keyboard.press('Enter')
  await sees('Saved, and added to “Where to buy” on your page (Readers).')
  saved(`the store of “${book.title}”`, async suite =>
    assert.equal((await recordOf(suite, book)).stores['kdp-ebook']?.url, AT_AMAZON),
  )
  await look('publish-store')
}

async function sales({ suite, turn, look, saved }: Walk, book: Book) {
  const { press, sees } = handsOn(suite.shell)
  const report = join(suite.folder, `kobo-${turn}.csv`)
  // Both lines carry the book's title, by which the proof finds them again. Their amounts, 41.88
  // and 69.80, add up to the 111.68 that the screen must show.
  const lines = [
    'Date,Country,Title,Author,eISBN,Total Qty,Net due (payable currency),Payable currency',
    `2026-09-03,US,${book.title},${AUTHOR},,12,41.88,USD`,
    `2026-10-05,US,${book.title},${AUTHOR},,20,69.80,USD`,
  ]
  writeFileSync(report, lines.join('\n'))
  await toSection(suite, 'Sales')
  await press('Bring in a report')
  await suite.dialogs.open(report)
  await sees('2 lines brought in from Kobo Writing Life.')
  saved(`the sales of “${book.title}”`, async suite =>
    assert.ok(JSON.stringify(await suite.ask('sales.state')).includes(book.title)),
  )
  await sees('US$111.68')
  await look('publish-sales')
}

/**
 * The book must be finished already: its card is found by the exact title, its record by the id.
 */
export async function publishRoad(walk: Walk, book: Book) {
  const { suite, look } = walk
  await goHome(suite, 'Write')
  await handsOn(suite.shell).press('Publish')
  const card = suite.shell.getByTitle(`Get “${book.title}” ready to publish`)
  await card.waitFor()
  await look('publish')
  await card.click()
  await suite.shell.getByRole('group', { name: 'The cover' }).waitFor()
  await look('publish-overview')
  // One after the other, since all work in the same window, and the details come first because the
  // check of the e-book looks for the author entered there.
  for (const step of [details, files, store, sales]) await step(walk, book)
}
