import { countWords, endsSentence } from '../../../../common/language/every-script.ts'
import { countIn, daysAmong, isBareNumeral, isGreaterPart } from '../../cleanup/chapter-numbers.ts'
import { WIDE_BLANK } from '../../cleanup/contents-lists.ts'
import { hasHeadingForm, isHeading } from '../../cleanup/headings.ts'
import { keyOf } from '../../cleanup/titles.ts'
import { bodyHeight, type SetLine } from './tops.ts'

/** An entry of the contents list that a file carries, and its page, counted from 0. */
export interface Entry {
  title: string
  page: number
}

/** A heading's lines: from the first up to, but without, the last index. */
interface Heading {
  from: number
  to: number
  text: string
  /** It stands right under another one, as an author's name does. */
  isLower?: boolean
}

/** Headings over less text than this are a title page's or an essay's. */
const LEAST_WORDS = 250
/** The book's own name stands over no more than its author's and its publisher's. */
const MOST_UNDER_TITLE = 10
/** "In Which Anna Learns That …" */
const LONGEST = 180
/** Longer sentences in large type are quotations, unless a number stands over them. */
const LONGEST_SAID = 80
const MOST_LINES = 8
/** A title from the contents list is sure, however narrow the page. */
const MOST_LISTED_LINES = 10

/** Finds an entry's title on its page, where it may run over several lines. */
function entryOn(lines: readonly SetLine[], start: number, end: number, title: string): Heading[] {
  const wanted = keyOf(title)
  for (let from = start; wanted && from < end; from++) {
    let text = ''
    for (let to = from + 1; to <= end && to - from <= MOST_LISTED_LINES; to++) {
      text = `${text} ${lines[to - 1].text.trim()}`.trim()
      const key = keyOf(text)
      if (key === wanted) return [{ from, to, text }]
      if (!key || !wanted.startsWith(key)) break
    }
  }
  return []
}

