// ACX's monthly statement: copies, sales and royalty once for each kind of sale and then for all of them, under the
// same three names each time.

import { date } from './dates.ts'
import { currencyOf } from './numbers.ts'
import { addLines } from './store-lines.ts'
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

    addLines(report, table, c, row => {
      if (isTotal(S(row, c.market))) return null
      undated ||= !month
      if (!month) return null
      return {
        date: month,
        royalty: N(table, row, paid),
        format: 'audio',
        currency: currencyOf(row[paid] ?? ''),
        ...copies(N(table, row, counted)),
      }
    })
  }
  return closed(report, undated)
}
