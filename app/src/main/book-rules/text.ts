import { countWords } from '../../common/language/every-script.ts'
import { areBroken, meantLines } from '../../common/language/typed-lines.ts'
import type { Around, ChapterText } from '../../common/records/finding.ts'
import { stringOf } from '../../common/values.ts'

/** A stretch of a longer text and where it starts there. */
export interface Piece {
  at: number
  text: string
}

const LONGEST_RUN = 1_000_000

/**
 * The text, place for place, with a line break after every million characters that no blank parts. A pattern remembers
 * each letter of a run and fails after some millions.
 */
function legible(text: string) {
  if (text.length <= LONGEST_RUN) return text
  return text.replace(/\S+/g, run => {
    if (run.length <= LONGEST_RUN) return run
    const parts = [run.slice(0, LONGEST_RUN)]
    for (let at = LONGEST_RUN; at < run.length; at += LONGEST_RUN) parts.push(run.slice(at + 1, at + LONGEST_RUN))
    return parts.join('\n')
  })
}

// A mark belongs to the letter it stands on: without it, Hindi or decomposed accents would break every word up.
const WORD = /[\p{L}\p{Nd}][\p{L}\p{M}\p{Nd}'’-]*/gu

export const wordsIn = (text: string): string[] => legible(text).match(WORD) ?? []

/** A line or sentence by its words alone. */
export const wordKey = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{Nd}]+/gu, ' ')
    .trim()

/** How long a text is, as every other place of the suite says it. In Japanese, `wordsIn` finds a fifth of its words. */
export const lengthOf = (text: string) => countWords(legible(text))

/** The word count of a text that may have `least` words, else 0: most sentences are too short to be worth counting. */
export const wordsFrom = (least: number, text: string) => (text.length < 2 * least - 1 ? 0 : wordsIn(text).length)

/** Edges for patterns of whole words. Edges are ASCII's, so "se" would end inside "señal" if no letter were looked for. */
export const WORD_START = '\\b(?<![\\p{L}\\p{M}])'
export const WORD_END = '\\b(?![\\p{L}\\p{M}])'

/** Chapters with nothing missing and every line end LF. */
export const chaptersOf = (chapters?: readonly Partial<ChapterText>[] | null): ChapterText[] =>
  (chapters ?? []).map(chapter => ({
    title: stringOf(chapter?.title),
    text: stringOf(chapter?.text).replace(/\r\n?/g, '\n'),
  }))

/** Chapters as patterns can read them. */
export const legibleChapters = (chapters?: readonly Partial<ChapterText>[] | null): ChapterText[] =>
  chaptersOf(chapters).map(({ title, text }) => ({ title: legible(title), text: legible(text) }))

/** What names a chapter in a finding about the whole of it. */
export const chapterName = (chapter: ChapterText, index: number) =>
  chapter.title.trim() ? chapter.title : `Chapter ${index + 1}`

/** In lower case and exactly as long, so that places in it are places in the text: "İ" alone would grow. */
export const lower = (text: string) => text.replaceAll('İ', 'i').toLowerCase()

/** 12345 as "12,345". */
export const grouped = (n: number) => n.toLocaleString('en-US')

const splitsPair = (text: string, at: number) => /^[\ud800-\udbff][\udc00-\udfff]/.test(text.slice(at - 1, at + 1))

/** The first `length` characters, or one fewer where the last would be half an emoji. */
export const head = (text: string, length: number) => text.slice(0, splitsPair(text, length) ? length - 1 : length)

/** How far a word at either end may reach past the space that `around` has. */
const REACH = 14

export function around(text: string, at: number, length: number, pad?: number): Around {
  const room = pad || 46
  const end = at + length
  let from = Math.max(0, at - room)
  let to = Math.min(text.length, end + room)
  while (from > 0 && /\S/.test(text[from - 1]) && at - from < room + REACH) from--
  while (to < text.length && /\S/.test(text[to]) && to - end < room + REACH) to++
  if (splitsPair(text, from)) from++
  if (splitsPair(text, to)) to--
  const lineBefore = text.slice(from, at + 1).lastIndexOf('\n')
  if (lineBefore >= 0) from += lineBefore + 1
  const lineAfter = text.slice(end, to).indexOf('\n')
  if (lineAfter >= 0) to = end + lineAfter
  return {
    before: (from > 0 ? '…' : '') + text.slice(from, at),
    hit: text.slice(at, end),
    after: text.slice(end, to) + (to < text.length ? '…' : ''),
  }
}

export const lineStart = (text: string, at: number) => (at > 0 ? text.lastIndexOf('\n', at - 1) + 1 : 0)

export function lineEnd(text: string, at: number) {
  const end = text.indexOf('\n', at)
  return end < 0 ? text.length : end
}

/** Nothing but blanks stands before and after it on its line. */
export function fillsLine(text: string, from: number, to: number) {
  const blank = (at: number) => text[at] !== '\n' && /\s/.test(text[at] ?? '')
  let start = from
  while (blank(start - 1)) start--
  let end = to
  while (blank(end)) end++
  return (start === 0 || text[start - 1] === '\n') && (end === text.length || text[end] === '\n')
}

export function paragraphsOf(text: string): Piece[] {
  let at = 0
  return text.split('\n').map(line => {
    const piece = { at, text: line }
    at += line.length + 1
    return piece
  })
}

/** No text was broken at a width as narrow; verse and lists are. */
const NARROW = 40
/** Of a full line, so much is filled where the next goes on. */
const LEAST_FULL = 0.6

/** The same where a text's lines were broken at a width, as in one from a PDF: such a paragraph holds its line breaks. */
export function wholeParagraphs(text: string): Piece[] {
  const lines = paragraphsOf(text)
  const typed = lines.map(({ text }) => text)
  if (!areBroken(typed)) return lines
  const { areParagraphs, begin } = meantLines(typed)
  const follows = (at: number) => at > 0 && /\S/.test(typed[at]) && /\S/.test(typed[at - 1])
  const widths = typed.flatMap((line, at) => (follows(at) ? line.length : [])).sort((a, b) => a - b)
  const width = widths[Math.floor(widths.length * 0.8)]
  if (areParagraphs || width < NARROW) return lines
  const whole: Piece[] = []
  for (const [at, line] of lines.entries())
    if (follows(at) && !begin.has(at) && typed[at - 1].length >= width * LEAST_FULL)
      whole.at(-1)!.text += `\n${line.text}`
    else whole.push({ ...line })
  return whole
}

/** The piece without the blanks around it. */
export function trimmed({ at, text }: Piece): Piece {
  const start = text.trimStart()
  return { at: at + text.length - start.length, text: start.trimEnd() }
}

/**
 * What stands between quotation marks, 1 to `max` characters, from left to right. `closers` gives for each opening
 * mark the marks that may close it.
 */
export function quotedSpans(text: string, closers: Record<string, RegExp>, max: number): string[] {
  // Where the next closing mark stands, kept until it is passed: looked for once, however many marks open before it.
  const next: Record<string, number> = {}
  const spans: string[] = []
  let past = 0
  const openers = new RegExp(`[${Object.keys(closers).join('')}]`, 'g')
  for (const { 0: mark, index: at } of text.matchAll(openers)) {
    if (at < past) continue
    if (!(next[mark] > at)) {
      const found = text.slice(at + 1).search(closers[mark])
      next[mark] = found < 0 ? Number.POSITIVE_INFINITY : at + 1 + found
    }
    const length = next[mark] - at - 1
    if (length < 1 || length > max) continue
    spans.push(text.slice(at + 1, next[mark]))
    past = next[mark] + 1
  }
  return spans
}
