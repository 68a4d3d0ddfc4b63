// A sale that no report counts, written in by the person.

import { PersonError } from '../../common/errors.ts'
import { amountTyped } from '../../common/language/amount.ts'
import { FORMATS } from '../../common/records/sales-row.ts'
import { isRecord } from '../../common/values.ts'
import { keySet, stampedId } from './bring-in.ts'
import { keyOf } from './keys.ts'
import { FULL, type Ledger, type Line, line, MAX_ROWS } from './ledger.ts'
import { date as readDate, STORES } from './reports/index.ts'
import { round } from './reports/numbers.ts'
import { HAND } from './reports/stores.ts'
import { storeName } from './tally.ts'
import { lookUp, type Title, tieOf } from './titles.ts'

/** What the person fills in; only the book, the date and an amount are needed. */
export interface HandSale {
  /** One of the person's titles, or else `title`. */
  recId?: string
  title?: string
  date: string
  units?: number | string
  royalty?: number | string
  currency?: string
  /** A store, or where else it sold. */
  store?: string
  format?: string
  market?: string
  note?: string
}

/** One that was written in, as the list of them shows it. */
export type WrittenSale = Pick<Line, 'id' | 'date' | 'title' | 'format' | 'units' | 'royalty' | 'currency'> & {
  /** Where it sold; '' when that was not said. */
  place: string
}

/** The latest first. */
export const writtenSales = ({ rows }: Ledger): WrittenSale[] =>
  rows
    .filter(({ importId }) => importId === HAND.id)
    .sort((a, b) => (a.date === b.date ? (b.at ?? 0) - (a.at ?? 0) : a.date < b.date ? 1 : -1))
    .map(({ id, date, title, format, units, royalty, currency, store, market }) => {
      const place = [store === HAND.id ? '' : storeName(store), market].filter(Boolean).join(' · ')
      return { id, date, title, format, units, royalty, currency, place }
    })

/** Words that people use for the stores, beside the stores' ids and names. */
const ALIAS = new Map([
  ['amazon', 'amazon'],
  ['kdp', 'amazon'],
  ['kindle', 'amazon'],
  ['draft2digital', 'd2d'],
  ['d2d', 'd2d'],
  ['kobo', 'kobo'],
  ['google', 'google'],
  ['google play', 'google'],
  ['apple', 'apple'],
  ['apple books', 'apple'],
  ['barnes & noble', 'bn'],
  ['barnes and noble', 'bn'],
  ['b&n', 'bn'],
  ['nook', 'bn'],
  ['ingram', 'ingram'],
  ['ingramspark', 'ingram'],
  ['acx', 'acx'],
  ['audible', 'acx'],
  ['findaway', 'inaudio'],
  ['findaway voices', 'inaudio'],
  ['inaudio', 'inaudio'],
  ['streetlib', 'streetlib'],
  ['publishdrive', 'publishdrive'],
])

function storeNamed(place: string) {
  const words = place.toLowerCase()
  const store = STORES.find(({ id, name }) => id !== 'other' && (words === id || words === name.toLowerCase()))
  return store?.id ?? ALIAS.get(words)
}

function amountOf(value: unknown) {
  if (value === undefined || value === null || value === '') return 0
  const amount = typeof value === 'string' ? amountTyped(value) : value
  if (typeof amount !== 'number' || !Number.isFinite(amount))
    throw new PersonError('Write the copies and the money as numbers.')
  return amount
}

/** The person's evening may already be tomorrow in UTC. */
const latestDay = () => new Date(Date.now() + 36 * 3_600_000).toISOString().slice(0, 10)

function dateOf(value: unknown) {
  const day = readDate(typeof value === 'string' ? value.trim() : '', 'dmy')
  if (!day) throw new PersonError('Say when it was sold.')
  if (day > latestDay()) throw new PersonError('That date hasn’t come yet.')
  return day
}

/** Adds the sale to the ledger in memory and gives its line. Throws the sentence for what is missing. */
export function addByHand(ledger: Ledger, sale: unknown, titles: readonly Title[]): Line {
  const given = isRecord(sale) ? sale : {}
  const known = lookUp(titles)
  const chosen = typeof given.recId === 'string' ? known.byId.get(given.recId) : undefined
  if (given.recId && !chosen) throw new PersonError('That title is no longer here.')
  const title = line(given.title, 300) || line(chosen?.title, 300)
  if (!title) throw new PersonError('Say which book it was.')

  const date = dateOf(given.date)
  const units = amountOf(given.units)
  const royalty = amountOf(given.royalty)
  if (!units && !royalty) throw new PersonError('Say how many copies.')
  if (Math.abs(units) > 10_000_000 || Math.abs(royalty) > 1_000_000_000) {
    throw new PersonError('That number is too large.')
  }
  if (ledger.rows.length >= MAX_ROWS) throw new PersonError(FULL)

  const at = Date.now()
  const place = line(given.store, 60)
  const store = storeNamed(place)
  const currency = typeof given.currency === 'string' ? given.currency.trim().toUpperCase() : ''
  const note = line(given.note, 300)
  const sold: Line = {
    id: stampedId('h', at),
    importId: HAND.id,
    key: '',
    recId: chosen?.id ?? '',
    store: store ?? HAND.id,
    date,
    title,
    author: line(chosen?.author, 200),
    bookId: '',
    format: FORMATS.find(format => format === given.format) ?? 'other',
    market: line(given.market, 80) || (store || /^by hand$/i.test(place) ? '' : place),
    units: round(units, 3),
    returned: units < 0 ? round(-units, 3) : 0,
    free: 0,
    pages: 0,
    royalty: round(royalty, 4),
    currency: /^[A-Z]{3}$/.test(currency) ? currency : '',
    ...(note ? { note } : {}),
    at,
  }
  sold.recId ||= tieOf(sold, ledger.ties, known)

  // The same sale written in twice is two sales.
  const keys = keySet(ledger)
  const bare = keyOf(sold)
  sold.key = bare
  for (let repeat = 1; keys.has(sold.key); repeat++) sold.key = `${bare}#${repeat}`
  keys.add(sold.key)
  ledger.rows.push(sold)
  return sold
}
