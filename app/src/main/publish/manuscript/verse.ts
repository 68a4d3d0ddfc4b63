// The file makers take a paragraph's lines for one, as most texts are broken at a width. A poet has to be told.

import { meantLines } from '../../../common/language/typed-lines.ts'
import type { ChapterText } from '../../../common/records/finding.ts'

/** Lines that were broken at a width are hardly shorter, and none of verse is longer. */
const SHORT = 35
const LONGEST = 80
const LEAST_SHARE = 1 / 10

const isVerse = (lines: readonly string[]) =>
  lines.slice(0, -1).some(line => line.length < SHORT) && lines.every(line => line.length <= LONGEST)

/** The lines that the file makers join, paragraph by paragraph. */
function linesByParagraph(text: string) {
  const typed = text.split('\n')
  const { areParagraphs, begin } = meantLines(typed)
  const joined: string[][] = [[]]
  for (const [at, line] of typed.map(line => line.trim()).entries()) {
    if (areParagraphs || !line || begin.has(at)) joined.push([])
    if (line) joined.at(-1)!.push(line)
  }
  return joined
}

/** Whether so much of a book is verse that its lines would be missed. */
export function holdsVerse(chapters: readonly ChapterText[]) {
  const length = (lines: readonly string[]) => lines.reduce((sum, line) => sum + line.length, 0)
  let [verse, all] = [0, 0]
  for (const { text } of chapters)
    for (const lines of linesByParagraph(text)) {
      all += length(lines)
      if (lines.length > 1 && isVerse(lines)) verse += length(lines)
    }
  return verse > 0 && verse >= all * LEAST_SHARE
}
