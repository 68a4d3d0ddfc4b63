// Whether a book is surely not in English, though nobody can say what it is in: its numbers are then left to the voice.

import { placesThrough } from './book-language.ts'

/** The code of a language that is not known. */
export const UNKNOWN_LANGUAGE = 'und'

/** A page: a poem or a letter may do without these words. */
const LEAST_LETTERS = 1000
/**
 * Any page of a novel in English has 20 in a thousand letters or more; those in 14 other languages hardly any. Talk and
 * short messages do without “the”, “and” and “of”.
 */
const MOST_IN_A_THOUSAND = 2
const LITTLE = /(?<!\p{L})(?:the|and|of|you|what|this|that|with|she|they|it|your)(?!\p{L})/giu
const READ = 8000

export function isForeign(chapters: readonly string[]) {
  const sample = placesThrough(chapters)
    .map(text => text.slice(0, READ))
    .join('\n')
  const count = (what: RegExp) => sample.match(what)?.length ?? 0
  const letters = count(/\p{L}/gu)
  return letters >= LEAST_LETTERS && count(LITTLE) < (letters * MOST_IN_A_THOUSAND) / 1000
}
