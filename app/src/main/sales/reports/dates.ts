// Days and months, written in a dozen ways. A day is YYYY-MM-DD, a month YYYY-MM, and '' no date.

import { type Cell, latinDigits } from './numbers.ts'

/** Which number comes first in a date such as 03/04/2026. */
export type Order = 'dmy' | 'mdy'

const MONTHS = new Map(
  'january february march april may june july august september october november december'
    .split(' ')
    .flatMap((name, i): [string, number][] => [
      [name, i + 1],
      [name.slice(0, 3), i + 1],
    ]),
).set('sept', 9)

const monthOf = (word = '') => MONTHS.get(word.toLowerCase())

/** The languages whose spreadsheets write "Okt 26" where a report had "2026-10", and whose authors keep lists of their own. */
const LANGUAGES = ['de', 'fr', 'es', 'it', 'nl', 'sv', 'da', 'nb', 'fi', 'pl', 'cs', 'pt', 'hu', 'tr', 'ru', 'ar', 'he']
let elsewhere: Map<string, number> | undefined

function monthsElsewhere() {
  const months = new Map([['mrz', 3]])
  for (const language of LANGUAGES) {
    for (const month of ['short', 'long'] as const) {
      // Beside a day some languages bend the name.
      for (const day of [undefined, 'numeric'] as const) {
        const format = new Intl.DateTimeFormat(language, { month, day, timeZone: 'UTC' })
        for (let i = 0; i < 12; i++) {
          const name = format.formatToParts(Date.UTC(2026, i, 15)).find(({ type }) => type === 'month')?.value ?? ''
          months.set(name.toLowerCase().replace(/\.$/, ''), i + 1)
        }
      }
    }
  }
  return months
}

/** Of a cell that is nothing but a date: in running text "pro" is no Czech December. */
const monthOfCell = (word = '') => monthOf(word) ?? (elsewhere ??= monthsElsewhere()).get(word.toLowerCase())
const pad = (n: number) => String(n).padStart(2, '0')

/** Which comes first where this computer is: so does a spreadsheet write the dates of whatever it saves again. */
export function homeOrder({ LC_ALL, LC_TIME } = process.env): Order {
  const region = (LC_ALL || LC_TIME || '').replace(/[.@].*/, '').replace('_', '-')
  const isNamed = /^[a-z]{2,3}(?:-(?:[a-z]{2}|\d{3}))?$/i.test(region)
  const parts = new Intl.DateTimeFormat(isNamed ? region : undefined).formatToParts(0).map(({ type }) => type)
  return parts.indexOf('day') < parts.indexOf('month') ? 'dmy' : 'mdy'
}

/** A workbook's day count, in its 1900 system or its 1904 one. */
export function serialDate(count: number, from1904 = false) {
  const days = Math.floor(count) + (from1904 ? 1462 : 0)
  if (!(days > 0 && days < 2_958_466)) return ''
  return new Date(Date.UTC(1899, 11, 30 + days)).toISOString().slice(0, 10)
}

export const year2 = (year: number) => (year < 80 ? 2000 + year : year < 100 ? 1900 + year : year)

export function ymd(year: number, month: number, day?: number) {
  if (!(year >= 1990 && year <= 2100 && month >= 1 && month <= 12)) return ''
  if (day === undefined) return `${year}-${pad(month)}`
  const last = new Date(Date.UTC(year, month, 0)).getUTCDate()
  return day >= 1 && day <= last ? `${year}-${pad(month)}-${pad(day)}` : ''
}

/**
 * "5. 10. 2026", "2026. 10. 05." and "5.10.2026 г.", as Czech, Croatian, Hungarian and Bulgarian spreadsheets write them,
 * without what is spare.
 */
const evenDots = (text: string) =>
  /^\d{1,4}\. ?\d{1,2}\. ?\d{1,4}(?:\.| ?г\.)?$/.test(text)
    ? text.replace(/\. /g, '.').replace(/(?: ?г)?\.$/, '')
    : text

const TIME = /(?:T| )\d{1,2}:\d{2}(?::\d{2}(?:[.,]\d+)?)? ?(?:[ap]\.?m\.?)? ?(?:Z|[a-z]{2,5}|[-+]\d{2}:?\d{2})?$/i

type Form = [pattern: RegExp, read: (parts: string[], order: Order) => string]

