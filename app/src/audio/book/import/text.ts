import { isUtf8 } from 'node:buffer'
import { decodeBytes } from '../../../common/decode.ts'
import { countWords } from '../../../common/every-script.ts'
import { TAB_SIGN } from '../cleanup/contents-lists.ts'

/** Every run of white space as one space, none at the ends. */
export const fold = (text: string | null | undefined) => (text ?? '').replace(/\s+/g, ' ').trim()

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

/** A text without the unseen signs that its marked form holds. */
export const asWritten = (text: string) => text.replaceAll(`${OWN_SIGN}#`, '#').replaceAll(TAB_SIGN, '')

/** Marked text as plain text, its headings as lines of it. */
export const withoutMarks = (marked: string) => asWritten(marked.replace(/^# /gm, ''))

/** A file's bytes as text: by its byte-order mark, else UTF-8 when (nearly) all of it is, else Windows-1252. */
export function decodeText(bytes: Uint8Array) {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return decodeBytes(bytes, 'utf-16le')
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return decodeBytes(bytes, 'utf-16be')
  const text = decodeBytes(bytes)
  if (isUtf8(bytes) || (bytes[0] === 0xef && bytes[1] === 0xbb && bytes[2] === 0xbf)) return text
  // One or two damaged bytes in a long text don't make it another encoding.
  const damaged = text.match(/\ufffd/g)?.length ?? 0
  return damaged <= 3 && damaged < text.length / 20_000 ? text : decodeBytes(bytes, 'windows-1252')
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
