// Adds the sales up, per title, month, store and form. Money is never added across currencies.

import type { SaleFormat } from '../../common/records/sales-row.ts'
import { isRecord } from '../../common/values.ts'
import { type Entry, type ImportRow, storeName, type Tally } from './tally.ts'
import { groupKey, type Titles, titleOf } from './titles.ts'

export interface Sum {
  units: number
  free: number
  pages: number
  /** Money by currency code; '' where the reports name none. */
  royalty: Record<string, number>
}

export interface TitleSum extends Sum {
  /** "r:" and a title's id, else "t:" or "i:" and the name or number that its lines share. */
  key: string
  /** '' for lines tied to no title. */
  recId: string
  title: string
  author: string
  /** The latest date of its lines. */
  last: string
  stores: string[]
}

/** The added-up sales. */
export interface SalesState {
  ok: true
  /** Whether any line counted. */
  has: boolean
  rows: number
  /** The earliest and the latest date; empty without lines. */
  from: string
  to: string
  totals: Sum
  /** Those that earned most first, as are stores and forms. */
  titles: TitleSum[]
  /** Every month from the first to the last, empty ones too. */
  months: (Sum & { month: string })[]
  stores: (Sum & { store: string; name: string })[]
  formats: (Sum & { format: SaleFormat })[]
  /** Every report brought in, whatever was asked; the newest first. */
  imports: ImportRow[]
  /** How many of the lines are tied to no title. */
  untied: number
}

/** One title, months (YYYY-MM) or one store; what is left out sets no bound. */
export interface Narrowing {
  recId?: string
  from?: string
  to?: string
  store?: string
}

/** What one unit is roughly worth in US dollars. Only the order of titles, stores and forms goes by it. */
const ROUGH = new Map(
  Object.entries({
    USD: 1,
    EUR: 1.1,
    GBP: 1.3,
    CHF: 1.15,
    CAD: 0.73,
    AUD: 0.66,
    NZD: 0.6,
    SGD: 0.75,
    JPY: 0.0067,
    INR: 0.012,
    BRL: 0.18,
    MXN: 0.055,
    SEK: 0.095,
    NOK: 0.093,
    DKK: 0.145,
    PLN: 0.25,
    CZK: 0.043,
    HUF: 0.0027,
    ZAR: 0.055,
    HKD: 0.13,
    CNY: 0.14,
    TWD: 0.031,
    KRW: 0.00073,
    TRY: 0.03,
    PHP: 0.017,
    THB: 0.028,
    IDR: 0.000062,
    VND: 0.00004,
    COP: 0.00024,
    CLP: 0.001,
    ARS: 0.001,
    NGN: 0.00065,
  }),
)

const MOST_MONTHS = 1500

/** Whole thousandths, and ten-thousandths of money. */
interface Running {
  units: number
  free: number
  pages: number
  royalty: Map<string, number>
}

const nothing = (): Running => ({ units: 0, free: 0, pages: 0, royalty: new Map() })

function add(sum: Running, { units, free, pages, royalty, currency }: Entry) {
  sum.units += units
  sum.free += free
  sum.pages += pages
  if (royalty) sum.royalty.set(currency, (sum.royalty.get(currency) ?? 0) + royalty)
}

function tidied({ units, free, pages, royalty }: Running): Sum {
  const cents = Array.from(royalty, ([currency, money]) => [currency, Math.round(money / 100) / 100] as const)
  return {
    units: units / 1000,
    free: free / 1000,
    pages: pages / 1000,
    royalty: Object.fromEntries(cents.filter(([, money]) => money)),
  }
}

const worth = ({ royalty }: Sum) =>
  Object.entries(royalty).reduce((total, [currency, money]) => total + money * (ROUGH.get(currency) ?? 1), 0)
const byWorth = (a: Sum, b: Sum) => worth(b) - worth(a) || b.units - a.units

/** Sums by a key, in the order their keys came. */
function groups<Key, Head>(headOf: (key: Key) => Head) {
  const made = new Map<Key, { head: Head; sum: Running }>()
  return {
    of(key: Key) {
      let group = made.get(key)
      if (!group) {
        group = { head: headOf(key), sum: nothing() }
        made.set(key, group)
      }
      return group
    },
    sums: () => Array.from(made.values(), ({ head, sum }) => ({ ...head, ...tidied(sum) })),
  }
}

function monthsBetween(from: string, to: string) {
  const months: string[] = []
  let [year, month] = from.split('-').map(Number) as [number, number]
  for (let next = from; next && next <= to && months.length < MOST_MONTHS; ) {
    months.push(next)
    month++
    if (month > 12) {
      month = 1
      year++
    }
    next = `${String(year).padStart(4, '0')}-${String(month).padStart(2, '0')}`
  }
  return months
}

function narrowed(asked: unknown) {
  const { recId, from, to, store } = isRecord(asked) ? asked : {}
  const text = (value: unknown) => (typeof value === 'string' ? value : '')
  const month = (value: unknown) => /^\d{4}-\d\d/.exec(text(value))?.[0] ?? ''
  return { recId: text(recId), from: month(from), to: month(to), store: text(store) }
}

export function addUp({ books, entries, imports, ties }: Tally, titles: Titles, asked?: unknown): SalesState {
  const only = narrowed(asked)
  const known = books.map(book => {
    const recId = titleOf(book, book.fixed, ties, titles)
    return { ...book, recId, key: groupKey(book, recId, titles) }
  })

  const totals = nothing()
  const byTitle = groups((key: string) => ({
    key,
    recId: '',
    title: '',
    author: '',
    last: '',
    stores: [] as string[],
  }))
  const byMonth = groups((month: string) => ({ month }))
  const byStore = groups((store: string) => ({ store, name: storeName(store) }))
  const byFormat = groups((format: SaleFormat) => ({ format }))
  let [rows, untied, from, to] = [0, 0, '', '']

  for (const entry of entries) {
    const { recId, key, title, author } = known[entry.book]!
    const { month, store } = entry
    if (only.recId && recId !== only.recId) continue
    if ((only.from && month < only.from) || (only.to && month > only.to)) continue
    if (only.store && store !== only.store) continue

    rows += entry.rows
    if (!recId) untied += entry.rows
    if (!from || entry.from < from) from = entry.from
    if (entry.to > to) to = entry.to

    const record = titles.byId.get(recId)
    const { head, sum } = byTitle.of(key)
    if (!head.last) Object.assign(head, { recId, title: record?.title || title })
    head.author ||= record?.author || author
    if (entry.to > head.last) head.last = entry.to
    if (!head.stores.includes(store)) head.stores.push(store)
    for (const part of [totals, sum, byMonth.of(month).sum, byStore.of(store).sum, byFormat.of(entry.format).sum]) {
      add(part, entry)
    }
  }

  const collator = new Intl.Collator()
  return {
    ok: true,
    has: rows > 0,
    rows,
    from,
    to,
    totals: tidied(totals),
    titles: byTitle.sums().sort((a, b) => byWorth(a, b) || collator.compare(a.title, b.title)),
    months: monthsBetween(from.slice(0, 7), to.slice(0, 7)).map(month => ({
      month,
      ...tidied(byMonth.of(month).sum),
    })),
    stores: byStore.sums().sort(byWorth),
    formats: byFormat.sums().sort(byWorth),
    imports,
    untied,
  }
}
