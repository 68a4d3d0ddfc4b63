import { endsSentence } from '../../../../common/language/every-script.ts'
import { isHeading } from '../../cleanup/headings.ts'

/** A line of a page as it is set. */
export interface SetLine {
  text: string
  /** Of its smallest type, in any unit: an ornate initial does not make a heading. */
  height: number
  /** Its distance from the page's foot, where that is known. */
  base?: number
  /** A paragraph begins with it. */
  opens?: true
}

const isWritten = (line: SetLine) => line.text.trim() !== ''

/** Running heads alternate between two sides, and a chapter's first page has none. */
const MOST_APART = 4
const LEAST_PAGES = 3
/** Short pieces may be numbered page by page, so bare numbers count as page numbers only in a longer row. */
const LEAST_NUMBERS = 10

/** Behind a page's text may stand its head and its number. */
const MOST_BEHIND = 2

/** Lines with a running head first that stands over them, but was written behind them, as some programs do. */
export function withHeadFirst<Line extends SetLine & { left: number; right: number }>(lines: readonly Line[]) {
  const written = lines.filter(isWritten)
  const top = written.slice(0, -MOST_BEHIND).reduce((most, { base = 0 }) => Math.max(most, base), 0)
  // A line that is as wide as it is high is a column of Japanese.
  const isHead = ({ base = 0, height, left, right }: Line) => base > top + height && right - left > 2 * height
  const heads = top ? written.slice(-MOST_BEHIND).filter(isHead) : []
  return heads.length ? [...heads, ...lines.filter(line => !heads.includes(line))] : [...lines]
}

const HEADING_WORD = /^(?:chapter|chap\.?|book|part|volume|letter|act|canto)$/i

/** A line's words and the number before or after them, where a page number would stand. */
function parts(text: string) {
  if (/^\d{1,4}$/.test(text)) return { name: '', number: Number(text) }
  const [, before, inner = text, after] = /^(?:(\d{1,4})\s+)?(\S.*?)(?:\s+(\d{1,4}))?$/.exec(text) ?? []
  const number = before ?? after
  return number === undefined || HEADING_WORD.test(inner)
    ? { name: text, number: null }
    : { name: inner, number: Number(number) }
}

/** The height that most of the text is set in. */
export function bodyHeight(lines: readonly SetLine[]) {
  const sizes = new Map<number, number>()
  for (const { text, height } of lines) sizes.set(height, (sizes.get(height) ?? 0) + text.length)
  return [...sizes].reduce((most, size) => (size[1] > most[1] ? size : most), [0, 0])[0]
}

/** The distance between two lines of the text. */
function usualStep(pages: readonly SetLine[][]) {
  const steps = pages.flatMap(lines =>
    lines.slice(1).map((line, n) => Math.round((lines[n].base ?? NaN) - (line.base ?? NaN))),
  )
  return steps.filter(step => step > 0).toSorted((a, b) => a - b)[Math.floor(steps.length / 2)] ?? 0
}

/** Whether a page's first line ends a sentence or stands among the others as one of them: heads are set apart, or smaller. */
function isOfTheText([first, second]: readonly SetLine[], body: number, step: number) {
  if (/^\s*\p{Ll}/u.test(first.text) && endsSentence(first.text)) return true
  const gap = (first.base ?? Infinity) - (second.base ?? 0)
  return first.height >= body * 0.95 && gap > 0 && gap <= step * 1.2
}

interface Top {
  name: string
  /** The page number less the page's place: the same all through a book. */
  shift: number | null
  /** What stands under a number on a line of its own. */
  under: string
  lines: number
  /** Nothing but a number stands under it, as under the one line of a picture book's page. */
  isAlone?: true
}

function topOf(lines: readonly SetLine[], page: number, body: number, step: number): Top | null {
  // A chapter's own heading is set larger than the text.
  const [first, second] = lines.slice(0, 2).map(line => (line.height > body * 1.1 ? '' : line.text.trim()))
  if (!first || second === undefined) return null
  const { name, number } = parts(first)
  const hasText = (from: number) => lines.slice(from).some(line => parts(line.text.trim()).name)
  if (!name) {
    const isHead = hasText(2) && !isOfTheText(lines.slice(1), body, step)
    return { name, shift: Number(number) - page, under: isHead ? second : '', lines: 1 }
  }
  if (number === null && isOfTheText(lines, body, step)) return null
  if (number === null && !hasText(1)) return { name, shift: null, under: '', lines: lines.length, isAlone: true }
  const below = number === null && /^\d{1,4}$/.test(second) ? Number(second) : null
  if (below !== null) return { name, shift: below - page, under: '', lines: 2 }
  return { name, shift: number === null ? null : number - page, under: '', lines: 1 }
}

