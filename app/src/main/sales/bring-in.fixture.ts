// Brings reports into a ledger in memory, without a suite round it.

import { bringIn } from './bring-in.ts'
import { clean } from './ledger.ts'
import type { Order } from './reports/dates.ts'
import { parse } from './reports/index.ts'
import type { Cell } from './reports/numbers.ts'

/** An empty ledger, and reports for it. */
export function sales() {
  const ledger = clean(null)
  return {
    ledger,
    async bring(file: string, bytes: Uint8Array, home: Order = 'mdy') {
      const report = await parse(file, bytes, home)
      if (!report.ok) throw new Error(report.error)
      return bringIn(ledger, file, report, [])
    },
  }
}

/** The columns of a report, and a line for one. */
export const KOBO = [
  'Date',
  'Country',
  'Title',
  'Author',
  'eISBN',
  'Total Qty',
  'Net due (Payable Currency)',
  'Payable Currency',
]

interface Sold {
  title?: string
  isbn?: string
  copies?: number
  paid?: number
  currency?: string
  country?: string
}

export const sold = (
  date: string,
  { title = 'The Lamp', isbn = '', copies = 1, paid = 3.49, currency = 'USD', country = 'US' }: Sold = {},
): Cell[] => [date, country, title, 'Ada Venn', isbn, copies, paid, currency]
