// The ledger boiled down to what sums are made of: lines of one book, store, form, month and currency count as one
// entry. The main process holds this in place of every line.

import type { SaleFormat } from '../../common/records/sales-row.ts'
import type { Import, Ledger, Line } from './ledger.ts'
import { HAND, STORE_NAME } from './reports/stores.ts'
import { isFixed } from './titles.ts'

/** A book as reports name it. */
export interface NamedBook {
  title: string
  author: string
  bookId: string
  /** The title that a line by hand was given for good, or ''. */
  fixed: string
}

export interface Entry {
  /** Its place in the tally's books. */
  book: number
  store: string
  format: SaleFormat
  /** YYYY-MM */
  month: string
  currency: string
  /** How many lines, and their earliest and latest dates. */
  rows: number
  from: string
  to: string
  /** In thousandths, so that long columns add up to the cent. */
  units: number
  free: number
  pages: number
  /** In ten-thousandths. */
  royalty: number
}

/** A report brought in, with the lines it has now; the lines written by hand stand as one more. */
export interface ImportRow extends Import {
  storeName: string
}

export interface Tally {
  books: NamedBook[]
  /** In the order of their first lines. */
  entries: Entry[]
  /** Newest first. */
  imports: ImportRow[]
  ties: Map<string, string>
}

export const storeName = (id: string) => STORE_NAME.get(id) ?? id

const whole = (amount: number, scale: number) => Math.round(amount * scale)

function importRows({ rows, imports }: Ledger): ImportRow[] {
  const counts = new Map<string, number>()
  let hand: ImportRow | null = null
  for (const { importId, date, at = 0 } of rows) {
    const count = (counts.get(importId) ?? 0) + 1
    counts.set(importId, count)
    if (importId !== HAND.id) continue
    hand ??= { id: HAND.id, file: '', store: HAND.id, rows: 0, from: date, to: date, at, storeName: HAND.name }
    hand.rows = count
    if (date < hand.from) hand.from = date
    if (date > hand.to) hand.to = date
    hand.at = Math.max(hand.at, at)
  }
  const reports = imports
    .filter(({ id }) => counts.has(id))
    .map(entry => ({ ...entry, rows: counts.get(entry.id)!, storeName: storeName(entry.store) }))
    .reverse()
  return (hand ? [...reports, hand] : reports).sort((a, b) => b.at - a.at)
}

export function tallyOf(ledger: Ledger): Tally {
  const books: NamedBook[] = []
  const places = new Map<string, { book: number; entries: Map<string, Entry> }>()
  const entries: Entry[] = []

  function placeOf(line: Line) {
    const { title, author, bookId } = line
    const fixed = isFixed(line) ? line.recId : ''
    const name = `${title}\n${author}\n${bookId}\n${fixed}`
    let place = places.get(name)
    if (!place) {
      place = { book: books.length, entries: new Map() }
      books.push({ title, author, bookId, fixed })
      places.set(name, place)
    }
    return place
  }

  for (const line of ledger.rows) {
    const place = placeOf(line)
    const { store, format, date, currency } = line
    const month = date.slice(0, 7)
    const name = `${month}${format}\n${currency}\n${store}`
    let entry = place.entries.get(name)
    if (!entry) {
      const none = { rows: 0, units: 0, free: 0, pages: 0, royalty: 0 }
      entry = { book: place.book, store, format, month, currency, from: date, to: date, ...none }
      place.entries.set(name, entry)
      entries.push(entry)
    }
    entry.rows++
    if (date < entry.from) entry.from = date
    if (date > entry.to) entry.to = date
    entry.units += whole(line.units, 1000)
    entry.free += whole(line.free, 1000)
    entry.pages += whole(line.pages, 1000)
    entry.royalty += whole(line.royalty, 10_000)
  }
  return { books, entries, imports: importRows(ledger), ties: ledger.ties }
}
