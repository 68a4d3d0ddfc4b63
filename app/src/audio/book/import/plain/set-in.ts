// Old text files were broken at a width and set each paragraph's first line in, with no blank line before it. Once the
// lines are joined nothing would part the paragraphs.

import { endsSentence, hasSquareLetters } from '../../../../common/language/every-script.ts'

const SET_IN = /^(?: {2,8}|\t|\u3000{1,2})\S/
/** No line of prose was broken at a width as narrow; letters that fill a square say as much in a third. */
const NARROW = 45
const NARROW_SQUARE = 15
const LEAST = 3
/** Verse, lists and speeches set lines in as well, in the middle of a sentence. */
const LEAST_ENDED = 9 / 10

const isWide = (line: string) => line.length >= (hasSquareLetters(line) ? NARROW_SQUARE : NARROW)
const isEnded = (line: string) => endsSentence(line) || /[:：」』]\s*$/.test(line)

/** The text with a blank line before each paragraph that is only set in. */
export function withGaps(text: string) {
  const lines = text.split('\n')
  const begins = lines.flatMap((line, n) => (SET_IN.test(line) && lines[n - 1]?.trim() ? n : []))
  if (begins.length < LEAST) return text
  const isFlush = (n: number) => /^\S/.test(lines[n] ?? '')
  // In a paragraph of several lines the second stands further out, under a full one.
  const broken = begins.filter(n => isFlush(n + 1))
  // Pasted from Word, where a tab sets in each paragraph, what stands further out are the headings.
  const areWhole = broken.filter(n => endsSentence(lines[n]!)).length * 2 > broken.length
  const full = broken.filter(n => isWide(lines[n]!))
  const ended = begins.filter(n => isEnded(lines[n - 1]!))
  if (
    !broken.length ||
    areWhole ||
    full.length < broken.length * LEAST_ENDED ||
    ended.length < begins.length * LEAST_ENDED
  )
    return text
  const found = new Set(begins)
  // Japanese sets in no speech, and nobody a heading.
  const opens = (line: string, n: number) => /^[「『]/.test(line) || (found.has(n + 1) && /[\p{L}\p{N}]$/u.test(line))
  return lines
    .map((line, n) =>
      found.has(n) || (n && isFlush(n) && isEnded(lines[n - 1]!) && opens(line, n)) ? `\n${line}` : line,
    )
    .join('\n')
}
