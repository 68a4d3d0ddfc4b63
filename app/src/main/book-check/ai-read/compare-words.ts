// How the AI's words are compared with the book's.

import { UNSPACED } from '../../../common/language/every-script.ts'
import { head } from '../../book-rules/text.ts'

/** Straight quotation marks for curly ones, place for place. */
export const flat = (text: string) => text.replace(/[“”]/g, '"').replace(/[‘’]/g, "'")

export const squash = (text: string) => flat(text).replace(/\s+/g, ' ').trim()

export const marksIn = (text: string) => text.match(/["“”„«»「」]/g)?.length ?? 0

/** Its letters and digits in lower case, one space for whatever stands between them. */
export const bare = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()

export const isUnspaced = (text: string) => text.search(UNSPACED) >= 0

/** Each letter, where no blanks part the words. Marks stay with theirs, or Hindi would fall apart. */
const wordsOf = (text: string): string[] => text.replace(UNSPACED, ' $& ').match(/[\p{L}\p{M}]{1,200}/gu) ?? []

export const toks = (text: string) => wordsOf(text.toLowerCase())

/** The words known to the book in lower case, and its names as they are written. */
export type Vocabulary = ReadonlySet<string>

/** A name now and then opens a sentence by itself. German nouns, which have capitals too, hardly ever do. */
const OPENS = /\p{Lu}(?<=(?:^|[.!?"“”„«»—–] ?).)[\p{L}\p{M}]{3,200}/gmu

export function vocabOf(chapters: readonly { text: string }[]): Vocabulary {
  const text = chapters.map(chapter => chapter.text).join('\n')
  const written = new Set(wordsOf(text))
  const names = [...new Set(text.match(OPENS))].filter(word => !written.has(word.toLowerCase()))
  return new Set([...Array.from(written, word => word.toLowerCase()), ...names])
}

const BANNED =
  /\b(?:marrow|lattice|jagged|sterile|visceral|ozone|obsidian|testament|(?:thrum|rhythmic|resonan|vibrat|tapestr|symphon|palpabl|profound|predator|shimmer|silhouette)\w*)\b/g

/** The words in it that a writing model leans on, in lower case. */
export const bannedIn = (text: string): string[] => text.toLowerCase().match(BANNED) ?? []

/** Small writers set their labels in bold, and some end their lines the Windows way. */
export const plainAnswer = (answer: string) => answer.replaceAll('**', '').replace(/\r\n?/g, '\n')

/** Cut to a length at the end of a word, with "…" for what was left out. */
export function clip(text: string, length: number) {
  const whole = text.trim()
  if (whole.length <= length) return whole
  let end = length
  while (end > 0 && /\S/.test(whole[end])) end--
  return `${(end ? whole.slice(0, end) : head(whole, length)).trimEnd()}…`
}
