// Poems, recipes and the like: each on a page of its own, with its name in bold or as a title over it. That is a heading in
// all but its style, and as such it is set here.

import { countWords, endsSentence } from '../../../common/language/every-script.ts'
import { hasHeadingForm, isBareNumeral, isHeading } from '../cleanup/headings.ts'
import { countOf } from '../cleanup/set-names.ts'
import { titleMark } from './title-page.ts'
import { boldLine } from './word-bold.ts'

const LEAST_PAGES = 5
/** Longer pieces are chapters, which are known by other signs as well. */
const LONGEST_PIECE = 400
/** Many come to the next page by Enter alone. */
const MANY_BLANK = 6
const FEW = 1 / 3

const PAGE_OR_WORDS = /<w:br\b[^<>]*w:type="page"[^<>]*>|<w:t(?: [^<>]*)?>([^<]*)</g
const HOLDS_WORDS = /<w:t(?: [^<>]*)?>\s*[^\s<]/
const BEGINS_PAGE = /<w:pageBreakBefore(?: w:val="(?:1|true|on)")?\s*\/>/
/** A section's last paragraph. The next one stands on a new page, unless it goes on beside or below. */
const ENDS_SECTION = /<w:sectPr\b(?!(?:(?!<\/w:sectPr>).){0,2000}<w:type w:val="(?:continuous|nextColumn)")/s

interface Name {
  /** The number of its paragraph. */
  at: number
  line: string
  /** Under it; of more than a piece has, only some are counted. */
  words: number
  /** "Chapter 1" as it is typed, without any bold. */
  isPlain?: boolean
}

const timesIn = (text: string, piece: string) => text.split(piece).length - 1

/** The lines in bold, in the style for titles or worded as headings that stand first on a page, but for the very first. */
function namesOf(paragraphs: readonly string[], title: string) {
  const names: Name[] = []
  let isTop = false
  let blank = 0
  let tables = 0
  let begun = false
  paragraphs.forEach((paragraph, at) => {
    if (paragraph.includes('w:tbl>')) tables += timesIn(paragraph, '<w:tbl>') - timesIn(paragraph, '</w:tbl>')
    isTop ||= BEGINS_PAGE.test(paragraph) || (begun && blank >= MANY_BLANK)
    const last = names.at(-1)
    const isCounted = last && last.words <= LONGEST_PIECE
    // Most of a long book is none of this, and not looked at any closer.
    if (!isTop && !isCounted && !paragraph.includes('w:type="page"')) {
      const holdsWords = HOLDS_WORDS.test(paragraph)
      blank = holdsWords ? 0 : blank + 1
      begun ||= holdsWords
      isTop = paragraph.includes('<w:sectPr') && ENDS_SECTION.test(paragraph)
      return
    }
    let words = ''
    let startsPage = false
    for (const [, text] of paragraph.matchAll(PAGE_OR_WORDS)) {
      if (text === undefined) isTop = true
      else if (text.trim()) {
        startsPage ||= !words && isTop
        isTop = false
        words += text
      }
    }
    blank = words ? 0 : blank + 1
    begun ||= words !== ''
    const isName = startsPage && !tables
    const line = isName ? boldLine(paragraph) || (title && paragraph.includes(title) ? words.trim() : '') : ''
    if (line) names.push({ at, line, words: 0 })
    else if (isName && isHeading(words)) names.push({ at, line: words.trim(), words: 0, isPlain: true })
    else if (isCounted) last.words += countWords(words)
    isTop ||= ENDS_SECTION.test(paragraph)
  })
  return names
}

function arePieces(names: readonly Name[]) {
  if (names.length < LEAST_PAGES) return false
  const isOther = ({ line }: Name) => hasHeadingForm(line) || isBareNumeral(line) || endsSentence(line)
  const isLong = ({ words }: Name) => words > LONGEST_PIECE
  const isAlone = ({ words }: Name) => !words
  // A play's speakers come again and again.
  if (new Set(names.map(({ line }) => line)).size * 2 <= names.length) return false
  return [isOther, isLong, isAlone].every(is => names.filter(is).length <= names.length * FEW)
}

/** Whether the headings that a document has are mostly those of chapters, longer than any piece. */
function headChapters(paragraphs: readonly string[], names: readonly Name[], styled: readonly number[]) {
  const starts = [...styled, ...names.map(({ at }) => at), paragraphs.length].sort((a, b) => a - b)
  const isLong = (at: number) => {
    const end = starts.find(start => start > at)
    let words = 0
    for (let n = at + 1; n < end! && words <= LONGEST_PIECE; n++)
      for (const [, text = ''] of paragraphs[n].matchAll(PAGE_OR_WORDS)) words += countWords(text)
    return words > LONGEST_PIECE
  }
  return styled.filter(isLong).length > styled.length * FEW
}

const asHeading = (paragraph: string, level: number) => {
  const style = `<w:pStyle w:val="Heading${level}"/>`
  const from = Math.max(paragraph.lastIndexOf('<w:p>'), paragraph.lastIndexOf('<w:p '))
  const own = paragraph.slice(from).replace(/<w:pStyle\b[^<>]*>/, '')
  const settings = own.includes('<w:pPr>')
    ? own.replace('<w:pPr>', `$&${style}`)
    : own.replace(/^<w:p(?: [^<>]*)?>/, `$&<w:pPr>${style}</w:pPr>`)
  return paragraph.slice(0, from) + settings
}

/** `headings` are the ids of the styles that headings are set in. */
export function withPageHeadings(document: string, headings: ReadonlySet<string>, styles: string) {
  const paragraphs = document.split('</w:p>')
  const found = namesOf(paragraphs, titleMark(styles))
  const worded = found.filter(({ isPlain, words }) => isPlain && words)
  // A long poem's first part has its number under the name; the others may begin a page.
  const arePoems = worded.every(({ line }) => isBareNumeral(line) && countOf(line) !== 1)
  // Chapters are known by their wording; in them, bold names head scenes, letters or pictures.
  if (worded.length > 1 && !arePoems) return document
  // A greater part's page; a dedication or THE END may stand in capitals.
  const names = found.filter(({ isPlain, words, line }) => !isPlain || (!words && hasHeadingForm(line)))
  if (!arePieces(names.filter(({ isPlain }) => !isPlain))) return document
  const styled = paragraphs.flatMap((paragraph, at) =>
    [...paragraph.matchAll(/<w:pStyle w:val="([^"]*)"/g)].some(([, id]) => headings.has(id)) ? at : [],
  )
  if (names.length < styled.length * 2 || headChapters(paragraphs, names, styled)) return document
  // A name with nothing under it is a greater part's.
  for (const { at, words } of names) paragraphs[at] = asHeading(paragraphs[at], words ? 2 : 1)
  return paragraphs.join('</w:p>')
}
