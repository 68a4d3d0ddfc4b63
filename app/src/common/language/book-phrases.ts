// What the suite itself writes into a book, on its pages and in its credits, in the languages that books are made in. The
// person's own words are never translated.

import TABLE from './book-phrases.json'

/** Braces stand for what is filled in. No phrase guesses whether the author is a man or a woman. */
export interface BookPhrases {
  copyright?: string
  rights: string
  use: string
  fiction: string
  publisher: string
  paperback: string
  hardcover: string
  ebook: string
  audiobook: string
  /** English says it in sentences of its own. */
  ai?: Record<'made' | 'edited' | 'helped' | 'voice' | 'text' | 'cover' | 'artwork' | 'translation' | 'editing', string>
  /** On pictures of the book. */
  out: string
  about: string
  contents: string
  /** Over the notes of a manuscript that has them at the foot of its pages. */
  notes: string
  /** What stands before a manuscript's first heading, as a chapter. */
  start: string
  /** A chapter that has no title. */
  chapter: string
  map: string
  cast: string
  picture: string
  thanks: string
  rest: string
  sampleEnds: string
  whole: string
  /** Where manuscripts are measured in letters there is none. */
  length?: string
  /** How the credits are called among an audiobook's chapters, and what is said in them. */
  opening: string
  ending: string
  by: string
  narr: string
  closing: string
  /** Before the facts of a book that go to the press; `line` is how such a fact is written. */
  press: Record<
    'line' | 'series' | 'volume' | 'genre' | 'date' | 'pages' | 'buy' | 'short' | 'book' | 'contact',
    string
  >
}

const ENGLISH: BookPhrases = TABLE.en
const PHRASES = new Map<string, BookPhrases>(Object.entries(TABLE))
const ALSO = new Map([
  ['nb', 'no'],
  ['nn', 'no'],
  ['iw', 'he'],
])
/** Where Chinese is written in its older letters. */
const TRADITIONAL = new Set(['hant', 'tw', 'hk', 'mo'])

/** For a language by its tag, such as "pt-BR"; English where there are none. */
export function phrasesIn(language = '') {
  const [code, place] = language.toLowerCase().split(/[-_]/)
  const key = code === 'zh' && TRADITIONAL.has(place) ? 'zh-Hant' : (ALSO.get(code) ?? code)
  return PHRASES.get(key) ?? ENGLISH
}

/** As is a book whose language nobody has said. */
export const isEnglish = (language = '') => /^(?:en(?![a-z])|$)/i.test(language)

/** The phrases of every language. */
export const allPhrases = () => [...PHRASES.values()]

/** In one pass: what is filled in may hold braces of its own. */
export const filled = (phrase: string, values: Record<string, string | number>) =>
  phrase.replace(/\{(\w+)\}/g, (_, name: string) => String(values[name]))
