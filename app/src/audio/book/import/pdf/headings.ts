import { countWords, endsSentence } from '../../../../common/language/every-script.ts'
import { isBareNumeral, isGreaterPart } from '../../cleanup/chapter-numbers.ts'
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
}

/** Headings over less text than this are a title page's or an essay's. */
const LEAST_WORDS = 250
const LONGEST = 80
const MOST_LINES = 4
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

/** Short passages set larger than the text, by their size, the largest first; none runs over a page's end. */
function largeType(lines: readonly SetLine[], starts: readonly number[]) {
  const least = bodyHeight(lines) * 1.15
  // A single letter is an ornate initial, unless chapters are counted so.
  const counted = lines.some(line => line.height > least && /^\s*II\b/.test(line.text))
  const isLarge = ({ text, height }: SetLine) => height > least && (counted || !/^\s*\p{L}\s*$/u.test(text))
  const pageStarts = new Set(starts)
  const bySize = new Map<number, Heading[]>()
  for (let from = 0, to = 0; from < lines.length; from = Math.max(to, from + 1)) {
    to = from
    while (to < lines.length && isLarge(lines[to]) && (to === from || !pageStarts.has(to))) to++
    const passage = lines.slice(from, to)
    const text = passage.map(line => line.text.trim()).join(' ')
    if (!/[\p{L}\d]/u.test(text) || passage.length > MOST_LINES || text.length > LONGEST) continue
    const size = Math.max(...passage.map(line => line.height))
    if (!bySize.has(size)) bySize.set(size, [])
    bySize.get(size)!.push({ from, to, text })
  }
  return [...bySize].sort(([a], [b]) => b - a).map(([, found]) => found)
}

/** The first level that parts the text into chapters; where it names parts, the next one with it. */
function chapterLevel(levels: readonly Heading[][], wordsBefore: readonly number[]) {
  const chosen: Heading[] = []
  for (const level of levels) {
    const long = level.filter(({ to }, n) => {
      const next = level[n + 1]?.from ?? wordsBefore.length - 1
      return wordsBefore[next] - wordsBefore[to] >= LEAST_WORDS
    })
    if (long.length < 2 || long.length < level.length / 2) continue
    chosen.push(...level)
    if (!level.some(({ text }) => isGreaterPart(text))) break
  }
  return chosen.sort((a, b) => a.from - b.from)
}

/** A hyphen that the page drew by itself where a line ended. */
const CUT_WORD = /\u00ad (?=\p{L})/gu
/** "Chapter Twenty One" */
const MOST_COUNTING = 3

/** A heading in the form in which chapters are looked for. */
function marked(lines: readonly SetLine[], { from, to, text }: Heading) {
  const [first, ...more] = lines.slice(from, to).map(line => line.text.trim())
  if (!isHeading(first) || !hasHeadingForm(first)) return `# ${text}`
  // "Chapter 2: In Which Anna" goes on, "Chapter 2" has its name under it.
  const isNamed = /[.:–—-]\s+\p{L}/u.test(first) || countWords(first) > MOST_COUNTING
  if (more.length && isNamed) return text
  if (more.length && !isBareNumeral(first)) return `${first.replace(/[.:]$/, '')}: ${more.join(' ')}`
  return [(isBareNumeral(first) ? '# ' : '') + first, ...(more.length ? [more.join(' ')] : [])].join('\n')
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
  const headings = fromList.length ? fromList : chapterLevel(largeType(lines, starts), wordsBefore)
  return starts.slice(1).map((end, n) => {
    let text = ''
    let at = starts[n]
    const upTo = (line: number) =>
      lines
        .slice(at, line)
        .map(({ text, opens }, n, all) => {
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
