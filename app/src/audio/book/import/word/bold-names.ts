// Chapters that only their look names: who uses no heading styles often heads them by a short line in bold.

import { countWords } from '../../../../common/language/every-script.ts'
import { isCaption } from '../../../../common/language/heading-words.ts'
import { countIn, daysAmong } from '../../cleanup/chapter-numbers.ts'
import { hasHeadingForm } from '../../cleanup/headings.ts'
import { chaptersAmong, type Part } from '../../cleanup/index.ts'
import { isStory } from '../../cleanup/story.ts'
import { keyOf } from '../../cleanup/titles.ts'
import { OPENING } from '../textform.ts'

const LONGEST = 90
const BOLD = /<w:b(?: w:val="(?:1|true|on)")?\s*\/>/
const BOLD_LINE = /<p><strong>((?:(?!<\/?(?:p|strong)\b).){1,90})<\/strong><\/p>/g
/** A prologue, an epilogue and thanks are worded in a book whose other chapters have names. */
const MOST_WORDED = 3
const LEAST_NAMES = 3
/** Bold words over a list, a recipe or a letter stand closer than so many words. */
const LEAST_CHAPTER = 400

function isBoldLine(paragraph: string) {
  const runs = paragraph.split(/<w:r(?: [^<>]*)?>/).slice(1)
  const words = runs.map(run => [...run.matchAll(/<w:t(?: [^<>]*)?>([^<]*)/g)].map(([, text]) => text).join(''))
  return words.join('').length <= LONGEST && runs.every((run, n) => !words[n].trim() || BOLD.test(run))
}

/** A document in which only short lines are bold: the converter's time grows with each piece. */
export const withBoldLines = (document: string) =>
  document
    .split('</w:p>')
    .map(paragraph =>
      paragraph.includes('<w:b') && !isBoldLine(paragraph) ? paragraph.replace(/<w:b\b[^<>]*>/g, '') : paragraph,
    )
    .join('</w:p>')

/** A document's HTML with its bold lines as headings; null where its author has set some. */
export function withBoldHeadings(html: string) {
  const [, ...styled] = html.split(/<h[1-3]\b/, 3)
  const asHeading = (line: string, words: string) => (isCaption(words) ? line : `<h1>${words}</h1>`)
  return styled.length < 2 ? html.replace(BOLD_LINE, asHeading) : null
}

/**
 * Marked text without the headings on its title page, or with those of its days alone; null where most of the others have
 * no chapter under them.
 */
export function fromFirstChapter(marked: string) {
  const [before, ...pieces] = marked.split(/^# /m)
  const texts = pieces.map(piece => piece.replace(/^.*/, '').trim())
  const opening = texts.findIndex(isStory)
  // A part's name may stand right over its first chapter.
  const first = texts.findLastIndex((text, n) => n < opening && text) + 1
  const long = texts.filter(text => countWords(text) >= LEAST_CHAPTER).length
  if (long >= LEAST_NAMES && long * 2 > texts.slice(first).filter(Boolean).length)
    return [before + pieces.slice(0, first).join(''), ...pieces.slice(first)].join('# ')
  // A day's name, or a verse, may stand right under its date.
  const starts = pieces.flatMap((_, n) => (n === first || (n > first && texts[n - 1]) ? n : []))
  const days = daysAmong(
    starts.map((start, n) => {
      const end = starts[n + 1] ?? pieces.length
      const names = pieces.slice(start, end).map(piece => piece.split('\n', 1)[0])
      return { start, end, name: names.join(' '), words: countWords(texts[end - 1]) }
    }),
  )
  const heads = new Set(days.flatMap(({ start, end }) => pieces.slice(start, end).map((_, n) => start + n)))
  return heads.size ? before + pieces.map((piece, n) => (heads.has(n) ? '# ' : '') + piece).join('') : null
}

/** Whether the bold lines name all chapters that the wording does, and more. */
export function nameMore(named: readonly Part[], worded: readonly Part[]) {
  const known = chaptersAmong(worded)
  // Names alone say less than bold.
  const sure = known.filter(({ title }) => hasHeadingForm(title) || countIn(title))
  const titles = chaptersAmong(named).map(({ title }) => keyOf(title))
  const isNamed = ({ title }: { title: string }) => titles.some(name => name.includes(keyOf(title)))
  // Over the first heading may stand the book's name; those that begin within the story may be its signs and headlines.
  const others = known[0]?.title === OPENING ? sure : known.filter((part, n) => n > 0 || sure.includes(part))
  return sure.length <= MOST_WORDED && titles.length > known.length && others.every(isNamed)
}
