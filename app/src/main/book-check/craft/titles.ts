import { partsOfTitle } from '../../book-rules/chapter-label.ts'
import { storyPages } from '../story-pages.ts'
import { type Draft, STOP } from './draft.ts'

/** "London, 1912", "Monday" and "3 September" say when a chapter happens. */
const WHEN = /\p{Nd}|^(?:mon|tues|wednes|thurs|fri|satur|sun)day\b/u
const DAY = /^\p{Nd}+\p{L}* \p{L}/u

/** Whether a title has a word of its chapter's text in lower case, or none that could be looked for. */
export function fitsText(title: string, lower: string) {
  const words = title.toLowerCase().match(/[\p{L}\p{M}]{4,}/gu) ?? []
  const stems = words.filter(word => !STOP.has(word)).map(word => word.replace(/(?:ing|ed|es|s)$/, ''))
  return !stems.length || stems.some(stem => lower.includes(stem))
}

/** Titles that share no word with their chapter. */
export function titles(draft: Draft) {
  const named = draft.chapters.map(({ title }) => partsOfTitle(title).words.toLowerCase())
  const isStory = storyPages(draft.chapters)
  draft.chapters.forEach(({ title, lower }, chapter) => {
    // A chapter still to be written keeps the title it was planned with.
    if (!lower.trim() || !isStory[chapter]) return
    // Who tells several chapters says "I", and names nobody.
    if (named.indexOf(named[chapter]) !== named.lastIndexOf(named[chapter])) return
    if (fitsText(named[chapter], lower) || WHEN.test(named[chapter]) || DAY.test(title)) return
    const why = 'No word of the title is in the chapter: it may be left from an older plan'
    draft.add('title', chapter, -1, title, why, { title: true, soft: true })
  })
}