const NUMERIC: Form[] = [
  [/^(\d{4})[-/.](\d{1,2})[-/.](\d{1,2})$/, ([y, m, d]) => ymd(+y!, +m!, +d!)],
  [/^(\d{4})[-/.](\d{1,2})$/, ([y, m]) => ymd(+y!, +m!)],
  [/^(\d{4})(\d\d)(\d\d)$/, ([y, m, d]) => ymd(+y!, +m!, +d!)],
  [/^(\d{4})[年년] ?(\d{1,2})[月월](?: ?(\d{1,2})[日일])?$/, ([y, m, d]) => ymd(+y!, +m!, d ? +d : undefined)],
  [
    /^(\d{1,2})[-/.](\d{1,2})[-/.](\d{4}|\d\d)$/,
    ([a, b, y], order) => {
      const year = year2(+y!)
      const dayFirst = ymd(year, +b!, +a!)
      const monthFirst = ymd(year, +a!, +b!)
      return order === 'dmy' ? dayFirst || monthFirst : monthFirst || dayFirst
    },
  ],
  [/^(\d{1,2})[-/.](\d{4})$/, ([m, y]) => ymd(+y!, +m!)],
]

const WORD = String.raw`(\p{L}{3,12})\.?`
const named = (form: string) => new RegExp(`^${form}$`, 'iu')

/** Each is passed over when its word is no month. */
const NAMED: [pattern: RegExp, parts: (found: string[]) => { word?: string; year: number; day?: number }][] = [
  [named(String.raw`${WORD},? (\d{1,2})(?:st|nd|rd|th)?,? (\d{4})`), ([word, d, y]) => ({ word, year: +y!, day: +d! })],
  [
    named(String.raw`(\d{1,2})(?:st|nd|rd|th|\.)?[ -]+(?:de )?${WORD},?[ -]+(?:de )?(\d{4}|\d\d)(?: г\.?)?`),
    ([d, word, y]) => ({ word, year: year2(+y!), day: +d! }),
  ],
  [named(String.raw`${WORD},?(?:[ /-]+| de )(\d{4})`), ([word, y]) => ({ word, year: +y! })],
  [named(String.raw`${WORD}[ /-]+(\d\d)`), ([word, y]) => ({ word, year: year2(+y!) })],
  // As in Russia and Turkey.
  [named(String.raw`(\p{L}{3,12})\.(\d{4}|\d\d)`), ([word, y]) => ({ word, year: year2(+y!) })],
  [named(String.raw`(\d{4})\.?[ -]+${WORD}`), ([y, word]) => ({ word, year: +y! })],
  [named(String.raw`(\d{4})\. ${WORD} (\d{1,2})\.?`), ([y, word, d]) => ({ word, year: +y!, day: +d! })],
]

function countedDate(n: number) {
  if (!Number.isInteger(n)) return n > 32_000 && n < 75_000 ? serialDate(n) : ''
  if (n >= 19_900_101 && n <= 21_001_231) return ymd(Math.floor(n / 10_000), Math.floor(n / 100) % 100, n % 100)
  if (n >= 199_001 && n <= 210_012) return ymd(Math.floor(n / 100), n % 100)
  return n > 32_000 && n < 75_000 ? serialDate(n) : ''
}

/** A day, a month or ''. `order` settles a date whose first two numbers could be either. */
export function date(cell: Cell, order: Order) {
  if (typeof cell === 'number') return countedDate(cell)
  if (cell.length > 200) return ''
  const text = evenDots(latinDigits(cell).replace(/\s+/g, ' ').trim().replace(TIME, '').trim())
  for (const [pattern, read] of NUMERIC) {
    const found = pattern.exec(text)
    if (found) return read(found.slice(1), order)
  }
  for (const [pattern, parts] of NAMED) {
    const found = pattern.exec(text)
    if (!found) continue
    const { word, year, day } = parts(found.slice(1))
    const month = monthOfCell(word)
    if (month) return ymd(year, month, day)
  }
  return ''
}

const EITHER_WAY = /^\s*(\d{1,2})([-/.]) ?(\d{1,2})[-/.] ?\d{2,4}\.?(?![-/.\d])/

const eitherWay = (cell: Cell | undefined) => (typeof cell === 'string' ? EITHER_WAY.exec(latinDigits(cell)) : null)

/** Whether it is a date whose day and month only their order tells apart. */
export const isEitherWay = (cell: Cell | undefined) => eitherWay(cell) !== null

/** Dots say that the day comes first: so does a spreadsheet write the dates of any report in Germany or Poland. */
export const isDotted = (cell: Cell | undefined) => eitherWay(cell)?.[2] === '.'

