// From the marked text of a page to the chapters that are kept.

import { isBareNumeral } from '../cleanup/chapter-numbers.ts'
import type { ChapterText, Part } from '../cleanup/index.ts'
import { hasWords, withoutMarks } from '../import/plain/text.ts'
import { partsByWording } from '../import/textform.ts'
import { lettersAndDigits } from './address.ts'
import { readsAsChapter } from './chapter-words.ts'

/** How much text, such as a translator's credit, may stand above a chapter's own heading. */
const ABOVE_HEADING = 200
const CHAPTER_WORD = /\b(?:chapter|episode)(?!\p{L})|\b(?:chap|ch|ep)\.?\s*\d|^(?:prologue|epilogue|interlude)\b/iu
/** Fewer words under headings without numbers are one story's. */
const LEAST_COLLECTION = 3000

/**
 * A chapter's text without the headings that name it or its book at its top, and those that nothing stands under.
 * The others are read where they stand. `names` are the chapter's title and the book's.
 */
export function chapterText(marked: string, names: readonly string[]) {
  const whole = names.map(lettersAndDigits).filter(Boolean)
  const parts = new Set(names.flatMap(name => name.split(/\s[|–—-]\s|[:.]\s/)).map(lettersAndDigits))
  const namesIt = (heading: string) => {
    const key = lettersAndDigits(heading)
    const isMostOf = (name: string) => key.includes(name) && name.length * 2 >= key.length
    return CHAPTER_WORD.test(heading) || parts.has(key) || whole.some(isMostOf)
  }
  const paragraphs = marked.trim().split('\n\n')
  const isHeading = (paragraph: string) => paragraph.startsWith('# ')
  let above = 0
  const kept = paragraphs
    .slice(0, paragraphs.findLastIndex(paragraph => !isHeading(paragraph)) + 1)
    .filter(paragraph => {
      if (isHeading(paragraph)) return above >= ABOVE_HEADING || !namesIt(paragraph.slice(2))
      above += paragraph.length
      return true
    })
  return withoutMarks(kept.join('\n\n'))
}

/** The parts of a page that holds a whole book; null where its headings only part one chapter. */
export function wholeBook({ title, text }: ChapterText): Part[] | null {
  const parts = partsByWording(text, { keepOpening: true })
  const chapters = parts.filter(({ aside }) => !aside)
  const titles = chapters.map(part => part.title)
  const twice = (test: (name: string) => boolean) => titles.filter(test).length >= 2
  if (twice(readsAsChapter)) return parts
  if (chapters.length < 2 || readsAsChapter(title)) return null
  // A game's message or a teller's name comes again, a story's title never.
  const isCollection = new Set(titles).size === titles.length && hasWords(text, LEAST_COLLECTION)
  return isCollection || twice(isBareNumeral) ? parts : null
}
