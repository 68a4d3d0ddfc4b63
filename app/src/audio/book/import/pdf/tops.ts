// What a PDF prints on each page beside its text. `asTheyStand` brings it to a page's top and foot, `withoutPageNumbers` takes
// it off the feet, `withoutPageTops` then off the tops, and `joinedPages` makes one text of the pages, headings marked.

import { endsSentence } from '../../../../common/language/every-script.ts'
import { isBareNumeral } from '../../cleanup/chapter-numbers.ts'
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

/** A page's head and its number may both be written before its text, or behind it. */
const MOST_ASIDE = 2

/** Lines with a running head first and a page's foot last, where they stand but some programs don't write them. */
export function asTheyStand<Line extends SetLine & { left: number; right: number }>(lines: readonly Line[]) {
  const written = lines.filter(isWritten)
  // A line that is as wide as it is high is a column of Japanese.
  const isWide = ({ text, height, left, right }: Line) => !/\p{L}/u.test(text) || right - left > 2 * height
  const isOver = ({ base = 0, height }: Line, others: readonly Line[]) =>
    others.length > 0 && others.every(other => base > (other.base ?? 0) + height)
  const isUnder = ({ base = 0, height }: Line, others: readonly Line[]) =>
    others.length > 0 && others.every(other => base < (other.base ?? 0) - height)

  const text = written.slice(0, -MOST_ASIDE)
  const heads = written.slice(-MOST_ASIDE).filter(line => isWide(line) && isOver(line, text))
  // Its head may stand before its foot.
  const [first, ...others] = written
  const [foot, ...rest] = first && isOver(first, others) ? others : written
  const feet = foot && isWide(foot) && isUnder(foot, rest) ? [foot] : []
  return [...heads, ...lines.filter(line => !heads.includes(line) && !feet.includes(line)), ...feet]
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

/** Shares of the text's height: in smaller type a line is a page's head or foot, in larger a heading. */
const LEAST_HEIGHT = 0.95
const MOST_HEIGHT = 1.1
/** Of the distance between the text's lines: what is farther off stands apart. */
const MOST_STEP = 1.2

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

/** Whether two lines stand as close as those of the text do. */
function areClose(line: SetLine, next: SetLine, step: number) {
  const gap = (line.base ?? Infinity) - (next.base ?? 0)
  return gap > 0 && gap <= step * MOST_STEP
}

/** Whether a page's first line ends a sentence or stands among the others as one of them: heads are set apart, or smaller. */
function isOfTheText([first, second]: readonly SetLine[], body: number, step: number) {
  if (/^\s*\p{Ll}/u.test(first.text) && endsSentence(first.text)) return true
  return first.height >= body * LEAST_HEIGHT && areClose(first, second, step)
}

/** As a chapter's own heading is set. */
const isLarge = (line: SetLine, body: number) => line.height > body * MOST_HEIGHT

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
  const [first, second] = lines.slice(0, 2).map((line, n) => (n && isLarge(line, body) ? '' : line.text.trim()))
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

/** A running title stands mostly over sentences that go on from the page before, a chapter's name hardly ever. */
const LEAST_GOING_ON = 1 / 3

/**
 * The tops of pages without the names of chapters, which may come again as running titles do: those of narrators by turns.
 * `pages` are without blank lines.
 */
function withoutNames(pages: readonly SetLine[][], tops: readonly (Top | null)[], body: number) {
  const goesOn = pages.map((lines, page) => {
    const top = tops[page]
    const first = lines[top ? top.lines + (top.under ? 1 : 0) : 0]?.text ?? ''
    return /^\s*\p{Ll}/u.test(first) || !endsSentence(pages[page - 1]?.at(-1)?.text ?? '.')
  })
  const names = tops.map(top => top?.name || top?.under || '')
  const areLarge = tops.map((top, page) => top !== null && isLarge(pages[page][0], body))
  /** The names in one size under which sentences go on. */
  const running = (inLarge: boolean) => {
    const mostGoOn = (name: string) => {
      const all = [...names.keys()].filter(page => names[page] === name && areLarge[page] === inLarge)
      // Over one page it is a chapter's own, though no sentence ends the title page or the contents before it.
      if (inLarge && all.length === 1 && tops[all[0]]?.shift === null) return false
      return all.filter(page => goesOn[page]).length >= all.length * LEAST_GOING_ON
    }
    return new Set([...new Set(names.filter((_, page) => areLarge[page] === inLarge))].filter(mostGoOn))
  }
  const [small, large] = [running(false), running(true)]
  const numbered = new Set(names.filter((_, page) => !areLarge[page] && tops[page]?.name && tops[page].shift !== null))
  return tops.map((top, page) => {
    const name = names[page]
    if (!top || (areLarge[page] ? large : small).has(name)) return top
    if (areLarge[page]) return null
    // Of poems and recipes each page begins anew.
    if (!name || numbered.has(name) || !small.has('')) return top
    return top.name ? null : { ...top, under: '' }
  })
}

/**
 * Takes running heads and page numbers off the tops of pages, where each would pass for the heading of a chapter.
 * Whatever else repeats from page to page stays. Where the pages are `numbered` below, "Day 3" counts something else.
 */
export function withoutPageTops(pages: readonly SetLine[][], numbered = false) {
  const body = bodyHeight(pages.flat())
  const written = pages.map(lines => lines.filter(isWritten))
  const step = usualStep(written)
  const found = written.map((lines, page) => topOf(lines, page, body, step))
  const tops = withoutNames(written, found, body)
  const repeated = repeating(found)
  const count = (fits: (top: Top) => boolean) => tops.filter(top => top && fits(top)).length
  const shifts = new Set(tops.flatMap(top => top?.shift ?? []))
  const numbering = new Set(
    [...shifts].filter(
      shift =>
        !numbered &&
        (count(top => top.shift === shift && top.name !== '') >= LEAST_PAGES ||
          count(top => top.shift === shift) >= LEAST_NUMBERS),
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

/** Takes the page numbers off the feet of pages, with what stands beside them on each: "Page 3 of 90". */
export function withoutPageNumbers(pages: readonly SetLine[][]) {
  const body = bodyHeight(pages.flat())
  const written = pages.map(lines => lines.filter(isWritten))
  const step = usualStep(written)
  /** A foot in the ways in which one of its numbers may count the pages. */
  const feet = written.map((lines, page) => {
    const [above, foot] = [lines.at(-2), lines.at(-1)]
    const text = foot?.text.trim() ?? ''
    // Each page of a picture book may end in "3 ducks", and each letter in "Vienna, 1914".
    const isApart = !above || (foot && (foot.height < body * LEAST_HEIGHT || !areClose(above, foot, step)))
    if (!isApart && !/^\d+$/.test(text)) return []
    return [...text.matchAll(/(?<!\d)\d{1,4}(?!\d)/g)].map(({ 0: number, index }) =>
      [
        Number(number) - page,
        text.slice(0, index),
        text.slice(index + number.length),
        text === number || foot?.base,
      ].join('\n'),
    )
  })
  const shared = new Map<string, number>()
  // A page may hold nothing else, but so does one of a picture book.
  const mayCount = (lines: readonly SetLine[]) => lines.length > 1 || /^\s*\d+\s*$/.test(lines[0]?.text ?? '')
  for (const foot of feet.filter((_, page) => mayCount(written[page])).flat())
    shared.set(foot, (shared.get(foot) ?? 0) + 1)
  return pages.map((lines, page) =>
    feet[page].some(foot => shared.get(foot)! >= LEAST_PAGES) ? lines.slice(0, lines.findLastIndex(isWritten)) : lines,
  )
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
    const foot = page.slice(Math.max(end, top.length)).filter(isWrittenText)
    // Set apart, what stands at a page's foot would pass for a heading. A number under a sentence is one: the pages' are gone.
    const isChapter =
      foot.length === 1 && isBareNumeral(foot[0].replace(/^# /, '')) && endsSentence(page[end - 1] ?? '')
    const rest = [...page.slice(top.length, end), ...(isChapter ? [''] : []), ...foot]
    if (runsOn && !isHeading(page[first])) joined.push(...top.filter(isWrittenText), ...rest)
    else joined.push(...(n ? [''] : []), ...top, ...rest)
    last = page[end - 1] ?? last
  })
  return joined.join('\n')
}
