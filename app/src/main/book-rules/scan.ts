import type { ChapterText, Finding } from '../../common/records/finding.ts'
import { doubleWords } from './double-words.ts'
import { habitsOf } from './habits.ts'
import { leftovers, placeholders } from './left-behind.ts'
import { nameBook } from './names.ts'
import { reportOn } from './report.ts'
import { punctuation, quotationMarks, spacing, tooLong } from './slips.ts'
import { spokenIn } from './speech.ts'
import { spellingBook } from './spelling.ts'
import { median, tellChapters } from './structure.ts'
import { styleBook } from './style.ts'
import { legibleChapters, lengthOf, lower, paragraphsOf, wholeParagraphs } from './text.ts'
import { wornBook } from './worn.ts'

/** The book at a glance. */
export interface BookStats {
  words: number
  chapters: number
  perChapter: number[]
  /** The middle word count of the chapters that have words. */
  median: number
  /** Reading time. */
  minutes: number
  /** The share of the words that stand between quotation marks or behind a dash that opens a speech, in per cent. */
  dialogue: number
  names: { name: string; n: number }[]
}

/** Reads a whole book by fixed rules and lists what a careful copy editor would mark, in the order of the rules. */
export function scan(input?: readonly Partial<ChapterText>[] | null): { stats: BookStats; findings: Finding[] } {
  const chapters = legibleChapters(input)
  const report = reportOn(chapters)
  const habits = habitsOf(chapters)
  const [names, spelling, worn, style] = [nameBook(), spellingBook(), wornBook(), styleBook()]
  const tellDoubles = doubleWords(chapters, habits)
  const perChapter: number[] = []
  let spoken = 0

  chapters.forEach((chapter, index) => {
    const { text } = chapter
    const paragraphs = wholeParagraphs(text)
    perChapter.push(lengthOf(text))
    tellDoubles(text, index, report)
    spacing(text, index, report, habits)
    punctuation(text, index, report)
    for (const paragraph of paragraphs) {
      if (/["“”„]/.test(paragraph.text)) quotationMarks(paragraph, index, report, habits)
      spoken += spokenIn(paragraph.text)
    }
    style.read(text)
    placeholders(text, index, report, habits)
    leftovers(chapter, paragraphsOf(text), index, report)
    tooLong(paragraphs, index, report)
    names.read(text, index)
    if (!habits.english) return
    const lowerText = lower(text)
    spelling.read(lowerText, index)
    worn.read(lowerText, index)
  })

  const words = perChapter.reduce((sum, n) => sum + n, 0)
  tellChapters(chapters, perChapter, report)
  names.tell(report, words, habits, chapters)
  spelling.tell(report, chapter => chapters[chapter].text)
  style.tell(report)
  worn.tell(report, chapters, words)

  const stats = {
    words,
    chapters: chapters.length,
    perChapter,
    median: Math.round(median(perChapter.filter(n => n > 0))),
    minutes: Math.round(words / 250),
    dialogue: words ? Math.round((100 * spoken) / words) : 0,
    names: names.common(),
  }
  return { stats, findings: report.findings }
}
