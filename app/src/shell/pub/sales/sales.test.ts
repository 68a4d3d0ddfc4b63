import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import { SAMPLE_BOOK } from '../../../main/publish/sample-book.fixture.ts'
import { desks } from '../desk.fixture.ts'

vi.setConfig({ testTimeout: 90_000 })

const open = desks()

const report = (...lines: string[]) =>
  ['Date,Total Qty,Net due (payable currency),Payable currency,Title,Country,eISBN']
    .concat(lines.map(line => `${line},${SAMPLE_BOOK.title},US,`))
    .join('\n')

const drop = (page: Page, files: [name: string, text: string][]) =>
  page.getByRole('heading', { name: 'Sales', exact: true }).evaluate((element, given) => {
    const dataTransfer = new DataTransfer()
    for (const [name, text] of given) dataTransfer.items.add(new File([text], name))
    element.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }))
  }, files)

test('dropped reports are charted by month, and can be taken out again', async () => {
  const { page, button, barriers, calls } = await open({ section: 'sales' })
  await page.getByText('No sales here yet').waitFor()
  await drop(page, [
    ['kobo.csv', report('2026-01-05,10,20,USD', '2026-02-05,-1,-2,USD', '2026-04-05,5,40,EUR')],
    ...Array.from({ length: 14 }, (): [string, string] => ['statement.pdf', '%PDF-1.4']),
  ])
  await page
    .getByText(/^3 lines brought in from .+ 11 files couldn’t be read\. .+ 3 were left out, from “statement/)
    .waitFor()
  const heights = () => page.locator('.sales-month i').evaluateAll(bars => bars.map(bar => bar.style.height))
  await expect.poll(heights).toEqual(['100%', '3%', '0%', '50%'])
  await button('Earnings').click()
  await page.getByText('currencies are added as they are').waitFor()
  expect(await heights()).toEqual(['50%', '0%', '0%', '100%'])
  expect(await barriers()).toEqual([])

  await button('Take this report out again').click()
  await button('Cancel').click()
  expect(calls('sales.remove')).toEqual([])
  await button('Take this report out again').click()
  await button('Take it out').click()
  await page.getByText('No sales here yet').waitFor()
})

test('a sale by hand keeps what was typed through a refusal and a report, and counts once', async () => {
  const { page, button, toast, barriers, pub } = await open({ section: 'sales' })
  await button('Add a sale by hand').click()
  await page.getByLabel('How many').fill('4')
  await page.getByLabel('What it paid you, in all (USD)').pressSequentially('12,50')
  await page.getByLabel('The date').fill('2199-01-01')
  await button('Add it').click()
  await page.locator('.pub-said.to-check').waitFor()
  expect(await barriers()).toEqual([])
  await drop(page, [['kobo.csv', report('2026-01-05,10,20,USD')]])
  await page.getByText('10 copies sold').waitFor()

  await page.getByLabel('The date').fill('2026-01-20')
  await button('Add it').evaluate((add: HTMLElement) => [add.click(), add.click()])
  await toast('Added.')
  await page.getByText('14 copies sold').waitFor()
  expect(await page.locator('.sales-chart').count()).toBe(0)
  expect(await pub.ok('sales.byHand')).toMatchObject({ sales: [{ units: 4, royalty: 12.5 }] })
})

test('a sale by hand can be taken out alone, and nobody is told that it could come back', async () => {
  const { page, button, calls, barriers, pub } = await open({
    section: 'sales',
    prepare: async pub => {
      for (let units = 1; units <= 10; units++) {
        await pub.ok('sales.add', { title: 'The Fair', date: `2026-01-${10 + units}`, units, store: 'Book fair' })
      }
    },
  })
  const bins = page.getByRole('button', { name: 'Take out this sale of “The Fair”' })
  await bins.first().waitFor()
  expect(await bins.count()).toBe(8)
  await button('Show all 10').click()
  expect(await barriers()).toEqual([])

  await bins.nth(1).click()
  await page.getByText('so it is gone for good').waitFor()
  await button('Take it out').click()
  await expect.poll(() => bins.count()).toBe(9)
  expect((await pub.ok('sales.state')).totals.units).toBe(55 - 9)

  await button('Take out all sales written by hand').click()
  await page.getByText('they are gone for good').waitFor()
  expect(await page.getByText('you can bring it in again').count()).toBe(0)
  await button('Take them out').click()
  await page.getByText('Sales written by hand').waitFor({ state: 'detached' })
  expect(calls('sales.remove')).toHaveLength(2)
})

test('each of many reports can be taken out, also the oldest', async () => {
  const { page, button, pub } = await open({
    section: 'sales',
    prepare: async pub => {
      for (let day = 10; day <= 41; day++) {
        const text = report(`2026-${day < 26 ? '01' : '02'}-${10 + (day % 16)},1,${day},USD`)
        await pub.ok('sales.importBytes', `${day}.csv`, new TextEncoder().encode(text))
      }
    },
  })
  const bins = page.getByRole('button', { name: 'Take this report out again' })
  await bins.first().waitFor()
  expect(await bins.count()).toBe(30)
  await button('Show all 32').click()
  await bins.last().click()
  await button('Take it out').click()
  await expect.poll(() => bins.count()).toBe(31)
  expect((await pub.ok('sales.state')).imports.some(({ file }) => file === '10.csv')).toBe(false)
})

test('lines that were taken for this book by mistake can be given back', async () => {
  const { page, button, pub } = await open({ section: 'sales' })
  await drop(page, [['kobo.csv', report('2026-01-05,10,20,USD').replace(SAMPLE_BOOK.title, '塩の灯台')]])
  await button('This is this book').click()
  await page.getByText('10 copies sold').waitFor()
  await button('Undo').click()
  await button('This is this book').waitFor()
  expect(await pub.ok('sales.state')).toMatchObject({ untied: 1 })
})

test('sales that can’t be read say so, with the way on', async () => {
  let answer: object = { ok: false, error: 'Locked.' }
  const { page, button, pub } = await open({ section: 'sales', answers: { 'sales.state': () => answer } })
  await page.getByText('Your sales couldn’t be read.').waitFor()
  answer = await pub.ok('sales.state')
  await button('Try again').click()
  await page.getByText('No sales here yet').waitFor()
})
