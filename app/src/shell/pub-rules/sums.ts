import { countWords } from '../../common/language/every-script.ts'
import { QF_STORES } from './stores.ts'
import type { StoreRow } from './types.ts'

/** Trim sizes offered where a printer lists none of its own. */
export const TRIMS = [
  { id: '5x8', label: '5 × 8 in', use: 'A small novel' },
  { id: '5.25x8', label: '5.25 × 8 in', use: 'A novel' },
  { id: '5.5x8.5', label: '5.5 × 8.5 in', use: 'A novel (digest)' },
  { id: '6x9', label: '6 × 9 in', use: 'The usual size' },
  { id: '7x10', label: '7 × 10 in', use: 'A comic or a textbook' },
  { id: '6.625x10.25', label: '6.625 × 10.25 in', use: 'A US comic book' },
  { id: '8.5x8.5', label: '8.5 × 8.5 in', use: 'A picture book' },
  { id: '8x10', label: '8 × 10 in', use: 'A picture book' },
  { id: '8.5x11', label: '8.5 × 11 in', use: 'A workbook or an album' },
] as const

export const PRINTERS = [
  ['kdp', 'Amazon KDP'],
  ['ingram', 'IngramSpark'],
  ['bn', 'Barnes & Noble Press'],
  ['d2d', 'Draft2Digital Print'],
] as const

const PRINTER_ROWS = new Map([
  ['ingram', 'ingramspark-print'],
  ['bn', 'bn-press-print'],
  ['d2d', 'd2d-print'],
])

/** Halves go up, also where the machine's binary fraction lies a hair below one. */
export const roundTo = (value: number, places: number) => {
  const scale = 10 ** places
  return Math.floor(Number((value * scale).toPrecision(13)) + 0.5) / scale
}

export const store = (id: string) => QF_STORES.stores.find(row => row.id === id) ?? null

export const words = (text?: string | null) => countWords(text ?? '')

/** A length against a limit, in UTF-16 units; a limit of 0 bounds nothing. */
export function fit(text?: string | null, limit?: number | null) {
  const n = text?.length ?? 0
  const max = limit || 0
  return { n, max, over: max > 0 && n > max, left: max ? max - n : 0 }
}

/** The trim in inches; 6 × 9 for an id that does not read. */
export function trim(id?: string | null) {
  const sides = /^(\d{1,2}(?:\.\d{1,3})?)x(\d{1,2}(?:\.\d{1,3})?)$/.exec(id ?? '')
  return sides ? { w: Number(sides[1]), h: Number(sides[2]) } : { w: 6, h: 9 }
}

/** The id of the stores-table row whose print rules a printer follows. */
export const printerStore = (printer?: string, binding?: string) =>
  PRINTER_ROWS.get(printer ?? '') ?? (binding === 'hardcover' ? 'kdp-hardcover' : 'kdp-paperback')

/** Whether the check digit holds; null when there is nothing to check. */
export function isbnOk(value?: string | number | null) {
  const isbn = String(value ?? '')
    .replace(/[-\s]/g, '')
    .toUpperCase()
  if (!isbn) return null
  const digits = [...isbn].map(char => (char === 'X' ? 10 : Number(char)))
  if (/^\d{13}$/.test(isbn)) return digits.reduce((sum, digit, at) => sum + digit * (at % 2 ? 3 : 1), 0) % 10 === 0
  if (/^\d{9}[\dX]$/.test(isbn)) return digits.reduce((sum, digit, at) => sum + digit * (10 - at), 0) % 11 === 0
  return false
}

/** Printers charge by the page from so many on. */
const PAID_BY_PAGE = 110

/** What one sale pays the author, or null where the store's rates or the price are not known. */
export function royalty(
  row: Pick<StoreRow, 'royalty'> | null | undefined,
  options: { price?: number | string; pages?: number; megabytes?: number } = {},
) {
  const price = Number(options.price) || 0
  const tiers = row?.royalty ?? []
  const tier = tiers.find(one => (!one.min || one.min <= price) && (!one.max || one.max >= price)) ?? tiers.at(-1)
  if (!price || !tier) return null
  let amount = price * tier.rate
  let how = `${Math.round(tier.rate * 100)} % of the price`
  if (tier.printCost) {
    const { fixed, perPage, short } = tier.printCost
    const { pages = 0 } = options
    const cost = pages < PAID_BY_PAGE ? short : fixed + perPage * pages
    amount -= cost
    how += `, less about ${roundTo(cost, 2).toFixed(2)} to print`
  }
  if (tier.deliveryPerMb) {
    const fee = tier.deliveryPerMb * (options.megabytes || 1)
    amount -= fee
    how += `, less a delivery fee of about ${roundTo(fee, 2).toFixed(2)}`
  }
  return { amount: roundTo(Math.max(0, amount), 2), how, tier }
}
