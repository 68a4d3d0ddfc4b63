// Each section of a full title's desk, from the press in the rail to the picture that shows it with its answers.

import { type Answers, shellBrowser } from '../../../../test/shell-page.ts'
import { sleep } from '../../../common/time.ts'
import { madeUpBook } from '../../../main/book-check/rules/made-up-book.fixture.ts'
import { publishForTest } from '../../../main/publish/publish.fixture.ts'
import type { Forge } from '../../lib.ts'

declare const QF: Forge

const ROUNDS = 7

const pub = publishForTest()
pub.book.chapters = madeUpBook(50, 3000)
const { id } = await pub.sampleTitle({ blurb: 'Forty sacks of salt go across the estuary. '.repeat(30) })
const { counts } = await pub.ok('pub.check', id)
console.log(`findings in the book: ${counts.total} findings`)

const browser = await shellBrowser()
const { page } = await browser.open(pub.ctx.api as Answers)
await page.evaluate(id => QF.go({ page: 'publish', id }), id)
await page.locator('.pub-section').first().waitFor()

async function untilShown(button: HTMLElement) {
  const from = performance.now()
  button.click()
  do await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
  while (document.querySelector('.pub-main .waiting'))
  return performance.now() - from
}

for (const button of await page.locator('.pub-section').all()) {
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    times.push(await button.evaluate(untilShown))
    await sleep(200)
  }
  const median = times.toSorted((a, b) => a - b)[ROUNDS >> 1]
  console.log(`${await button.getAttribute('aria-label')}: ${Math.round(median)} ms`)
}
await browser.end()
pub.end()
