// Book numbers, forms of book, and the last step of every line: tidied into a sales row, or dropped.

import { FORMATS, type SaleFormat, type SalesRow } from '../../../common/records/sales-row.ts'
import { type Cell, fold, NOTHING, round } from './numbers.ts'

/** A line as a reader gives it; what it leaves out is empty, zero or the form 'other'. */
export type Line = Partial<Omit<SalesRow, 'bookId'>> & { bookId?: Cell }

/** What a spreadsheet leaves of an ISBN when it saves a text again: 9.78031E+12, the same for many books. */
const isRounded = (cell: Cell) => typeof cell === 'string' && /^\s*\d[.,]?\d*E\+\d\d?\s*$/i.test(cell)

const folded = (text: string, most: number) => fold(text).slice(0, most)

/** A book's number as text, without what stores put round it to keep a spreadsheet from rounding it. */
export function bookId(cell: Cell) {
  if (typeof cell === 'number') return Number.isInteger(cell) && Math.abs(cell) < 1e15 ? String(cell) : ''
  if (/^[\dA-Z][\dA-Z-]{4,39}$/.test(cell)) return cell
  const text = cell
    .slice(0, 1000)
    .trim()
    .replace(/^=\s*("?)(.*)\1$/s, '$2')
    .replace(/^['’`]+/, '')
  const id = folded(text, 40)
  return NOTHING.test(id) || isRounded(id) ? '' : id
}

const FORMS: readonly [RegExp, SaleFormat][] = [
  [/audio|narrat/, 'audio'],
  [/page|kenp|subscription read/, 'pages'],
  [/e-?book|e-?pub|kindle|digital|mobi|\beb\d?\b/, 'ebook'],
  [/paper|hard|print|trade|soft ?cover|(?:pod|book)\b|^(?:pf|tc|pb|hc|hb)$/, 'print'],
]

export function formatOf(words: string, otherwise: SaleFormat = 'other') {
  const text = words.trim().toLowerCase()
  return (text && FORMS.find(([pattern]) => pattern.test(text))?.[1]) || otherwise
}

const amount = (value: number | undefined, places: number) => (value ? round(value, places) : 0)

/** Null for a line that says nothing: no date, no book, or zeros only. */
export function tidy(line: Line): SalesRow | null {
  const { date = '', currency = '', format } = line
  const row: SalesRow = {
    date: /^\d{4}-\d\d(?:-\d\d)?$/.test(date) ? date : '',
    title: folded(line.title ?? '', 300),
    author: folded(line.author ?? '', 200),
    bookId: bookId(line.bookId ?? ''),
    format: format && FORMATS.includes(format) ? format : 'other',
    market: folded(line.market ?? '', 80),
    units: amount(line.units, 3),
    returned: amount(Math.abs(line.returned ?? 0), 3),
    free: amount(line.free, 3),
    pages: amount(line.pages, 3),
    royalty: amount(line.royalty, 4),
    currency: /^[A-Z]{3}$/.test(currency) ? currency : '',
  }
  const counts = row.units || row.returned || row.free || row.pages || row.royalty
  return row.date && (row.title || row.bookId) && counts ? row : null
}
