// The file makers take a paragraph's lines for one, as most texts are broken at a width. A poet has to be told.

import type { ChapterText } from '../../../common/finding.ts'

/** Lines that were broken at a width are hardly shorter, and none of verse is longer. */
const SHORT = 35
const LONGEST = 80
const LEAST_SHARE = 1 / 10

const isVerse = (lines: readonly string[]) =>
  lines.slice(0, -1).some(line => line.length < SHORT) && lines.every(line => line.length <= LONGEST)

/** Whether so much of a book is verse that its lines would be missed. */
export function holdsVerse(chapters: readonly ChapterText[]) {
  let [verse, all] = [0, 0]
  for (const { text } of chapters)
    for (const paragraph of text.split(/\n\s*\n/)) {
      const lines = paragraph.split('\n').flatMap(line => line.trim() || [])
      all += paragraph.length
      if (lines.length > 1 && isVerse(lines)) verse += paragraph.length
    }
  return verse > 0 && verse >= all * LEAST_SHARE
}