/** The pages that share their head with others close by. */
function repeating(tops: readonly (Top | null)[]) {
  const rows = new Map<string, number[][]>()
  tops.forEach((top, page) => {
    if (!top || top.shift !== null || top.isAlone) return
    const found = rows.get(top.name) ?? []
    if (page - (found.at(-1)?.at(-1) ?? -Infinity) <= MOST_APART) found.at(-1)!.push(page)
    else found.push([page])
    rows.set(top.name, found)
  })
  return new Set([...rows.values()].flat().flatMap(row => (row.length >= LEAST_PAGES ? row : [])))
}

/**
 * Takes running heads and page numbers off the tops of pages, where each would pass for the heading of a chapter.
 * Whatever else repeats from page to page stays.
 */
export function withoutPageTops(pages: readonly SetLine[][]) {
  const body = bodyHeight(pages.flat())
  const written = pages.map(lines => lines.filter(isWritten))
  const step = usualStep(written)
  const tops = written.map((lines, page) => topOf(lines, page, body, step))
  const repeated = repeating(tops)
  const count = (fits: (top: Top) => boolean) => tops.filter(top => top && fits(top)).length
  const shifts = new Set(tops.flatMap(top => top?.shift ?? []))
  const numbering = new Set(
    [...shifts].filter(
      shift =>
        count(top => top.shift === shift && top.name !== '') >= LEAST_PAGES ||
        count(top => top.shift === shift) >= LEAST_NUMBERS,
    ),
  )
  const names = new Map<string, number>()
  for (const { name, under } of tops.flatMap(top => top ?? []))
    names.set(name || under, (names.get(name || under) ?? 0) + 1)

  const isHead = (top: Top, page: number) => repeated.has(page) || (top.shift !== null && numbering.has(top.shift))
  const heads = new Set(tops.flatMap((top, page) => (top && isHead(top, page) ? top.name : [])))

  return pages.map((lines, page) => {
    const top = tops[page]
    if (!top || !(top.isAlone ? heads.has(top.name) : isHead(top, page))) return lines
    const dropped = top.lines + (top.under && names.get(top.under)! >= LEAST_PAGES ? 1 : 0)
    return lines.slice(lines.indexOf(lines.filter(isWritten)[dropped - 1]) + 1)
  })
}

/** Takes the page numbers off the feet of pages. An audiobook's next step does so itself, and counts them. */
export function withoutPageNumbers(pages: readonly SetLine[][]) {
  const feet = pages.map((lines, page) => {
    const last = lines.findLastIndex(isWritten)
    const number = lines[last]?.text.trim() ?? ''
    return /^\d{1,4}$/.test(number) ? { last, shift: Number(number) - page } : null
  })
  const shared = new Map<number, number>()
  for (const { shift } of feet.flatMap(foot => foot ?? [])) shared.set(shift, (shared.get(shift) ?? 0) + 1)
  return pages.map((lines, page) => {
    const foot = feet[page]
    return foot && shared.get(foot.shift)! >= LEAST_PAGES ? lines.slice(0, foot.last) : lines
  })
}

const lettersOf = (line: string) => line.replace(/\P{L}+/gu, '')

/**
 * The pages as one text, a blank line between them; not where a sentence runs on from one to the next, or it would be
 * read as two. Running heads and page numbers between its halves are passed over, and taken out later.
 */
export function joinedPages(texts: readonly string[]) {
  const pages = texts.map(text => text.split('\n'))
  const seen = new Map<string, number>()
  for (const page of pages) {
    const lines = page.filter(line => line.trim())
    for (const letters of new Set([...lines.slice(0, 2), ...lines.slice(-2)].map(lettersOf)))
      seen.set(letters, (seen.get(letters) ?? 0) + 1)
  }
  const isStory = (line: string) => lettersOf(line) !== '' && (seen.get(lettersOf(line)) ?? 0) < LEAST_PAGES
  const isWrittenText = (line: string) => line.trim() !== ''
  const joined: string[] = []
  let last = ''
  pages.forEach((page, n) => {
    const first = page.findIndex(isStory)
    const end = page.findLastIndex(isStory) + 1
    const runsOn = last && first >= 0 && /^\s*\p{Ll}/u.test(page[first]) && !/[.…]["”’»)]*\s*$/.test(last)
    const top = page.slice(0, Math.max(0, first))
    // Set apart, what stands at a page's foot would pass for a heading.
    const rest = [...page.slice(top.length, end), ...page.slice(Math.max(end, top.length)).filter(isWrittenText)]
    if (runsOn && !isHeading(page[first])) joined.push(...top.filter(isWrittenText), ...rest)
    else joined.push(...(n ? [''] : []), ...top, ...rest)
    last = page[end - 1] ?? last
  })
  return joined.join('\n')
}
