// The Sales section over a full ledger, 200,000 lines: from the press in the rail to the frame that shows the sums.

import { type Answers, shellBrowser } from '../../../../test/shell-page.ts'
import { publishForTest } from '../../../main/publish/publish.fixture.ts'
import type { Forge } from '../../lib.ts'

declare const QF: Forge

const LINES = 200_000
const ROUNDS = 5

function report(title: string) {
  const lines = Array.from({ length: LINES }, (_, i) => {
    const day = new Date(Date.UTC(2020, 0, 1 + Math.floor(i / 100))).toISOString().slice(0, 10)
    const currency = ['USD', 'GBP', 'CAD', 'EUR'][i % 4]
    return `${day},US,${i % 39 ? `Book ${i % 39}` : title},,${1 + (i % 5)},${3.49 * (1 + (i % 5))},${currency}`
  })
  const head = 'Date,Country,Title,eISBN,Total Qty,Net due (payable currency),Payable currency'
  return new TextEncoder().encode([head, ...lines].join('\n'))
}

async function pressToSums() {
  const sections = [...document.querySelectorAll<HTMLElement>('.pub-section')]
  const press = (name: string) => sections.find(button => button.textContent === name)?.click()
  press('Rights')
  await new Promise(requestAnimationFrame)
  const from = performance.now()
  press('Sales')
  while (!document.querySelector('.sales-figures')) await new Promise(requestAnimationFrame)
  await new Promise(resolve => setTimeout(resolve))
  return performance.now() - from
}

const pub = publishForTest()
const { id, title } = await pub.sampleTitle()
const { added } = await pub.ok('sales.importBytes', 'report.csv', report(title))
if (added !== LINES) throw new Error(`Only ${added} lines came in.`)

const browser = await shellBrowser()
const { page } = await browser.open({ ...(pub.ctx.api as Answers) })
await page.evaluate(route => QF.go(route), { page: 'publish', id, section: 'rights' })
await page.locator('.pub-section').first().waitFor()
const times: number[] = []
for (let round = 0; round < ROUNDS; round++) times.push(await page.evaluate(pressToSums))
await browser.end()
pub.end()
console.log(`Sales section over 200,000 lines, slowest of ${ROUNDS}: ${Math.max(...times).toFixed(0)} ms (limit 500)`)
