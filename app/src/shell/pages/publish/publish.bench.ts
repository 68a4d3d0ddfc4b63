// Each section of a long book's desk in the built suite, from the press in the rail to the picture that shows it.

import { shelf } from '../../../../stand-ins/site/books.ts'
import { ADA } from '../../../../stand-ins/site/people.ts'
import { wholeSuite } from '../../../../test/person.ts'
import { sleep } from '../../../common/time.ts'
import { madeUpBook } from '../../../main/book-rules/made-up-book.fixture.ts'

const ROUNDS = 7

const suite = await wholeSuite({ signedIn: true })
const own = shelf(suite.services)
const book = own.add(ADA.id, { title: 'A long book' })
for (const { title, text } of madeUpBook(50, 3000)) own.addChapter(book, title, text)
const made = await suite.ask('pub.forItem', `write:${book.id}`, { title: 'A long book' })
if (!made.ok) throw new Error(made.error)
const check = await suite.ask('pub.check', made.rec.id)
if (!check.ok) throw new Error(check.error)
console.log(`findings in the book: ${check.counts.total} findings`)

await suite.shell.getByRole('button', { name: 'Publish', exact: true }).click()
await suite.shell.getByTitle('Open “A long book”').click()
await suite.shell.locator('.pub-section').first().waitFor()

async function untilShown(button: HTMLElement) {
  const from = performance.now()
  button.click()
  do await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
  while (document.querySelector('.pub-main .waiting')?.checkVisibility())
  return performance.now() - from
}

for (const button of await suite.shell.locator('.pub-section').all()) {
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    times.push(await button.evaluate(untilShown))
    await sleep(200)
  }
  const median = times.toSorted((a, b) => a - b)[ROUNDS >> 1]
  console.log(`${await button.getAttribute('aria-label')}: ${Math.round(median)} ms (limit 100)`)
}
await suite.end()
