// What the readers of the stores' reports have in common: a line for each row, and its book.

import { type Cell, currency } from './numbers.ts'
import { type Bag, linesOf, S, type Table } from './table.ts'
import type { Line } from './values.ts'

/** Where a table holds what is written alike in every report; -1 for a column that it lacks. */
interface Columns {
  title: number
  author: number
  book?: number
  market?: number
  currency?: number
}

const isWhole = ({ date, units = 0, returned = 0, free = 0, pages = 0, royalty = 0 }: Line) =>
  !!date && !Number.isNaN(units + returned + free + pages + royalty)

/**
 * Adds a table's lines. `says` gives what this store's line says: its date, its copies, its money, and whatever is not
 * simply in its column; null for a line that doesn't count. One without a date, or with words for an amount, is bad.
 */
export function addLines(report: Bag, table: Table, c: Columns, says: (row: Cell[]) => Line | null) {
  report.bad += table.lost
  for (const row of linesOf(table, c.title)) {
    const said = says(row)
    if (!said) continue
    if (!isWhole(said)) {
      report.bad++
      continue
    }
    report.add({
      title: S(row, c.title),
      author: S(row, c.author),
      bookId: row[c.book ?? -1],
      market: S(row, c.market ?? -1),
      currency: currency(row[c.currency ?? -1] ?? ''),
      ...said,
    })
  }
}
