import { countWords } from '../../../common/language/every-script.ts'
import { isMatter } from '../../../common/language/matter.ts'
import { numberOfTitle, partsOfTitle } from '../../book-rules/chapter-label.ts'
import { type Draft, STOP } from './draft.ts'

const GREATER = new Set(['part', 'book', 'volume'])
/** "London, 1912", "Monday" and "3 September" say when a chapter happens. */
const WHEN = /\p{Nd}|^(?:mon|tues|wednes|thurs|fri|satur|sun)day\b/u
const DAY = /^\p{Nd}+\p{L}* \p{L}/u
/** A part's own page has a line or two. */
const LEAST_CHAPTER = 50

/** Titles that share no word with their chapter. */
export function titles(draft: Draft) {
  const named = draft.chapters.map(({ title }) => partsOfTitle(title).words.toLowerCase())
  draft.chapters.forEach(({ title, lower }, chapter) => {
    // A chapter still to be written keeps the title it was planned with.
    if (!lower.trim() || isMatter(title)) return
    if (GREATER.has(numberOfTitle(title)?.counts ?? '') && countWords(lower) < LEAST_CHAPTER) return
    // Who tells several chapters says "I", and names nobody.
    if (named.indexOf(named[chapter]) !== named.lastIndexOf(named[chapter])) return
    const words = named[chapter].match(/[\p{L}\p{M}]{4,}/gu) ?? []
    const stems = words.filter(word => !STOP.has(word)).map(word => word.replace(/(?:ing|ed|es|s)$/, ''))
    if (!stems.length || stems.some(stem => lower.includes(stem)) || WHEN.test(named[chapter]) || DAY.test(title))
      return
    const why = 'No word of the title is in the chapter: it may be left from an older plan'
    draft.add('title', chapter, -1, title, why, { title: true, soft: true })
  })
}
