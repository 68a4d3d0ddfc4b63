// IngramSpark: the compensation reports, one file a market and currency, and the sales report, which counts copies only.

import { monthIn, monthInName, topMonth } from './dates.ts'
import { currency } from './numbers.ts'
import { addLines } from './store-lines.ts'
import {
  at,
  bag,
  closed,
  columns,
  copies,
  D,
  type Header,
  isTotal,
  like,
  N,
  NO_MONEY,
  type Reader,
  S,
  tables,
} from './table.ts'
import { formatOf } from './values.ts'

const BOOK = ['isbn', 'isbn 13', 'isbn13', 'ean']
/** The year's figures stand beside the month's and are never read. */
const YEAR = /\b(?:ytd|year)\b/
const COPIES = /^(?:(?:mtd )?(?:net )?(?:quantity|qty|units)(?: sold)?|(?:quantity|qty|units)(?: sold)? mtd)$/
const PAID = /^(?:(?:mtd )?(?:net )?(?:pub|publisher) (?:comp|compensation)(?: mtd)?|(?:your |total )?compensation)$/

const isIngram = (H: Header) =>
  H.has('title') &&
  at(H, ...BOOK) !== -1 &&
  (like(H, PAID, YEAR) !== -1 || (H.has('bisac code') && like(H, COPIES, YEAR) !== -1))

/** Where both stand, the net figure is the one with the returns taken off. */
function netFirst(H: Header, fits: RegExp) {
  const net = [...H].find(([name]) => /\bnet\b/.test(name) && fits.test(name) && !YEAR.test(name))
  return net?.[1] ?? like(H, fits, YEAR)
}

export const ingram: Reader = doc => {
  const found = tables(doc, isIngram)
  if (!found.length) return null
  const report = bag('ingram')
  let undated = false

  for (const table of found) {
    const { H, top, sheet } = table
    const c = columns(H, {
      book: BOOK,
      title: ['title'],
      author: ['author'],
      currency: ['currency', 'reporting currency code'],
      market: ['country', 'market', 'sales market', 'description'],
      form: ['format', 'binding'],
      date: ['sales from', 'period', 'period name', 'month', 'date', 'sale date'],
    })
    const counted = netFirst(H, COPIES)
    const paid = netFirst(H, PAID)
    const stated = /\b(?:USD|GBP|EUR|AUD|CAD)\b/.exec([...top.flat(), sheet].join(' '))?.[0] ?? ''
    const month = topMonth(top) || monthInName(doc.name)
    const ebooks = H.has('distribution charge') || /e-?book/i.test(sheet)

    addLines(report, table, c, row => {
      if (isTotal(S(row, c.book))) return null
      const units = N(table, row, counted)
      const royalty = N(table, row, paid)
      const date = D(table, row, c.date) || monthIn(S(row, c.date)) || month
      if (!date) {
        undated = true
        return null
      }
      return {
        date,
        royalty,
        format: ebooks ? 'ebook' : formatOf(S(row, c.form), 'print'),
        currency: currency(row[c.currency] ?? '') || stated,
        ...copies(units),
      }
    })
    if (paid === -1) report.warn(NO_MONEY)
  }
  return closed(report, undated)
}
