import { isUtf8 } from 'node:buffer'
import { decodeBytes } from '../../../../common/language/decode.ts'
import { countWords } from '../../../../common/language/every-script.ts'
import { TAB_SIGN } from '../../cleanup/contents-lists.ts'

/** Every run of white space as one space, none at the ends. */
export const fold = (text: string | null | undefined) => (text ?? '').replace(/\s+/g, ' ').trim()

const NAMED: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }

/** Undoes XML's own five entities and its numeric character references. */
export const unescapeXml = (text: string) =>
  text.replace(/&(?:#x([\da-f]{1,6})|#(\d{1,7})|(amp|lt|gt|quot|apos));/gi, (whole, hex, decimal, name) => {
    if (name) return NAMED[name.toLowerCase()]
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
    return code >= 1 && code <= 0x10ffff ? String.fromCodePoint(code) : whole
  })

/**
 * A text with its letters as they are typed: files from a Mac may hold ź as z and an accent, and no name that the person
 * types would be found in it. Marks that are no part of a letter stay, as the stress in за́мок.
 */
export const composed = (text: string) =>
  // Most books have none, and to look behind each letter takes long.
  /[\u0300-\u036f\u3099\u309a\u1100-\u11ff]/.test(text)
    ? text.replace(/\p{L}[\u0300-\u036f\u3099\u309a]+|[\u1100-\u11ff]{2,}/gu, letters => letters.normalize('NFC'))
    : text

const QUOTE_SIGNS = /^\s*(?:> ?)+/

/** A text quoted in an e-mail, without the sign before each of its lines; >>Go<< is speech. */
export function withoutQuoteSigns(text: string) {
  const lines = text.split('\n')
  const isQuoted = lines.every(line => !line.trim() || QUOTE_SIGNS.test(line)) && !/\S</.test(text)
  return isQuoted ? lines.map(line => line.replace(QUOTE_SIGNS, '')).join('\n') : text
}

/** Whether a text has so many words; a long one is not read to its end. */
export const hasWords = (text: string, least: number) =>
  countWords(text.slice(0, 20 * least)) >= least || countWords(text) >= least

/** Stands, unseen, before a # that is the author's own, for as long as the text is marked. */
const OWN_SIGN = '\u2060'

