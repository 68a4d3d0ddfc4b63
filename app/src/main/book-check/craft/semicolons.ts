import { gather } from '../rules/gather.ts'
import { type Draft, pastAllowance } from './draft.ts'
import type { Sentence } from './sentences.ts'

/** A semicolon with the space that French sets before it, what stands before the next letter, and that letter. */
const SEMICOLON = /([ \u00a0\u202f]?);([ \t]+["“‘(]?)(\p{L})/gu

function isList({ text }: Sentence) {
  const parts = text.split(';')
  return parts.length > 2 && parts.every(part => part.includes(','))
}

interface Hit {
  at: number
  sentence: Sentence
}

function hitsOf(text: string, sentenceAt: (at: number) => Sentence): Hit[] {
  const hits: Hit[] = []
  let sentence: Sentence | undefined
  let list = false
  for (const { 1: space, index } of text.matchAll(SEMICOLON)) {
    const at = index + space.length
    if (!sentence || at >= sentence.end) {
      sentence = sentenceAt(at)
      list = isList(sentence)
    }
    if (!list) hits.push({ at, sentence })
  }
  return hits
}

/** The sentence with a full stop for each of these semicolons, which stand at places of the chapter. */
const split = (sentence: Sentence, places: Set<number>) =>
  sentence.text.replace(SEMICOLON, (whole, space: string, gap: string, letter: string, at: number) =>
    places.has(sentence.at + at + space.length) ? `.${gap}${letter.toUpperCase()}` : whole,
  )

/** Semicolons past what published fiction uses. */
export function semicolons(draft: Draft) {
  draft.chapters.forEach(({ text, words, sentenceAt }, chapter) => {
    const hits = hitsOf(text, sentenceAt)
    const changing = pastAllowance(hits, Math.max(1, Math.floor(words / 1000)), Math.round)
    const bySentence = new Map<Sentence, number[]>()
    for (const { at, sentence } of changing) gather(bySentence, sentence, at)
    const why = `Semicolons: ${hits.length} in this chapter, where published fiction uses about one in every 1,000 words or fewer`
    for (const [sentence, places] of bySentence) {
      const fix = split(sentence, new Set(places))
      if (draft.take(chapter, sentence.at))
        draft.add('semicolon', chapter, sentence.at, sentence.text, why, { fix, ai: false, soft: true })
      else
        draft.onSentence('semicolon', chapter, sentence.at, why, { hint: 'split the sentence where the semicolon is' })
    }
  })
}
