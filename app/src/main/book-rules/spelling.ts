import lists from './lists.json' with { type: 'json' }
import type { Report } from './report.ts'
import { WORD_END, WORD_START } from './text.ts'

/** A word found in one of its two spellings. */
export interface Spelled {
  /** Its pair's place in the list. */
  pair: number
  /** Which spelling of the pair: 0 or 1. */
  side: number
  /** The ending after the listed word, '' for none. */
  ending: string
  at: number
  length: number
}

/** A listed word with an ending: "centre" and "ed" make "centred". */
export const inflected = (word: string, ending: string) =>
  (/^[ei]/.test(ending) ? word.replace(/e$/, '') : word) + ending

/** Finds the words of a list of pairs, with the endings given, as whole words of a text in lower case. */
export function spellingFinder(pairs: readonly (readonly string[])[], endings: readonly string[]) {
  const forms = new Map<string, Omit<Spelled, 'at' | 'length'>>()
  // Bare words last, so that "towards" is the other spelling of "toward" and no form of it.
  for (const ending of [...endings, ''])
    pairs.forEach((words, pair) => {
      // "Licensed" is right in either English.
      if (words.some(word => word.endsWith('ense')) && /^(?:ed|ing)$/.test(ending)) return
      words.forEach((word, side) => {
        forms.set(inflected(word, ending), { pair, side, ending })
      })
    })
  const stems = [...new Set(pairs.flat().map(word => word.replace(/e$/, '')))].sort((a, b) => b.length - a.length)
  const longest = 1 + Math.max(...endings.map(({ length }) => length))
  const pattern = new RegExp(`${WORD_START}(?:${stems.join('|')})[a-z]{0,${longest}}${WORD_END}`, 'gu')
  return function* (lowerText: string): Generator<Spelled> {
    for (const { 0: form, index } of lowerText.matchAll(pattern)) {
      const found = forms.get(form)
      if (found) yield { ...found, at: index, length: form.length }
    }
  }
}

const find = spellingFinder(lists.spell, ['s', 'ed', 'ing'])

/** Counts both spellings of every pair through the book, then tells of the pairs that it mixes. */
export function spellingBook() {
  const sides = lists.spell.map(words => words.map(word => ({ word, n: 0, chapter: 0, at: 0 })))
  return {
    read(lowerText: string, chapter: number) {
      for (const { pair, side, at } of find(lowerText)) {
        const seen = sides[pair][side]
        if (!seen.n++) Object.assign(seen, { chapter, at })
      }
    },
    tell(report: Report, textOf: (chapter: number) => string) {
      for (const [british, american] of sides) {
        if (!british.n || !american.n) continue
        const { word, chapter, at } = american.n < british.n ? american : british
        const quote = textOf(chapter).slice(at, at + word.length)
        const both = `“${british.word}” (${british.n}) and “${american.word}” (${american.n})`
        report.add('spelling', chapter, at, quote, `${both} are both used: choose one spelling for the book`, {
          soft: true,
        })
      }
    },
  }
}