/** A paragraph as marked text holds it: one that itself begins with "# " must not pass for a heading. */
export const asUnmarked = (paragraph: string) =>
  paragraph.includes('#') ? paragraph.replace(/^(?=#{1,3}\s)/gm, OWN_SIGN) : paragraph

/** Stands, unseen, before the number of a list's item, which would pass for a heading's: "1. Never Swim Alone". */
export const ITEM_SIGN = TAB_SIGN

/** A scene break that was typed as an empty line. While chapters are sought it is one: names stand between such lines. */
export const BLANK_BREAK = '\u2000\u2001'
const BLANK_BREAKS = new RegExp(`\n*${BLANK_BREAK}\n*`, 'g')

/** A text without the unseen signs that its marked form holds. */
export const asWritten = (text: string) =>
  text.replaceAll(`${OWN_SIGN}#`, '#').replaceAll(TAB_SIGN, '').replace(BLANK_BREAKS, '\n\n* * *\n\n')

/** Marked text as plain text, its headings as lines of it. */
export const withoutMarks = (marked: string) => asWritten(marked.replace(/^# /gm, ''))

/** What old programs in East Asia wrote, and letters that every text there is full of, but no other bytes read so. */
const EASTERN = [
  ['shift_jis', /\p{Script=Hiragana}/gu, 0.2],
  ['euc-jp', /\p{Script=Hiragana}/gu, 0.2],
  ['gb18030', /[的一是了不在人有我他]/g, 0.05],
  ['big5', /[的一是了不在人有我他]/g, 0.05],
  ['euc-kr', /[이다는을를가에의은고]/g, 0.06],
] as const
const LOOKED_AT = 40_000

function easternLabel(sample: Uint8Array) {
  // In other scripts of that time most letters were plain, or took one byte each.
  if (sample.reduce((count, byte) => count + (byte >> 7), 0) < sample.length / 4) return undefined
  return EASTERN.find(([label, common, share]) => {
    const text = decodeBytes(sample, label)
    const letters = text.match(/[^\0-\x7f]/gu)?.length ?? 0
    return (text.match(common)?.length ?? 0) > letters * share
  })?.[0]
}

/** Alphabets that took one byte a letter, all beyond the plain ones, and the letters that their texts mostly consist of. */
const ALPHABETS = [
  [['windows-1251', 'koi8-u', 'ibm866', 'iso-8859-5'], /[оеаинтсрвлкі]/g],
  // Only Ά stands elsewhere in the second.
  [['windows-1253', 'iso-8859-7'], /[αοιετνσηυρςΆ]/g],
  [['windows-1255'], /[יוהלאמתרבש]/g],
  [['windows-1256'], /[اليمنوربتهد]/g],
] as const
/** In Latin letters no text has so many with marks. */
const MARKED = 0.3
const MOST = 0.5
const LEAST_LETTERS = 20

function alphabetLabel(sample: Uint8Array) {
  const high = sample.reduce((count, byte) => count + (byte >> 7), 0)
  const plain = sample.reduce((count, byte) => count + Number((byte | 32) >= 97 && (byte | 32) <= 122), 0)
  if (high < LEAST_LETTERS || high < (high + plain) * MARKED) return undefined
  let most = high * MOST
  let found: string | undefined
  for (const [labels, common] of ALPHABETS)
    for (const label of labels) {
      const count = decodeBytes(sample, label).match(common)?.length ?? 0
      if (count > most) [most, found] = [count, label]
    }
  return found
}

/** How Windows-1252 reads letters that it lacks: none of its own languages has the first two without the third. */
const MISREAD = [
  // Polish; Slovak
  [/(?<=\p{L})[¹³¿±](?=\p{L})/gu, /ê/g],
  [/(?<=\p{L})[¾µ](?=\p{L})/gu, /á/g],
  // Czech, which has í and á besides, and no Søren who says sì; Romanian
  [/ø/g, /ì/g, /^[^áí]*$|[àåæ]/g],
  [/ã/g, /þ/g],
  // Hungarian; Portuguese and Estonian have others besides.
  [/õ/g, /[áéóú]/g, /[ãçä]/g],
  // Turkish; Icelandic has others besides.
  [/ý/g, /þ/g, /[æíú]/g, 'windows-1254'],
] as const
const LEAST_MISREAD = 0.03

function neighbourLabel(sample: Uint8Array) {
  const western = decodeBytes(sample, 'windows-1252')
  const few = (western.match(/[^\0-\x7f]/g)?.length ?? 0) * LEAST_MISREAD
  const countOf = (letter: RegExp) => western.match(letter)?.join('').length ?? 0
  const isOften = (letter: RegExp) => countOf(letter) > Math.max(1, few)
  // A whole book may name a Jäger or an Ibrahimović.
  const found = MISREAD.find(([one, two, no]) => isOften(one) && isOften(two) && !(no && countOf(no) > few))
  if (!found) return undefined
  // Only Windows has letters and quotation marks there.
  const isWindows = sample.some(byte => byte >> 5 === 4)
  return found[3] ?? (isWindows ? 'windows-1250' : 'iso-8859-2')
}

/** The encoding of text from before UTF-8, where its letters tell it. */
function oldLabel(bytes: Uint8Array) {
  const sample = bytes.subarray(0, LOOKED_AT)
  return alphabetLabel(sample) ?? easternLabel(sample) ?? neighbourLabel(sample) ?? 'windows-1252'
}

/** A file that was cut off, as by a broken download, may end inside a letter of two to four bytes. */
function withoutCutLetter(bytes: Uint8Array) {
  const start = bytes.subarray(-3).findLastIndex(byte => byte >= 0xc0)
  return start < 0 ? bytes : bytes.subarray(0, start - Math.min(3, bytes.length))
}

const NO_LETTERS = /[\0-\x08\x0e-\x1f\ufffd-\uffff]/
/** A stray zero may stand behind a blank or two of any text. */
const FEW_BLANKS = 3
const BLANKS = 1 / 200

/** Which UTF-16 a text is: by its mark, or as only that one leaves it blanks and no signs that stand in no text. */
export function wideLabel(bytes: Uint8Array) {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return 'utf-16le'
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return 'utf-16be'
  const sample = bytes.subarray(0, Math.min(LOOKED_AT, bytes.length & ~1))
  if (!sample.includes(0)) return undefined
  return ['utf-16le', 'utf-16be'].find(label => {
    const text = decodeBytes(sample, label)
    return !NO_LETTERS.test(text) && (text.match(/[ \n]/g)?.length ?? 0) > Math.max(FEW_BLANKS, text.length * BLANKS)
  })
}

/**
 * A file's bytes as text: by its byte-order mark, else UTF-8 when (nearly) all of it is, else as old programs wrote it:
 * in the encoding that its letters tell, or in Windows-1252.
 */
export function decodeText(bytes: Uint8Array) {
  const wide = wideLabel(bytes)
  if (wide) return decodeBytes(bytes, wide)
  const text = decodeBytes(bytes)
  if (isUtf8(bytes) || (bytes[0] === 0xef && bytes[1] === 0xbb && bytes[2] === 0xbf)) return text
  const whole = withoutCutLetter(bytes)
  if (isUtf8(whole) && whole.some(byte => byte > 0x7f)) return decodeBytes(whole)
  // One or two damaged bytes in a long text don't make it another encoding.
  const damaged = text.match(/\ufffd/g)?.length ?? 0
  return damaged <= 3 && damaged < text.length / 20_000 ? text : decodeBytes(bytes, oldLabel(bytes))
}

const DECLARED = /^\s*<\?xml[^<>]*\sencoding\s*=\s*["']([\w.:-]+)|<meta[^<>]*[\s;]charset\s*=\s*["']?([\w.:-]+)/i

/**
 * The text of an HTML or XML file, which may name its encoding in its first lines. Text that is UTF-8 stays so,
 * whatever the file says: editors change the one and leave the other.
 */
export function decodeMarkup(bytes: Uint8Array) {
  const head = Buffer.from(bytes.subarray(0, 4096)).toString('latin1')
  const label = DECLARED.exec(head)?.slice(1).find(Boolean)
  if (!label || /utf|unicode|ucs/i.test(label) || head.startsWith('\xef\xbb\xbf') || isUtf8(bytes))
    return decodeText(bytes)
  try {
    return decodeBytes(bytes, label)
  } catch {
    return decodeText(bytes)
  }
}
