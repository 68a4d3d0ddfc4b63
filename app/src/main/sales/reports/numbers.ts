// Numbers and currencies as stores write them: 1,234.56 and 1.234,56, (12.50) and 12.50-, US$3 and 3 EUR.

/** A number where a workbook holds one, else text. */
export type Cell = string | number

export const ISO = new Set(
  (
    'USD EUR GBP CAD AUD JPY INR BRL MXN NZD CHF SEK NOK DKK PLN CZK HUF ZAR SGD HKD TRY CNY KRW TWD ' +
    'THB PHP IDR MYR ILS AED SAR EGP RUB UAH RON BGN CLP COP PEN ARS NGN KES VND PKR BDT ISK QAR KWD ' +
    'LBP JOD MAD TND DZD IQD OMR BHD'
  ).split(' '),
)

/** The dollar and the yen sign alone stand for several currencies and are not here. */
const SIGN = new Map(
  Object.entries({
    '€': 'EUR',
    '£': 'GBP',
    '₹': 'INR',
    '₩': 'KRW',
    '₺': 'TRY',
    '₪': 'ILS',
    '₽': 'RUB',
    '₴': 'UAH',
    '₦': 'NGN',
    '₱': 'PHP',
    '₫': 'VND',
    '฿': 'THB',
    US$: 'USD',
    CA$: 'CAD',
    C$: 'CAD',
    A$: 'AUD',
    AU$: 'AUD',
    NZ$: 'NZD',
    R$: 'BRL',
    HK$: 'HKD',
    S$: 'SGD',
    MX$: 'MXN',
  }),
)

/** As spreadsheets set to Arabic write them, with a stop or without at the end. */
const ARABIC = new Map(
  Object.entries({
    'د.إ': 'AED',
    'ر.س': 'SAR',
    'ج.م': 'EGP',
    'ل.ل': 'LBP',
    'د.أ': 'JOD',
    'د.ا': 'JOD',
    'د.ك': 'KWD',
    'ر.ق': 'QAR',
    'ر.ع': 'OMR',
    'د.ب': 'BHD',
    'د.ع': 'IQD',
    'د.م': 'MAD',
    'د.ت': 'TND',
    'د.ج': 'DZD',
  }),
)
const ARABIC_MARK = /(?<!\p{L})(\p{Script=Arabic}\.\p{Script=Arabic})(?!\p{L})\.?/gu

/** An amount with other digits and currency marks as those that are read here. */
const inLatin = (text: string) =>
  latinDigits(text).replace(ARABIC_MARK, (mark, letters: string) => ARABIC.get(letters) ?? mark)

const CUR = '(?:[A-Z]{1,3}\\$|[A-Z]{3}|[$€£¥₹₩₽₺₪฿₫₴₦₱]|kr\\.?|zł|Kč)'
const CUR_BEFORE = new RegExp(`^${CUR}`)
const CUR_AFTER = new RegExp(`${CUR}$`)
const NAMED = '([A-Z]{1,3}\\$|[A-Z]{3}|[€£₹₩₺₪₽₴₦₱₫฿])'
const NAMED_BEFORE = new RegExp(`^[-+(−]?${NAMED}`)
const NAMED_AFTER = new RegExp(`${NAMED}\\)?$`)

/** No number is longer; the patterns are kept from whole paragraphs. */
const LONGEST = 60
/** Reads the same in every table: digits, and a point that can't be a thousands mark. */
const PLAIN = /^\d{1,15}(?:\.\d{1,2})?$/

/** What a store writes where there is nothing to say. */
export const NOTHING = /^(?:-+|[—–]|n\/a|na|null|none|nil)$/i

