// What a book's own words tell of the names in it, before anybody speaks.

import { asName, CAP, clsOf, type Gender, keyOf, type NameRecord, personKey, type TitleClass } from './cast-names.ts'
import words from './cast-words.json' with { type: 'json' }

const TITLED = new RegExp(
  String.raw`\b(Mr|Mrs|Miss|Ms|Master|Sir|Lord|Lady|Colonel|Monsieur|Herr|${words.titles.n.join('|')})\.?\s+(${CAP}(?:\s+${CAP}){0,2})`,
  'gu',
)
const MANS_TITLE = /^(?:Mr|Sir|Lord|Colonel|Captain|Major|Monsieur|Herr)$/
/** As often as this, a book tells two people apart and no longer introduces one. */
export const OFTEN = 3

const withoutOwner = (name: string) => name.replace(/['’]s$/, '')

const NAME_AND_WINDOW = new RegExp(
  String.raw`(?<![\p{L}\p{N}_])((?:(?:Mr|Mrs|Ms|Miss|Dr|Lady|Lord|Sir)\.?\s+)?${CAP}(?:\s+${CAP}){0,2})` +
    String.raw`(?<=[\p{L}\p{N}_])(?![\p{L}\p{N}_])([^.!?“”"]{0,80})`,
  'gu',
)
const NEXT_PRONOUN = /^[.!?”"’]+\s+(?:He|His|She|Her)\b/
const PRONOUN = /\b(?:he|him|his|himself|she|her|hers|herself)\b/gi
const AFTER_PREPOSITION = new RegExp(String.raw`\b(?:${words.prepBefore.join('|')})\s+$`, 'i')

/** How the pronouns in a stretch of a paragraph speak for a man (above 0) or a woman (below). */
function pronounBalance(paragraph: string, from: number, to: number) {
  let balance = 0
  for (const { 0: word, index } of paragraph.slice(from, to).matchAll(PRONOUN)) {
    if (AFTER_PREPOSITION.test(paragraph.slice(Math.max(0, from + index - 12), from + index))) continue
    const weight = /^s?he$/i.test(word) ? 2 : 1
    balance += /^h(?:e|im|is|imself)$/i.test(word) ? weight : -weight
  }
  return balance
}

export interface Vote {
  name: NameRecord
  gender: Gender
}

/** The names in a paragraph, each with the gender that the pronouns after it tell. */
export function votesIn(paragraph: string) {
  const votes: Vote[] = []
  for (const { 0: whole, 1: phrase, index } of paragraph.matchAll(NAME_AND_WINDOW)) {
    const end = index + whole.length
    const next = NEXT_PRONOUN.exec(paragraph.slice(end, end + 20))?.[0].length ?? 0
    const balance = pronounBalance(paragraph, index + phrase.length, end + next)
    const name = balance ? asName(phrase) : null
    if (name) votes.push({ name, gender: balance > 0 ? 'male' : 'female' })
  }
  return votes
}

/** So close a vote tells nothing. */
export const leaning = ({ male, female }: Record<Gender, number>): Gender | undefined =>
  female > 2 * male ? 'female' : male && male >= 2 * female ? 'male' : undefined

/** Whether a word stands inside a sentence, after a small letter or a comma. */
export function standsWithin(paragraph: string, word: string) {
  for (let at = paragraph.indexOf(word); at >= 0; at = paragraph.indexOf(word, at + 1))
    if (/[\p{Ll},;]\s$/u.test(paragraph.slice(Math.max(0, at - 2), at))) return true
  return false
}

const NEXT_NAME = new RegExp(String.raw`\s+(${CAP})`, 'uy')

/** The name that most often follows a word, and how often. */
function usualAfter(paragraphs: readonly string[], word: string) {
  const counts = new Map<string, number>()
  for (const paragraph of paragraphs)
    for (let at = paragraph.indexOf(word); at >= 0; at = paragraph.indexOf(word, at + 1)) {
      NEXT_NAME.lastIndex = at + word.length
      const [, written] = NEXT_NAME.exec(paragraph) ?? []
      if (!written || /[\p{L}’'-]$/u.test(paragraph.slice(Math.max(0, at - 2), at))) continue
      const name = withoutOwner(written)
      counts.set(name, (counts.get(name) ?? 0) + 1)
    }
  return [...counts].sort((a, b) => b[1] - a[1])[0]
}

export interface Names {
  /** The keys of the full names that stand behind a man's title anywhere. */
  men: ReadonlySet<string>
  /** What the pronouns after each name tell, in reading order. */
  votes: readonly Vote[]
  /** The gender that the pronouns after the name of this key tell. */
  sexOf(key: string): Gender | undefined
  /** Whether the one called by this class's title and the surname is not the person of this name but a relative. */
  isAnother(parts: readonly string[], cls: TitleClass | undefined): boolean
  /** Whether a word stands with a capital inside a sentence: Tires at a sentence's start is no name. */
  isName(word: string): boolean
  /** Whether somebody is called by a title and a name, anywhere. */
  isCalled(cls: TitleClass | undefined, name: string): boolean
  /** Whether they are called so again and again. */
  isOften(cls: TitleClass | undefined, name: string): boolean
  /** The surname that most often follows a first name: Denham after Ralph. */
  surnameOf(first: string): string | undefined
  /** Whether it, or any, follows again and again, so that either word alone is the same person. */
  isFullName(first: string, surname?: string): boolean
}

export function namesIn(paragraphs: readonly string[]): Names {
  const men = new Set<string>()
  /** Class and name → how often the book writes it so. */
  const called = new Map<string, number>()
  /** Class and surname, where a first name stands between them anywhere. */
  const calledInFull = new Set<string>()
  const votes: Vote[] = []
  const genders = new Map<string, Record<Gender, number>>()
  for (const paragraph of paragraphs) {
    for (const [, title, written] of paragraph.matchAll(TITLED)) {
      const name = withoutOwner(written)
      const key = keyOf(name)
      const id = `${clsOf(title)} ${key}`
      called.set(id, (called.get(id) ?? 0) + 1)
      if (!name.includes(' ')) continue
      calledInFull.add(`${clsOf(title)} ${keyOf(name.split(/\s+/).at(-1)!)}`)
      if (MANS_TITLE.test(title)) men.add(key)
    }
    for (const vote of votesIn(paragraph)) votes.push(vote)
  }
  for (const { name, gender } of votes) {
    const theirs = genders.get(personKey(name)) ?? { male: 0, female: 0 }
    theirs[gender]++
    genders.set(personKey(name), theirs)
  }
  const isCalled = (cls: TitleClass | undefined, name: string) => called.has(`${cls} ${keyOf(name)}`)
  const isOften = (cls: TitleClass | undefined, name: string) => (called.get(`${cls} ${keyOf(name)}`) ?? 0) >= OFTEN

  const within = new Map<string, boolean>()
  const surnames = new Map<string, [name: string, times: number] | undefined>()
  function usual(first: string) {
    if (!surnames.has(first)) surnames.set(first, usualAfter(paragraphs, first))
    return surnames.get(first)
  }
  return {
    men,
    votes,
    sexOf: key => leaning(genders.get(key) ?? { male: 0, female: 0 }),
    isAnother(parts, cls) {
      const [name, surname] = [parts.join(' '), parts.at(-1)!]
      if (parts.length < 2) return false
      // Professor Brandt is not Karl Brandt where the book writes Professor Ilse Brandt.
      if (cls === 'n' && !isCalled(cls, name) && calledInFull.has(`${cls} ${keyOf(surname)}`)) return true
      return isOften(cls, name) && isOften(cls, surname)
    },
    isName(word) {
      const known = within.get(word) ?? paragraphs.some(paragraph => standsWithin(paragraph, word))
      within.set(word, known)
      return known
    },
    isCalled,
    isOften,
    surnameOf: first => usual(first)?.[0],
    isFullName(first, surname) {
      const [name, times] = usual(first) ?? ['', 0]
      return name === (surname ?? name) && times >= OFTEN
    },
  }
}
