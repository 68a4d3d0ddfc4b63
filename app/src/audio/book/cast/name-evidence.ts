// What a book's own words tell of the names in it, before anybody speaks.

import { CAP, clsOf, keyOf, type TitleClass } from './cast-names.ts'

const TITLED = new RegExp(
  String.raw`\b(Mr|Mrs|Miss|Ms|Sir|Lord|Lady|Colonel|Captain|Major|Monsieur|Herr|Dr)\.?\s+(${CAP}(?:\s+${CAP}){0,2})`,
  'gu',
)
const MANS_TITLE = /^(?:Mr|Sir|Lord|Colonel|Captain|Major|Monsieur|Herr)$/
/** As often as this, the narrator tells two people apart and no longer introduces one. */
const OFTEN = 3

const withoutOwner = (name: string) => name.replace(/['’]s$/, '')

/** Whether a word stands inside a sentence, after a small letter or a comma. */
function standsWithin(paragraph: string, word: string) {
  for (let at = paragraph.indexOf(word); at >= 0; at = paragraph.indexOf(word, at + 1))
    if (/[\p{Ll},;]\s$/u.test(paragraph.slice(Math.max(0, at - 2), at))) return true
  return false
}

/** Tells of places in a paragraph, asked from the first to the last, whether they are within a speech. */
function speechFinder(paragraph: string) {
  let at = 0
  let isSpoken = false
  return (place: number) => {
    for (const mark of paragraph.slice(at, place).match(/["“”]/g) ?? [])
      isSpoken = mark === '"' ? !isSpoken : mark === '“'
    at = place
    return isSpoken
  }
}

export interface Names {
  /** The keys of the full names that stand behind a man's title anywhere. */
  men: ReadonlySet<string>
  /** Whether the one called by this class's title and the surname is not the person under this key but a relative. */
  isAnother(key: string, cls: TitleClass | undefined): boolean
  /** Whether a word stands with a capital inside a sentence: Tires at a sentence's start is no name. */
  isName(word: string): boolean
  /** Whether somebody is called by a title and a name, anywhere. */
  isCalled(cls: TitleClass | undefined, name: string): boolean
  /** Told of every name of several words that the passes over the book meet. */
  noteFullName(written: string): void
  /** The surname that most often follows a first name: Denham after Ralph. */
  surnameOf(first: string): string | undefined
}

export function namesIn(paragraphs: readonly string[]): Names {
  const men = new Set<string>()
  /** Class and name → how often the narrator writes it so. */
  const told = new Map<string, number>()
  const called = new Set<string>()
  for (const paragraph of paragraphs) {
    const isSpoken = speechFinder(paragraph)
    for (const { index, 1: title, 2: written } of paragraph.matchAll(TITLED)) {
      const name = withoutOwner(written)
      const key = keyOf(name)
      const id = `${clsOf(title)} ${key}`
      called.add(id)
      if (name.includes(' ') && MANS_TITLE.test(title)) men.add(key)
      if (!isSpoken(index)) told.set(id, (told.get(id) ?? 0) + 1)
    }
  }
  const count = (id: string) => told.get(id) ?? 0

  const within = new Map<string, boolean>()
  const surnames = new Map<string, Map<string, number>>()
  return {
    men,
    isAnother(key, cls) {
      const surname = key.slice(key.lastIndexOf('-') + 1)
      return count(`${cls} ${key}`) >= OFTEN && count(`${cls} ${surname}`) >= OFTEN
    },
    isName(word) {
      const known = within.get(word) ?? paragraphs.some(paragraph => standsWithin(paragraph, word))
      within.set(word, known)
      return known
    },
    isCalled: (cls, name) => called.has(`${cls} ${keyOf(name)}`),
    noteFullName(written) {
      const words = written.split(/\s+/)
      const first = clsOf(words[0]) ? words[1] : words[0]
      const surname = withoutOwner(words.at(-1)!)
      if (first === words.at(-1)) return
      const counts = surnames.get(first) ?? new Map<string, number>()
      surnames.set(first, counts.set(surname, (counts.get(surname) ?? 0) + 1))
    },
    surnameOf: first => [...(surnames.get(first) ?? [])].sort((a, b) => b[1] - a[1])[0]?.[0],
  }
}