/** "Chapter Twenty One" */
const MOST_COUNTING = 3
/** "Chapter 2: In Which Anna" goes on, "Chapter 2" has its name under it. */
const isNamed = (line: string) => /^\P{L}*\p{L}.*[.:–—-]\s+\p{L}/u.test(line) || countWords(line) > MOST_COUNTING
/** "Chapter 2", "Two" and "Prologue", under which a name may stand. */
function isLabel(line: string) {
  const form = countIn(line)?.form
  return !isNamed(line) && (form ? !/named|unmarked/.test(form) : isHeading(line) && hasHeadingForm(line))
}
const QUOTED = /^["“”„«»‹›—–-]/
const YEAR = /\d{4}$/
/** "All is but a dream." A name may ask or call, and end so where its number does: "I. ⏎ The ferry." */
const FULL_STOP = /[^\p{Lu}.][.。।۔]$/u
/** An ornate one, which may stand among marks: “L’ */
const INITIAL = /^[^\p{L}\p{N}]*\p{L}[’']?\s*$/u

/**
 * Whether a line under a heading is no more of it, but a motto or a place: it is smaller than the name. From `least` on,
 * type is larger than that of the text.
 */
function isUnder(lines: readonly SetLine[], n: number, least: number) {
  const [line, heading] = [lines[n], lines[n - 1]]
  const [words, over] = [line, heading].map(({ text }) => text.trim())
  if (line.height >= heading.height || (isLabel(words) && countIn(words))) return false
  let end = n
  while (line.height > least && lines[end]?.height === line.height) end++
  const isSaid = !endsSentence(over) && lines.slice(n, end).some(({ text }) => FULL_STOP.test(text.trim()))
  return !isLabel(over) || QUOTED.test(words) || isSaid || (YEAR.test(words) && !countIn(over))
}

/** Short passages set larger than the text, by their size, the largest first; none runs over a page's end. */
function largeType(lines: readonly SetLine[], starts: readonly number[], least: number) {
  // A single letter is an ornate initial, unless chapters are counted so.
  const counted = lines.some(line => line.height > least && /^\s*II\b/.test(line.text))
  const isLarge = ({ text, height }: SetLine) => height > least && (counted || !INITIAL.test(text))
  const pageStarts = new Set(starts)
  const isLower = (n: number) => n > 0 && !pageStarts.has(n) && isLarge(lines[n - 1])
  const goesOn = (from: number, n: number) => {
    const [first, line] = [lines[from], lines[n]]
    if (pageStarts.has(n) || isUnder(lines, n, least)) return false
    // The author's name belongs to no chapter under it, and a part's to no "Chapter 1".
    if (line.height > first.height) return !isLower(from)
    return !isGreaterPart(first.text) || countIn(line.text)?.form !== 'word'
  }
  const bySize = new Map<number, Heading[]>()
  for (let from = 0, to = 0; from < lines.length; from = Math.max(to, from + 1)) {
    to = from
    while (to < lines.length && isLarge(lines[to]) && (to === from || goesOn(from, to))) to++
    const passage = lines.slice(from, to)
    const text = passage.map(line => line.text.trim()).join(' ')
    const isSaid = QUOTED.test(text) || passage.some(line => endsSentence(line.text))
    const longest = isSaid && !isHeading(passage[0].text) ? LONGEST_SAID : LONGEST
    if (!/[\p{L}\d]/u.test(text) || passage.length > MOST_LINES || text.length > longest) continue
    const size = Math.max(...passage.map(line => line.height))
    if (!bySize.has(size)) bySize.set(size, [])
    bySize.get(size)!.push({ from, to, text, isLower: isLower(from) })
  }
  return [...bySize].sort(([a], [b]) => b - a).map(([, found]) => found)
}

/** The first level that parts the text into chapters; where it names parts, the next one with it. */
function chapterLevel(levels: readonly Heading[][], wordsBefore: readonly number[]) {
  const chosen: Heading[] = []
  for (const level of levels) {
    const words = level.map(({ to }, n) => wordsBefore[level[n + 1]?.from ?? wordsBefore.length - 1] - wordsBefore[to])
    const long = words.filter(count => count >= LEAST_WORDS)
    if (long.length < 2 || long.length < level.length / 2) {
      const days = daysAmong(level.map((heading, n) => ({ ...heading, name: heading.text, words: words[n] })))
      // Days in the parts of a novel are its scenes.
      if (!days.length || chosen.length) continue
      chosen.push(...days)
      break
    }
    const isTitlePage =
      words[0] > 0 && words[0] <= (level[0].isLower ? LEAST_WORDS : MOST_UNDER_TITLE) && !isHeading(level[0].text)
    chosen.push(...(isTitlePage ? level.slice(1) : level))
    if (!level.some(({ text }) => isGreaterPart(text))) break
  }
  return chosen.sort((a, b) => a.from - b.from)
}

/** A hyphen that the page drew by itself where a line ended. */
const CUT_WORD = /\u00ad (?=\p{L})/gu

/** A heading in the form in which chapters are looked for. */
function marked(lines: readonly SetLine[], { from, to, text }: Heading) {
  const [first, ...more] = lines.slice(from, to).map(line => line.text.trim())
  // "Dix" could be a Roman number.
  if (!isHeading(first) || !hasHeadingForm(first) || countIn(first)?.form === 'in words') return `# ${text}`
  if (more.length && isNamed(first)) return text
  if (more.length) return `${isBareNumeral(first) ? '# ' : ''}${first.replace(/[.:]$/, '')}: ${more.join(' ')}`
  return (isBareNumeral(first) ? '# ' : '') + first
}

/**
 * Each page's text, in which the chapters' headings that the file's own contents list or their larger type gives
 * away stand apart, behind "# " where their words alone would not tell. `outline` holds the list level by level.
 */
export function withHeadings(pages: readonly SetLine[][], outline: readonly Entry[][]) {
  const starts = [0]
  for (const page of pages) starts.push(starts.at(-1)! + page.length)
  const lines = pages.flat()
  const wordsBefore = [0]
  for (const line of lines) wordsBefore.push(wordsBefore.at(-1)! + countWords(line.text))

  const listed = outline.map(level =>
    level
      .flatMap(({ title, page }) => (pages[page] ? entryOn(lines, starts[page], starts[page + 1], title) : []))
      .sort((a, b) => a.from - b.from),
  )
  const fromList = chapterLevel(listed, wordsBefore)
  const least = bodyHeight(lines) * 1.15
  const headings = fromList.length ? fromList : chapterLevel(largeType(lines, starts, least), wordsBefore)
  const under = new Set(headings.map(({ to }) => to).filter(to => lines[to] && isUnder(lines, to, least)))
  return starts.slice(1).map((end, n) => {
    let text = ''
    let at = starts[n]
    const upTo = (line: number) =>
      lines
        .slice(at, line)
        .map(({ text: words, opens }, n, all) => {
          const text = under.has(at + n) ? WIDE_BLANK + words : words
          // Set apart, the first line of a longer paragraph in a heading's words would begin a chapter.
          const isAlone = !all[n + 1]?.text.trim() || all[n + 1].opens
          const begins = isHeading(text) ? isAlone && (opens || endsSentence(all[n - 1]?.text ?? '')) : opens
          return begins ? `\n${text}` : text
        })
        .join('\n')
    for (const heading of headings) {
      if (heading.from < at || heading.to > end) continue
      const name = marked(lines, heading).replace(CUT_WORD, '')
      text += `${upTo(heading.from)}\n\n${name}\n\n`
      at = heading.to
    }
    return (text + upTo(end)).trim()
  })
}
