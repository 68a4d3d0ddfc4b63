// ACX's monthly statement: copies, sales and royalty once for each kind of sale and then for all of them, under the
// same three names each time.

import { date } from './dates.ts'
import { currencyOf } from './numbers.ts'
import {
  allAt,
  bag,
  closed,
  columns,
  copies,
  docMonth,
  type Header,
  isTotal,
  N,
  type Reader,
  S,
  sales,
  tables,
} from './table.ts'

const isStatement = (H: Header) =>
  ['product id', 'title', 'mkt', 'qty', 'net sales', 'royalty earned'].every(name => H.has(name))

export const acxStatement: Reader = doc => {
  const found = tables(doc, isStatement)
  if (!found.length) return null
  const report = bag('acx')
  let undated = false

  for (const table of found) {
    const c = columns(table.H, { book: ['product id'], title: ['title'], author: ['author'], market: ['mkt'] })
    const counted = allAt(table, 'qty').at(-1)!
    const paid = allAt(table, 'royalty earned').at(-1)!
    // The month stands in a cell of its own, with no word before it.
    const stated = table.top.flat().map(cell => date(cell, 'mdy').slice(0, 7))
    const month = stated.find(Boolean) || docMonth(doc)
    report.bad += table.data.filter(row => !S(row, c.title) && S(row, c.book) && !isTotal(S(row, c.book))).length

    for (const row of sales(report, table, c.title)) {
      if (isTotal(S(row, c.market))) continue
      const units = N(table, row, counted)
      const royalty = N(table, row, paid)
      if (!month) undated = true
      else if (Number.isNaN(units + royalty)) report.bad++
      else {
        report.add({
          date: month,
          royalty,
          title: S(row, c.title),
          author: S(row, c.author),
          bookId: row[c.book],
          market: S(row, c.market),
          format: 'audio',
          currency: currencyOf(row[paid] ?? ''),
          ...copies(units),
        })
      }
    }
  }
  return closed(report, undated)
}
