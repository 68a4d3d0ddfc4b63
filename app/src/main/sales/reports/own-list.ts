// The list that the ledger is saved as, brought back in: every line keeps the store it was sold in.

import type { SaleFormat } from '../../../common/records/sales-row.ts'
import { currency } from './numbers.ts'
import { FORM_NAME, HAND, STORES } from './stores.ts'
import { bag, columns, D, N, type Reader, S, tables } from './table.ts'

const KNOWN = new Map([...STORES, HAND].map(({ id, name }) => [name.toLowerCase(), id]))
const FORMS = new Map(Object.entries(FORM_NAME).map(([id, name]) => [name.toLowerCase(), id as SaleFormat]))

/** A spreadsheet takes a text that begins so for a formula: an apostrophe before it keeps it text. */
export const FORMULA = /^[=+\-@\t\r]/
const unguarded = (text: string) => text.replace(/^'(?=[=+\-@])/, '')

export const own: Reader = doc => {
  const found = tables(doc, H =>
    ['date', 'store', 'title', 'copies', 'paid to you', 'your title', 'report'].every(name => H.has(name)),
  )
  if (!found.length) return null
  const report = bag('own')
  for (const table of found) {
    const c = columns(table.H, {
      date: ['date'],
      store: ['store'],
      title: ['title'],
      author: ['author'],
      book: ['isbn or asin'],
      form: ['form'],
      market: ['market'],
      copies: ['copies'],
      back: ['returned'],
      free: ['given away'],
      pages: ['pages read'],
      paid: ['paid to you'],
      currency: ['currency'],
    })
    report.bad += table.lost
    for (const row of table.data) {
      const [units, returned, free, pages, royalty] = [c.copies, c.back, c.free, c.pages, c.paid].map(column =>
        N(table, row, column),
      ) as [number, number, number, number, number]
      const date = D(table, row, c.date, 'home')
      if (!date || Number.isNaN(units + returned + free + pages + royalty)) {
        report.bad++
        continue
      }
      const place = S(row, c.store)
      const store = KNOWN.get(place.toLowerCase())
      report.add({
        store: store ?? 'other',
        date,
        units,
        returned,
        free,
        pages,
        royalty,
        title: unguarded(S(row, c.title)),
        author: unguarded(S(row, c.author)),
        bookId: row[c.book],
        format: FORMS.get(S(row, c.form).toLowerCase()) ?? 'other',
        market: unguarded(S(row, c.market)) || (store ? '' : place),
        currency: currency(row[c.currency] ?? ''),
      })
    }
  }
  return report
}
