/*
 * Reports chapters whose length, title or number stands apart from the rest of the book. Lengths
 * come first, held against the median of the written chapters that are not matter. A second pass
 * then goes through the chapters once and compares each title and number with those before it.
 * That pass carries its state forward, so the chapters must come in reading order, and
 * `perChapter` must match them index for index.
 */
import { isGreaterPart } from '../../audio/book/cleanup/chapter-numbers.ts'
import { isMatter } from '../../common/language/matter.ts'
import type { ChapterText } from '../../common/records/finding.ts'
import { numberOfTitle, partsOfTitle } from './chapter-label.ts'
import type { Report } from './report.ts'
import { chapterName, grouped } from './text.ts'

/**
 * Sorts a copy, so the caller's list keeps its order. An even count takes the mean of the middle
 * two: 2, 4, 10, 20 gives 7. An empty list gives 0.
 */
export function median(counts: readonly number[]) {
  const sorted = [...counts].sort((a, b) => a - b)
  const middle = sorted.length >> 1
  if (!sorted.length) return 0
  return sorted.length % 2 ? sorted[middle] : (sorted[middle - 1] + sorted[middle]) / 2
}

/**
 * Expects a trimmed title in lower case. The word must end the title, in brackets or after a
 * comma, colon or dash: "the storm (cont.)" matches, "the story continued" does not.
 */
const CONTINUED = /(?:[([]\s*(?:continued|cont['’]d|contd|cont\.?)\s*[)\]]|[,:–—-]\s*(?:continued|cont['’]d|contd)\.?)$/

const LEAST_HABIT = 4

/** Whether the book names its chapters for who tells them: "Kael", "Ysolde", and "Kael" again. */
function titlesComeAgain(chapters: readonly ChapterText[]) {
  const times = new Map<string, number>()
  for (const { title } of chapters) {
    const name = title.trim().toLowerCase()
    if (name) times.set(name, (times.get(name) ?? 0) + 1)
  }
  const again = [...times.values()].filter(count => count > 1)
  const shared = again.reduce((sum, count) => sum + count, 0)
  // Two names used twice each share 4 chapters: enough in a book of 7, not in one of 8, as more
  // than half must share.
  return again.length > 1 && shared >= LEAST_HABIT && shared * 2 > chapters.length
}

/** Chapters whose length or title stands out. */
export function tellChapters(chapters: readonly ChapterText[], perChapter: readonly number[], report: Report) {
  const add = (chapter: number, why: string) =>
    report.add('chapter', chapter, -1, chapterName(chapters[chapter], chapter), why)

  const written = perChapter.filter((words, chapter) => words > 0 && !isMatter(chapters[chapter].title))
  const middle = median(written)
  const about = grouped(Math.round(middle))
  // With a median of 3,000 words, under 900 is much shorter and over 7,800 much longer. Few or
  // tiny chapters vary too much for that.
  const comparable = written.length >= 5 && middle >= 400
  perChapter.forEach((words, chapter) => {
    const lengths = `than the others: ${grouped(words)} words, where most have about ${about}`
    if (!words) add(chapter, 'This chapter is empty')
    else if (isMatter(chapters[chapter].title)) return
    else if (comparable && words < 0.3 * middle) add(chapter, `Much shorter ${lengths}`)
    else if (comparable && words > 2.6 * middle) add(chapter, `Much longer ${lengths}`)
  })

  const mayShare = titlesComeAgain(chapters)
  const titles = new Map<string, number>()
  /** The last number of each sort of title; those in `anew` may begin again, as chapters do in a new part. */
  const lasts = new Map<string, number>()
  const anew = new Set<string>()
  /** Chapters since then that have a name or a year alone: they may stand for the numbers between. */
  let named = 0
  chapters.forEach((chapter, index) => {
    const title = chapter.title.trim().toLowerCase()
    if (CONTINUED.test(title)) add(index, 'The title says “continued”: is this the rest of the chapter before it?')
    const numbered = numberOfTitle(chapter.title)
    // A bare label is left out of the title check, as its number is checked below.
    const isLabel = title === 'chapter' || isMatter(title) || (!!numbered && !partsOfTitle(title).words)
    if (title && !isLabel && !mayShare) {
      const earlier = titles.get(title)
      if (earlier === undefined) titles.set(title, index)
      else add(index, `The same title as chapter ${earlier + 1}`)
    }
    if (!numbered) {
      named++
      return
    }
    const { counts, value } = numbered
    const last = lasts.get(counts)
    const next = (last ?? 0) + 1
    // "Part Two. Chapter 1" was the first of its part.
    const isSecond = value === 2 && isGreaterPart(chapters[index - 1]?.title ?? '')
    // After 3 and two chapters without a number, both 4 and 6 may follow, but 5 is a jump. The
    // first number of a sort passes whatever it is.
    if (last && value === last) add(index, `Two chapters are numbered ${value}`)
    else if (last && value !== next && value !== next + named && !isSecond && !(value === 1 && anew.has(counts)))
      add(index, `The numbering jumps from ${last} to ${value}`)
    // A number of one sort lets the sorts seen before it start again at 1, and ends that leave for
    // its own.
    for (const other of lasts.keys()) anew.add(other)
    anew.delete(counts)
    lasts.set(counts, value)
    named = 0
  })
}
