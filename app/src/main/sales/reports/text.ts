// Text reports: from bytes in whatever encoding a store wrote them to rows of cells.

import { isUtf8 } from 'node:buffer'
import { decodeBytes } from '../../../common/language/decode.ts'
import { isTotal, type Sheet } from './table.ts'

const MOST_ROWS = 2_000_000

/** UTF-16 without a mark shows by its zero bytes: every other one in text of Latin letters. */
function unmarked16(bytes: Uint8Array) {
  const looked = bytes.subarray(0, 4000)
  if (looked.length < 8) return ''
  const zeros = [0, 0]
  looked.forEach((byte, i) => {
    if (!byte) zeros[i % 2]!++
  })
  const [even, odd] = zeros.map(count => count / looked.length) as [number, number]
  if (odd > 0.3 && even < 0.05) return 'utf-16le'
  return even > 0.3 && odd < 0.05 ? 'utf-16be' : ''
}

const utf16 = (bytes: Uint8Array, label: string) => decodeBytes(bytes.subarray(0, bytes.length & ~1), label)

/** Null when the bytes are something else. */
function utf8(bytes: Uint8Array) {
  return isUtf8(bytes) ? Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('utf8') : null
}

/** A download that broke off inside a letter is still UTF-8, when it has other letters beyond ASCII. */
function cutUtf8(bytes: Uint8Array) {
  const start = bytes.findLastIndex(byte => (byte & 0xc0) !== 0x80)
  const whole = bytes.length - start <= 3 && (bytes[start] ?? 0) >= 0xc2 ? utf8(bytes.subarray(0, start)) : null
  return whole && /[^\0-\x7f]/.test(whole) ? whole : null
}

/** As a Japanese spreadsheet saves it: no other text has kana in it when it is read so. */
function japanese(bytes: Uint8Array) {
  try {
    const text = decodeBytes(bytes, 'shift_jis', true)
    return /[\u3041-\u30fa]/.test(text) ? text : null
  } catch {
    return null
  }
}

/** The text of a file's bytes. */
export function text(bytes: Uint8Array) {
  const [a, b, c] = bytes
  if (a === 0xff && b === 0xfe) return utf16(bytes.subarray(2), 'utf-16le')
  if (a === 0xfe && b === 0xff) return utf16(bytes.subarray(2), 'utf-16be')
  if (a === 0xef && b === 0xbb && c === 0xbf) return decodeBytes(bytes.subarray(3))
  const wide = unmarked16(bytes)
  if (wide) return utf16(bytes, wide)
  return utf8(bytes) ?? cutUtf8(bytes) ?? japanese(bytes) ?? decodeBytes(bytes, 'windows-1252')
}

const isBlank = (row: string[]) => row.every(field => !field || !field.trim())

/** Cuts a text at one separator. Lines without a word are left out. */
export function split(text: string, separator: string, most = MOST_ROWS) {
  const rows: string[][] = []
  const ends = separator.charCodeAt(0)
  let row: string[] = []
  let at = 0

  const endLine = () => {
    if (!isBlank(row)) rows.push(row)
    row = []
  }
  while (at < text.length && rows.length < most) {
    let field = ''
    if (text[at] === '"') {
      let from = at + 1
      for (;;) {
        const quote = text.indexOf('"', from)
        if (quote === -1) {
          field += text.slice(from)
          at = text.length
          break
        }
        field += text.slice(from, quote)
        at = quote + 1
        if (text[at] !== '"') break
        field += '"'
        from = at + 1
      }
    }
    const start = at
    let code = 0
    for (; at < text.length; at++) {
      code = text.charCodeAt(at)
      if (code === ends || code === 10 || code === 13) break
    }
    row.push(at > start ? field + text.slice(start, at) : field)
    if (at === text.length) break
    at++
    if (code === ends) {
      if (at === text.length) row.push('')
      continue
    }
    if (code === 13 && text[at] === '\n') at++
    endLine()
  }
  if (rows.length < most && row.length) endLine()
  return rows
}

/** Tab, semicolon or comma: the one that cuts a text's first lines into the widest even table. */
export function guessSep(text: string) {
  let sample = text.slice(0, 20_000)
  if (text.length > sample.length && sample.lastIndexOf('\n') > 0) sample = sample.slice(0, sample.lastIndexOf('\n'))
  let best = { separator: ',', score: 0 }
  for (const separator of ['\t', ';', ',']) {
    const widths = new Map<number, number>()
    for (const { length } of split(sample, separator, 30)) {
      if (length > 1) widths.set(length, (widths.get(length) ?? 0) + 1)
    }
    const score = Math.max(0, ...Array.from(widths, ([width, rows]) => width * rows))
    if (score > best.score) best = { separator, score }
  }
  return best.separator
}

/** The text without what comes before its table, and what its fields are separated by. */
export function separated(text: string) {
  const table = text.startsWith('\uFEFF') ? text.slice(1) : text
  const named = /^sep=(.)\r?\n/i.exec(table)
  return named ? { table: table.slice(named[0].length), separator: named[1]! } : { table, separator: guessSep(table) }
}

/** The rows of a comma-, semicolon- or tab-separated text. */
export function csv(text: string) {
  const { table, separator } = separated(text)
  return split(table, separator)
}

const lineBreak = /\r\n?|\n/

/** How many of a report's lines one field holds: a stray quotation mark takes in all up to the next one. */
function swallowed(field: string, separator: string, width: number, isFullRow: boolean) {
  if (!field.includes('\n') && !field.includes('\r')) return 0
  // A customer's note has commas too, but seldom just as many as whole lines of the table.
  if (isFullRow && (field.split(separator).length - 1) % (width - 1)) return 0
  const lines = field.split(lineBreak).filter(line => line.trim())
  return lines.some(line => line.split(separator).length - 1 >= (width - 1) / 2) ? lines.length : 0
}

/** A text report as a sheet. Lines that are lost or broken off are counted, so that no sum is wrong unsaid. */
export function textSheet(text: string): Sheet {
  const { table, separator } = separated(text)
  let lost = 0
  const all = split(table, separator)
  const width = all.slice(0, 60).reduce((most, row) => Math.max(most, row.length), 2)
  const rows = all.filter((row, i) => {
    const isFull = row.length === width
    const lines = row.reduce((most, field) => Math.max(most, swallowed(field, separator, width, isFull)), 0)
    const broken = !lines && i > 0 && i === all.length - 1 && breaksOff(table, all, width)
    lost += broken ? 1 : lines
    return !lines && !broken
  })
  return { name: '', rows, lost, semicolons: separator === ';' }
}

/**
 * Whether a text ends within its last line, as a download that was cut does. In a list that somebody typed, lines above
 * end early too: stores write every separator.
 */
function breaksOff(text: string, rows: readonly string[][], width: number) {
  const last = rows.at(-1)!
  if (/[\r\n]$/.test(text) || last.length < 2 || last.length >= rows.at(-2)!.length || last.some(isTotal)) return false
  const lines = rows.slice(rows.findIndex(row => row.length === width) + 1, -1)
  return !lines.some(line => line.length > 1 && line.length <= last.length && !line.some(isTotal))
}
