// Old text files were broken at a width and set each paragraph's first line in, with no blank line before it. Once the
// lines are joined nothing would part the paragraphs.

import { endsSentence } from '../../../../common/language/every-script.ts'

const SET_IN = /^(?: {2,8}|\t)\S/
/** No line of prose was broken at a width as narrow. */
const NARROW = 45
const LEAST = 3
/** Verse, lists and speeches set lines in as well, in the middle of a sentence. */
const LEAST_ENDED = 9 / 10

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
  const full = broken.filter(n => lines[n]!.length >= NARROW)
  const ended = begins.filter(n => endsSentence(lines[n - 1]!) || /:\s*$/.test(lines[n - 1]!))
  if (
    !broken.length ||
    areWhole ||
    full.length < broken.length * LEAST_ENDED ||
    ended.length < begins.length * LEAST_ENDED
  )
    return text
  const found = new Set(begins)
  return lines.map((line, n) => (found.has(n) ? `\n${line}` : line)).join('\n')
}
