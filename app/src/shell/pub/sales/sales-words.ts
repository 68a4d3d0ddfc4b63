// How the Sales section writes counts, money and months, and what it says after reports were brought in.

import type { SaleFormat } from '../../../common/records/sales-row.ts'
import type { FileReply } from '../../../main/sales/sales.ts'
import type { Sum } from '../../../main/sales/sums.ts'
import { h } from '../../kit/elements.ts'
import { counted, money } from '../kit/figures.ts'

export const FORMAT: Record<SaleFormat, string> = {
  ebook: 'E-book',
  print: 'Print',
  audio: 'Audiobook',
  pages: 'Pages read',
  other: 'Other',
}

export const count = (n: number) => n.toLocaleString()

/** What stands under a row's name. */
export const facts = (...parts: string[]) => h('small.dim', parts.filter(Boolean).join(' · '))

export const copies = (n: number) => counted(n, 'copy', 'copies')
export const lines = (n: number) => counted(n, 'line', 'lines')

const TWO_DECIMALS = { minimumFractionDigits: 2, maximumFractionDigits: 2 }

/** One amount a currency, the largest number first: they are never converted. */
export const amounts = (royalty: Sum['royalty']) =>
  Object.entries(royalty)
    .filter(([, amount]) => Math.abs(amount) >= 0.005)
    .sort(([, one], [, other]) => other - one)
    .map(([currency, amount]) => (currency ? money(amount, currency) : amount.toLocaleString(undefined, TWO_DECIMALS)))

export const paid = (royalty: Sum['royalty']) => amounts(royalty).join(' + ') || '—'

function monthIn(options: Intl.DateTimeFormatOptions) {
  const format = new Intl.DateTimeFormat(undefined, options)
  return (date: string) => {
    const middle = new Date(`${date.slice(0, 7)}-15T12:00:00`)
    return Number.isNaN(middle.getTime()) ? date : format.format(middle)
  }
}

/** For the chart alone: elsewhere a year of two digits reads like a day. */
export const shortMonth = monthIn({ month: 'short', year: '2-digit' })
const longMonth = monthIn({ month: 'long', year: 'numeric' })

export function span(from: string, to: string) {
  if (!from) return ''
  return !to || to.slice(0, 7) === from.slice(0, 7) ? longMonth(from) : `${longMonth(from)} to ${longMonth(to)}`
}

const sum = (files: readonly FileReply[], what: 'added' | 'skipped') => files.reduce((n, file) => n + file[what], 0)

function whatCameIn(read: readonly FileReply[]) {
  if (!read.length) return ''
  const from = read.length === 1 && read[0].storeName ? ` from ${read[0].storeName}` : ''
  const skipped = sum(read, 'skipped')
  const known = skipped ? ` (${count(skipped)} ${skipped === 1 ? 'was' : 'were'} already here)` : ''
  return `${lines(sum(read, 'added'))} brought in${from}${known}.`
}

function whatFailed(failed: readonly FileReply[]) {
  const [first] = failed
  if (!first) return ''
  const why = `“${first.file}”: ${first.error || 'it couldn’t be read.'}`
  if (failed.length === 1) return why
  return `${failed.length} files couldn’t be read.${first.error ? ` ${why}` : ''}`
}

/** Of a folder of reports the person has to know where to go on. */
function whatIsLeft(left: readonly string[], most: number) {
  if (!left.length) return ''
  const which = left.length === 1 ? `“${left[0]}” was left out` : `${left.length} were left out, from “${left[0]}” on`
  return `${which}: drop ${most} files at a time, or choose more with “Bring in a report”.`
}

/** The one toast for all files of a bringing-in; of those dropped, `most` are taken and the others are `left`. */
export function toldOf(files: readonly FileReply[], left: readonly string[] = [], most = 0) {
  const read = files.filter(file => file.ok)
  const warned = read.filter(file => file.warnings?.length)
  const noted = warned.filter(file => file.added).length
  const pointer = noted > 1 ? 'Read the notes beside them below.' : noted ? 'Read the note beside it below.' : ''
  // A report that brought in nothing has no row below: that lines of it couldn't be read is said here or nowhere.
  const unlisted = warned.find(file => !file.added)
  const why = unlisted ? `“${unlisted.file}”: ${unlisted.warnings?.[0]}` : ''
  const failed = whatFailed(files.filter(file => !file.ok))
  const rest = whatIsLeft(left, most)
  const sentences = [whatCameIn(read), failed, why, pointer, rest].filter(Boolean)
  return { text: sentences.join(' ') || 'Nothing new in that report.', ms: pointer || why || rest ? 12_000 : 9000 }
}
