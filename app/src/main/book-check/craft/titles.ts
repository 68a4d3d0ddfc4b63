import { countWords } from '../../../common/language/every-script.ts'
import { numberOfTitle, partsOfTitle } from '../../book-rules/chapter-label.ts'
import { isDateline } from '../../book-rules/dateline.ts'
import { type Draft, STOP } from './draft.ts'

const GREATER = new Set(['part', 'book', 'volume'])
/** A part's own page has a line or two. */
const LEAST_CHAPTER = 50

/** Titles that share no word with their chapter. */
export function titles(draft: Draft) {
  const times = new Map<string, number>()
  for (const { title } of draft.chapters) times.set(title.toLowerCase(), (times.get(title.toLowerCase()) ?? 0) + 1)
  draft.chapters.forEach(({ title, lower }, chapter) => {
    // A chapter still to be written keeps the title it was planned with.
    if (!lower.trim()) return
    if (GREATER.has(numberOfTitle(title)?.counts ?? '') && countWords(lower) < LEAST_CHAPTER) return
    // Who tells several chapters says "I", and names nobody.
    if (times.get(title.toLowerCase())! > 1) return
    const named = partsOfTitle(title).words
    const words = named.toLowerCase().match(/[\p{L}\p{M}]{4,}/gu) ?? []
    const stems = words.filter(word => !STOP.has(word)).map(word => word.replace(/(?:ing|ed|es|s)$/, ''))
    if (!stems.length || stems.some(stem => lower.includes(stem)) || isDateline(named) || isDateline(title)) return
    const why = 'No word of the title is in the chapter: it may be left from an older plan'
    draft.add('title', chapter, -1, title, why, { title: true, soft: true })
  })
}
