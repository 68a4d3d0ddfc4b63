import { trimmed, wordsFrom } from '../../book-rules/text.ts'
import type { Draft } from './draft.ts'
import lists from './lists.json' with { type: 'json' }

const EASY_LONG = new Set(lists.easyLong)

/** The syllables of an English word, by rule of thumb. */
export function syllables(word: string): number {
  const letters = word.toLowerCase().replace(/[^a-z]/g, '')
  if (letters.length <= 3) return letters ? 1 : 0
  const spoken = letters
    .replace(/([^aeiouy])e(?=(?:fully?|ly|ments?|less|ness)$)/, '$1')
    .replace(/(?<=[^laeiouy])es?$|(?<=[^aeiouytd])ed$/, '')
    .replace(/^y/, '')
  const count = (pattern: RegExp) => spoken.match(pattern)?.length ?? 0
  const apart = count(/ia|io|eo|ua|uo/g)
  const together = apart ? count(/tion|sion|cious|tious|geous/g) : 0
  return Math.max(1, count(/[aeiouy]+/g) + apart - together)
}

const MOST_SENTENCES = 8
const MOST_WORDS = 12

/** Sentences and words too long for the young readers a brief names. */
export function youngReaders(draft: Draft) {
  const age = draft.options.young
  if (!age) return
  const limit = age <= 8 ? 16 : age <= 10 ? 20 : 25
  const longWord = age <= 8 ? 4 : 5
  const noted = new Set<string>()
  draft.chapters.forEach(({ text, paragraphs }, chapter) => {
    let told = 0
    const sentences = paragraphs.flatMap(({ at, sentences }) =>
      sentences.map(one => ({ at: at + one.at, text: one.text })),
    )
    for (const piece of sentences) {
      if (told === MOST_SENTENCES) break
      const words = wordsFrom(limit, piece.text)
      if (words <= limit || words >= 45) continue
      const why = `A sentence of ${words} words in a book for readers up to ${age}, where most books for them keep under ${limit}`
      const hint = 'split it into two short sentences a child can follow aloud; keep every detail'
      if (draft.onSentence('young', chapter, trimmed(piece).at + 1, why, { soft: true, hint })) told++
    }
    if (!draft.english) return
    // It ends on a letter: a closing quotation mark looks like an apostrophe.
    for (const { 0: written, index } of text.matchAll(/(?<![\p{L}\p{M}’'-])\p{Ll}[\p{L}\p{M}’'-]{5,}\p{L}/gu)) {
      if (noted.size === MOST_WORDS) return
      const word = written.toLowerCase()
      if (noted.has(word) || EASY_LONG.has(word) || syllables(word) < longWord) continue
      noted.add(word)
      const why = `“${written}” is a long word for readers up to ${age}: say it more simply, unless it is the fun of the sentence`
      draft.add('youngword', chapter, index, written, why, { soft: true, ai: false })
    }
  })
}
