// The ledger as a spreadsheet that any program opens, and that the suite reads back without counting a sale twice.

import type { Ledger, Line } from './ledger.ts'
import type { Cell } from './reports/numbers.ts'
import { FORMULA } from './reports/own-list.ts'
import { EXPORT_HEAD, FORM_NAME } from './reports/stores.ts'
import { storeName } from './tally.ts'
import { isFixed, lookUp, type Title, titleOf } from './titles.ts'

function cell(value: Cell) {
  // Numbers leave before the formula check, so a negative amount stays a number and gets no
  // apostrophe.
  if (typeof value === 'number') return Number.isFinite(value) ? String(value) : ''
  const text = FORMULA.test(value) ? `'${value}` : value
  // The apostrophe is already in place here and so lands inside the quotes. A cell such as 5" disc
  // becomes "5"" disc".
  return /[",\r\n]|^\s|\s$/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}

export function savedList(ledger: Ledger, titles: readonly Title[]) {
  const known = lookUp(titles)
  const files = new Map(ledger.imports.map(({ id, file }) => [id, file]))
  const { compare } = new Intl.Collator()
  // Dates compare as text, so a whole month such as 2026-10 comes before 2026-10-05.
  const byDate = (a: Line, b: Line) =>
    (a.date < b.date ? -1 : a.date > b.date ? 1 : 0) || compare(a.store, b.store) || compare(a.title, b.title)

  // Sorting works in place, so it is done on a copy and the ledger keeps its order. The cells
  // below must stay in the order of EXPORT_HEAD.
  const rows = [...ledger.rows].sort(byDate).map((line): Cell[] => {
    // The line's own recId is passed on only if it is fixed; an id without a known title leaves
    // its cell empty.
    const title = titleOf(line, isFixed(line) ? line.recId : '', ledger.ties, known)
    return [
      line.date,
      storeName(line.store),
      line.title,
      line.author,
      line.bookId,
      FORM_NAME[line.format],
      line.market,
      line.units,
      line.returned,
      line.free,
      line.pages,
      line.royalty,
      line.currency,
      known.byId.get(title)?.title ?? '',
      files.get(line.importId) ?? '',
      line.note ?? '',
    ]
  })
  // The mark tells a spreadsheet that the accents are UTF-8.
  return `\uFEFF${[[...EXPORT_HEAD], ...rows].map(row => `${row.map(cell).join(',')}\r\n`).join('')}`
}
