// The chapters of one page of an e-book.

import { countWords } from '../../../common/every-script.ts'
import { isBareNumeral } from '../cleanup/headings.ts'
import { type ChapterText, tidyTitle } from '../cleanup/index.ts'
import { keyOf } from '../cleanup/titles.ts'
import type { Page } from './epub-matter.ts'
import type { ImportOptions } from './result.ts'
import { withoutMarks } from './text.ts'
import { chaptersFromMarked, OPENING } from './textform.ts'

/** How far down a page its own heading may begin. */
const HEADING_WITHIN = 200
const LEAST_CHAPTER = 40
const NAMES_CHAPTER = /^(?:chapter|prologue|epilogue|interlude)\b/i
const BY_LINE = /^by\s[^\n]{1,60}$/i

/** What a page is read against. */
export interface Book extends ImportOptions {
  title: string
  /** It has no other page. */
  isOnePage: boolean
}

/** Whether the page's first heading is of a higher level than all its others, which then are its sections. */
function headsTheRest({ body }: Page) {
  const headings = [...body.querySelectorAll('h1, h2, h3')].filter(heading => heading.textContent?.trim())
  const [first, ...rest] = headings.map(heading => heading.localName)
  return rest.every(level => level > first)
}

const under = (name: string, { title, text }: ChapterText) => ({ title: `${name} — ${title}`, text })

/** A page's sections as chapters, with its own name and the text before the first of them. */
function withLead(name: string, lead: string, sections: ChapterText[], isPiece: boolean, book: Book) {
  const isLong = countWords(lead) >= LEAST_CHAPTER
  const isByLine = BY_LINE.test(lead)
  const isBooksName = keyOf(name) === keyOf(book.title) || (isByLine && book.isOnePage)
  const standsAlone = isLong || (lead !== '' && !isByLine && (!isPiece || book.keepShort || NAMES_CHAPTER.test(name)))
  const titled = sections.map((section, n) => {
    // A mere number says nothing in the list of a book's chapters.
    if (isPiece && isBareNumeral(section.title)) return under(name, section)
    if (!name || isBooksName || standsAlone) return section
    return n === 0 || (isPiece && !NAMES_CHAPTER.test(section.title)) ? under(name, section) : section
  })
  if (standsAlone) return [{ title: name, text: lead }, ...titled]
  if (lead && !(isByLine && isBooksName)) titled[0].text = `${lead}\n\n${titled[0].text}`
  return titled
}

/** Mostly one. */
export function chaptersOf(page: Page, book: Book): ChapterText[] {
  const { text, title, heading } = page
  const at = text.search(/^# /m)
  const headed = at >= 0 && at < HEADING_WITHIN
  const name = tidyTitle(title || (headed ? heading : ''))
  const rest = headed ? (text.slice(0, at) + text.slice(at + 2 + heading.length)).trim() : text
  const [before, ...parts] = rest.split(/^# /m)
  const twoChapters =
    parts.length === 1 &&
    [heading, parts[0]].every(words => NAMES_CHAPTER.test(words)) &&
    [before, parts[0]].every(words => countWords(words) >= LEAST_CHAPTER)
  if (twoChapters || (parts.length >= 2 && parts.some(part => /\n\s*\S/.test(part)))) {
    const found = chaptersFromMarked(rest, book)
    const lead = withoutMarks(before).trim()
    const sections = found[0].title === OPENING && found[0].text === lead ? found.slice(1) : found
    if (found.length >= 2 || twoChapters) {
      // The contents list may name the page after its first section.
      const own = headed && keyOf(name) === keyOf(sections[0].title) ? tidyTitle(heading) : name
      return withLead(own, lead, sections, headed && headsTheRest(page), book)
    }
  }
  return [{ title: name, text: withoutMarks(rest) }]
}