const OTHER_DIGITS = /[\u0660-\u0669\u06f0-\u06f9\u066b\u066c\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/

/**
 * Arabic and Persian digits as those that are read here, with their own marks for decimals and thousands, and without the
 * unseen ones that keep them in order between such words.
 */
export const latinDigits = (text: string) =>
  OTHER_DIGITS.test(text)
    ? text
        .replace(/[\u0660-\u0669\u06f0-\u06f9]/g, digit => String(digit.charCodeAt(0) & 15))
        .replaceAll('\u066b', '.')
        .replace(/[\u066c\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g, '')
    : text

/** The text without white space, signs and currency marks. */
export function bare(cell: Cell) {
  const written = String(cell)
  let text =
    written.length > 4 * LONGEST
      ? ''
      : inLatin(written)
          .replace(/\s+/g, '')
          .replace(/(?<=\d)['’](?=\d)/g, '')
  let signs = 0
  if (text.startsWith('(') && text.endsWith(')')) {
    signs++
    text = text.slice(1, -1)
  }
  for (let pass = 0; pass < 3; pass++) {
    const before = text
    if (/^[-−–]/.test(text)) {
      signs++
      text = text.slice(1)
    } else if (text.startsWith('+')) text = text.slice(1)
    text = text.replace(CUR_BEFORE, '').replace(CUR_AFTER, '')
    if (/[-−]$/.test(text)) {
      signs++
      text = text.slice(0, -1)
    }
    if (text === before) break
  }
  return { text: signs > 1 || text.length > LONGEST ? '' : text, negative: signs === 1 }
}

function positive(text: string, eu: boolean) {
  if (/^\d+(?:[.,]\d+)?e[-+]?\d+$/i.test(text)) return Number(text.replace(',', '.'))
  if (!/^(?:\d[\d.,]*|[.,]\d+)$/.test(text) || /[.,]$/.test(text)) return null

  const point = text.lastIndexOf('.')
  const comma = text.lastIndexOf(',')
  if (point !== -1 && comma !== -1) {
    const end = Math.max(point, comma)
    const whole = text.slice(0, end).split(point > comma ? ',' : '.')
    return grouped(whole) ? Number(`${whole.join('')}.${text.slice(end + 1)}`) : null
  }
  if (point === -1 && comma === -1) return Number(text)

  const parts = text.split(point === -1 ? ',' : '.')
  if (parts.length > 2) return grouped(parts) ? Number(parts.join('')) : null
  const thousands = grouped(parts) && parts[0] !== '0' && (comma === -1) === eu
  return Number(parts.join(thousands ? '' : '.'))
}

/** 1,234,567, and 12,34,567 as India writes it. */
const grouped = (parts: string[]) => /^\d{1,3}(?: \d{3})+$|^\d{1,2}(?: \d\d)+ \d{3}$/.test(parts.join(' '))

/** Null when the cell is no number. `eu`: its table writes decimals with a comma. */
export function number(cell: Cell | null | undefined, eu = false) {
  if (typeof cell === 'number') return Number.isFinite(cell) ? cell : null
  if (typeof cell !== 'string') return null
  if (PLAIN.test(cell)) return Number(cell)
  const { text, negative } = bare(cell)
  if (!text) return null
  const value = positive(text, eu)
  if (value === null || !Number.isFinite(value)) return null
  return negative && value ? -value : value
}

const habit = (thousands: string, decimal: string) =>
  new RegExp(`^(?:\\d+${decimal}(?:\\d{1,2}|\\d{4,})|\\d{1,3}(?:${thousands}\\d{3})+${decimal}\\d+)$`)
const EUROPEAN = habit('\\.', ',')
const ENGLISH = habit(',', '\\.')

/** Three digits behind the only comma: it is three and a bit, or three thousand. */
const UNCLEAR = /^\d{1,3},\d{3}$/

/**
 * Whether a table writes decimals with a comma. A text that reads both ways, such as 1,234, has no say but where nothing
 * else has one and `likely`, what else is known of the table, speaks for the comma.
 */
export function european(rows: readonly Cell[][], likely = false) {
  let votes = 0
  let isUnclear = false
  for (const row of rows.slice(0, 3000)) {
    for (const cell of row) {
      if (typeof cell !== 'string' || cell.length > 28 || !/\d[.,]\d/.test(cell)) continue
      const { text } = bare(cell)
      if (EUROPEAN.test(text)) votes++
      else if (ENGLISH.test(text)) votes--
      else isUnclear ||= UNCLEAR.test(text)
    }
  }
  return votes > 0 || (votes === 0 && likely && isUnclear)
}

/** The code that a cell of a currency column names; '' when it names none. */
export function currency(cell: Cell) {
  const text = inLatin(String(cell)).trim()
  if (/^[A-Z]{3}$/.test(text)) return text
  const capitals = text.toUpperCase()
  if (/^[A-Z]{3}$/.test(capitals)) return capitals
  const signed = SIGN.get(capitals)
  if (signed) return signed
  for (const [word] of text.matchAll(/(?<!\p{L})[A-Z]{3}(?!\p{L})/gu)) if (ISO.has(word)) return word
  return ''
}

/** The code of the currency that an amount is written with; '' when it carries none. */
export function currencyOf(cell: Cell) {
  if (typeof cell !== 'string' || cell.length > 4 * LONGEST) return ''
  const text = inLatin(cell).replace(/\s+/g, '')
  const mark = (NAMED_BEFORE.exec(text) ?? NAMED_AFTER.exec(text))?.[1] ?? ''
  return SIGN.get(mark) ?? (ISO.has(mark) ? mark : '')
}

/** To so many decimal places, a half going up; 1.005 is a half, though no computer holds it as one. */
export function round(value: number, places: number) {
  if (Number.isInteger(value)) return value + 0
  const scale = 10 ** places
  const scaled = value * scale
  if (!Number.isFinite(scaled)) return Number.isFinite(value) ? value : 0
  const nearest = Math.round(scaled)
  const isHalf = Math.abs(scaled - nearest) > 0.4999
  return (isHalf ? Math.round(Number(scaled.toPrecision(15))) : nearest) / scale + 0
}

const UNEVEN = /^\s|\s$|\s\s|[^\S ]/

/** White space folded to single spaces and gone from the ends. */
export const fold = (text: string) => (UNEVEN.test(text) ? text.replace(/\s+/g, ' ').trim() : text)
