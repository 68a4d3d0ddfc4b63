// A report's lines into the ledger, each sale once.

import { randomBytes } from 'node:crypto'
import { PersonError } from '../../common/errors.ts'
import type { SalesRow } from '../../common/sales-row.ts'
import { keyOf, keysOf } from './keys.ts'
import { FULL, type Ledger, type Line, line, MAX_ROWS, notesOf } from './ledger.ts'
import type { Report } from './reports/index.ts'
import { HAND, OWN } from './reports/stores.ts'
import { lookUp, type Title, tieOf } from './titles.ts'

/** For ids: the time in ms and three random bytes. */
export const stampedId = (kind: 'i' | 'h', at: number) => kind + at.toString(36) + randomBytes(3).toString('hex')

export function keySet(ledger: Ledger) {
  ledger.keys ??= new Set(ledger.rows.map(({ key }) => key))
  return ledger.keys
}

const kindOf = ({ store, format, date }: Line) => `${store} ${format} ${date.slice(0, 7)}`

/** A double count that keys can't see: the same sales by the day and by the month. */
function countedAnotherWay(held: readonly Line[], added: readonly Line[]) {
  const daily = new Set<string>()
  const monthly = new Set<string>()
  for (const line of added) (line.date.length === 7 ? monthly : daily).add(kindOf(line))
  return held.some(line => (line.date.length === 7 ? daily : monthly).has(kindOf(line)))
}

/** A book is found by its number, or by its title where one of the two lines has no number. */
function slotsOf(line: Line, isHeld: boolean) {
  const { name, number } = keysOf(line)
  const [any, bare] = [`any ${name}`, `bare ${name}`]
  const books = number ? [`number ${number}`, isHeld ? any : bare] : isHeld ? [any, bare] : [any]
  return books.map(book => [line.store, book, line.market.toLowerCase(), line.format, line.date].join('\n'))
}

/**
 * The other: one report lists a book's sales singly and another sums them, or a running month was downloaded again, or a
 * spreadsheet saved the report again without the books' numbers, which it had rounded.
 * A held line that this report lists too is no sign of it: the new one is then a further sale.
 */
function summedAnotherWay(held: readonly Line[], added: readonly Line[], listed: (key: string) => boolean) {
  const dates = new Set(added.map(({ date }) => date))
  const others = held.filter(line => line.importId !== HAND.id && dates.has(line.date) && !listed(line.key))
  const slots = new Set(others.flatMap(line => slotsOf(line, true)))
  return slots.size > 0 && added.some(line => slotsOf(line, false).some(slot => slots.has(slot)))
}

/** Written out in full: a copied row takes ten times as long, and there may be 200,000. */
const lineOf = (row: SalesRow, store: string, importId: string): Line => ({
  id: '',
  importId,
  key: '',
  recId: '',
  store,
  date: row.date,
  title: line(row.title, 300),
  author: line(row.author, 200),
  bookId: line(row.bookId, 40),
  format: row.format,
  market: line(row.market, 80),
  units: row.units,
  returned: row.returned,
  free: row.free,
  pages: row.pages,
  royalty: row.royalty,
  currency: row.currency,
})

/** A spreadsheet that saves a list again drops the zeros that an old ISBN begins with: the ledger still has them. */
function withZeros(held: readonly Line[]) {
  let known: Set<string> | undefined
  return (bookId: string) => {
    if (!/^\d{1,9}$/.test(bookId)) return bookId
    known ??= new Set(held.map(line => line.bookId))
    const whole = bookId.padStart(10, '0')
    return known.has(whole) && !known.has(bookId) ? whole : bookId
  }
}

export interface BroughtIn {
  added: number
  skipped: number
  warnings: string[]
  /** Only when lines were added. */
  importId?: string
}

/** Adds the lines that the ledger lacks, in memory. Throws when they would not fit. */
export function bringIn(ledger: Ledger, file: string, report: Report, titles: readonly Title[]): BroughtIn {
  const at = Date.now()
  const importId = stampedId('i', at)
  const keys = keySet(ledger)
  const repeats = new Map<string, number>()
  const again = new Set<string>()
  const lines: Line[] = []
  const whole = withZeros(ledger.rows)

  for (const row of report.rows) {
    const sale = lineOf(row, row.store ?? report.store, importId)
    sale.bookId = whole(sale.bookId)
    const bare = keyOf(sale)
    const repeat = repeats.get(bare) ?? 0
    repeats.set(bare, repeat + 1)
    sale.key = repeat ? `${bare}#${repeat}` : bare
    if (keys.has(sale.key)) {
      again.add(sale.key)
      continue
    }
    sale.id = `${importId}.${lines.length.toString(36)}`
    lines.push(sale)
  }

  const skipped = report.rows.length - lines.length
  if (ledger.rows.length + lines.length > MAX_ROWS) throw new PersonError(FULL, { code: 'full' })
  if (!lines.length) return { added: 0, skipped, warnings: report.warnings }

  const warnings = [...report.warnings]
  const source = report.store === OWN.id ? 'the same store' : report.storeName
  if (countedAnotherWay(ledger.rows, lines)) {
    warnings.push(
      `Your sales already hold a report from ${source} for the same month, counted another way (one by the day, one by the month). If both cover the same sales they are now counted twice: take one of the two out.`,
    )
  } else if (summedAnotherWay(ledger.rows, lines, key => again.has(key))) {
    warnings.push(
      `Your sales already hold a report from ${source} with other figures for the same book and date. If both cover the same sales they are now counted twice: take the older one out, then bring this one in again.`,
    )
  }

  const known = lookUp(titles)
  let [from, to] = [lines[0]!.date, lines[0]!.date]
  for (const sale of lines) {
    sale.recId = tieOf(sale, ledger.ties, known)
    keys.add(sale.key)
    ledger.rows.push(sale)
    if (sale.date < from) from = sale.date
    if (sale.date > to) to = sale.date
  }
  const notes = notesOf(warnings.slice(0, 4))
  ledger.imports.push({
    id: importId,
    file,
    store: report.store,
    rows: lines.length,
    from,
    to,
    at,
    ...(notes.length ? { notes } : {}),
  })
  return { added: lines.length, skipped, warnings, importId }
}