/** What the days after the twelfth say of how the cells' dates are written; null when there are none or they disagree. */
export function clearOrder(cells: Iterable<Cell | undefined>): Order | null {
  const votes = new Set<Order>()
  for (const cell of cells) {
    const found = eitherWay(cell)
    if (!found) continue
    const [first, second] = [+found[1]!, +found[3]!]
    if (first > 12 && second <= 12) votes.add('dmy')
    if (second > 12 && first <= 12) votes.add('mdy')
  }
  return votes.size === 1 ? [...votes][0]! : null
}

/** How the cells' dates are written, as far as they say, else the habit. */
export const dateOrder = (cells: readonly (Cell | undefined)[], habit: Order = 'mdy') =>
  clearOrder(cells) ?? (cells.some(isDotted) ? 'dmy' : habit)

/** The date of a line that covers some days: the month when it is a whole one, else the first day. */
export function span(first: string, last: string) {
  const whole =
    first.length === 10 &&
    last.length === 10 &&
    first.endsWith('-01') &&
    first.slice(0, 7) === last.slice(0, 7) &&
    !ymd(+last.slice(0, 4), +last.slice(5, 7), +last.slice(8) + 1)
  return whole ? first.slice(0, 7) : first
}

const DAYS = /(?<!\d)(\d{1,2})[-/.](\d{1,2})[-/.](\d{4})(?!\d)/g

/**
 * The month that some words name. `beside` is text whose dates tell how those of the words are written: of
 * "From 01/10/2026 To 31/10/2026" only the second says that the day comes first.
 */
export function monthIn(words: string, beside = '') {
  const text = words.slice(0, 4000).replace(/\s+/g, ' ')
  for (const [, year, month] of text.matchAll(/(?<!\d)(\d{4})[-/.](0?[1-9]|1[0-2])(?!\d)/g)) {
    const named = ymd(+year!, +month!)
    if (named) return named
  }
  const written = /\b([a-z]{3,9})\.?,? (?:\d{1,2}(?:st|nd|rd|th)?,? )?(\d{4})\b/gi
  for (const [, word, year] of text.matchAll(written)) {
    const month = monthOf(word)
    const named = month && ymd(+year!, month)
    if (named) return named
  }
  const days = [...text.matchAll(DAYS)]
  if (days[0]) {
    const [, first, second, year] = days[0]
    const all = [...days, ...beside.matchAll(DAYS)].map(([day]) => day)
    // Month first is also what the words' own numbers say when nothing settles it.
    const month = dateOrder(all) === 'dmy' || +first! > 12 ? second : first
    return ymd(+year!, +month!)
  }
  const [, month, year] = /(?<!\d)(0?[1-9]|1[0-2])[-/.](\d{4})(?!\d)/.exec(text) ?? []
  return month ? ymd(+year!, +month) : ''
}

/** The month in a file's name, for reports that give none inside. Runs that stores make up are not dates. */
export function monthInName(file: string) {
  const name = file.replace(/\.[a-z0-9]{1,5}$/i, '').slice(-400)
  const [, year, month] = /(?<![a-z\d])(20\d\d)[-_. ]?(0[1-9]|1[0-2])(?:[-_. ]?[0-3]\d)?(?![a-z\d])/i.exec(name) ?? []
  if (year) return ymd(+year, +month!)
  for (const [, word, year] of name.matchAll(/(?<![a-z])([a-z]{3,9})[-_. ]?(20\d\d)(?!\d)/gi)) {
    if (monthOf(word)) return ymd(+year!, monthOf(word)!)
  }
  for (const [, year, word] of name.matchAll(/(?<!\d)(20\d\d)[-_. ]?([a-z]{3,9})(?![a-z])/gi)) {
    if (monthOf(word)) return ymd(+year!, monthOf(word)!)
  }
  const [, first, after] = /(?<![a-z\d])(0[1-9]|1[0-2])[-_. ](20\d\d)(?!\d)/i.exec(name) ?? []
  return first ? ymd(+after!, +first) : ''
}

const PERIOD = /period|month|\bfrom\b|sales for|royalties for|statement for|report for|date range/i
/** The day a report was made is never its period. */
const MADE = /generated|created|downloaded|printed|run on|run date|invoice date|payment date/i

/** The month that the labelled lines above a table name. */
export function topMonth(rows: readonly Cell[][]) {
  const lines = rows
    .slice(0, 25)
    .filter(row => row.filter(cell => cell !== '').length <= 4)
    .map(row => row.join(' ').slice(0, 4000))
  const all = lines.join('\n')
  for (const line of lines) {
    const month = PERIOD.test(line) && !MADE.test(line) && monthIn(line, all)
    if (month) return month
  }
  return ''
}
