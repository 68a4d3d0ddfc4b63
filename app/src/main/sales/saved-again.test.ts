// Reports that a spreadsheet opened and saved again, as it does in the person's country.

import { describe, expect, it } from 'vitest'
import { KOBO, sales, sold } from './bring-in.fixture.ts'
import { addByHand } from './by-hand.ts'
import type { Order } from './reports/dates.ts'
import { csvText, encode, workbook } from './reports/files.fixture.ts'
import type { Cell } from './reports/numbers.ts'
import { REPORTS } from './reports/samples.fixture.ts'
import { savedList } from './saved-list.ts'

type Rows = readonly (readonly Cell[])[]

interface Country {
  name: string
  order: Order
  date: (day: string, month: string, year: string) => string
  decimals: string
  separator: string
}

const COUNTRIES: Country[] = [
  { name: 'the United States', order: 'mdy', date: (d, m, y) => `${+m}/${+d}/${y}`, decimals: '.', separator: ',' },
  { name: 'Britain', order: 'dmy', date: (d, m, y) => `${d}/${m}/${y}`, decimals: '.', separator: ',' },
  { name: 'France', order: 'dmy', date: (d, m, y) => `${d}/${m}/${y}`, decimals: ',', separator: ';' },
  { name: 'Germany', order: 'dmy', date: (d, m, y) => `${d}.${m}.${y}`, decimals: ',', separator: ';' },
]

/** Numbers and dates in the country's form; what its spreadsheet takes for neither stays as it is. */
function savedAgain(rows: Rows, { order, date, decimals, separator }: Country) {
  const cell = (value: Cell): Cell => {
    if (typeof value === 'number') return String(value).replace('.', decimals)
    const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(value) ?? []
    if (year) return date(day!, month!, year)
    const [, a, b, y] = /^(\d\d)\/(\d\d)\/(?:20)?(\d\d)$/.exec(value) ?? []
    const [d, m] = order === 'dmy' ? [a, b] : [b, a]
    return y && +m! <= 12 ? date(d!, m!, `20${y}`) : value
  }
  return encode(
    csvText(
      rows.map(row => row.map(cell)),
      separator,
    ),
  )
}

describe.each(COUNTRIES)('saved again in $name', country => {
  it.each(REPORTS)('a report of $store adds nothing', async ({ file, sheets }) => {
    for (const [name, rows] of Object.entries(sheets)) {
      const { bring } = sales()
      const first = await bring(file, workbook({ [name]: rows })).catch(() => null)
      if (!first?.added) continue
      expect([name, await bring(file, savedAgain(rows, country), country.order)]).toMatchObject([name, { added: 0 }])
    }
  })

  it.each(['mdy', 'dmy'] as const)('a few days’ sales add nothing, on a computer that writes %s', async home => {
    const rows = [KOBO, sold('2026-10-05'), sold('2026-10-07')]
    const { bring, ledger } = sales()
    await bring('kobo.csv', encode(csvText(rows)))
    expect(await bring('again.csv', savedAgain(rows, country), home)).toMatchObject({ added: 0, skipped: 2 })

    for (const date of ['2025-10-05', '2025-11-07']) addByHand(ledger, { title: 'The Fox', date, units: 2 }, [])
    const list = savedList(ledger, []).slice(1).trim().split('\r\n')
    const cells = list.map(line => line.split(',').map((text): Cell => (/^\d+(\.\d+)?$/.test(text) ? +text : text)))
    expect(await bring('Sales.csv', savedAgain(cells, country), home)).toMatchObject({ added: 0, skipped: 4 })
  })
})

it('a book that sells a copy a day keeps its new sales, though other months have held them on those numbers', async () => {
  const { bring } = sales()
  const days = Array.from({ length: 300 }, (_, i) => new Date(Date.UTC(2026, 0, 1 + i)).toISOString().slice(0, 10))
  await bring('kobo.csv', encode(csvText([KOBO, ...days.filter(day => day < '2026-10').map(day => sold(day))])))
  const october = days.filter(day => /^2026-10-0/.test(day)).map(day => sold(day))
  expect(await bring('october.csv', savedAgain([KOBO, ...october], COUNTRIES[0]!))).toMatchObject({ added: 9 })
})
