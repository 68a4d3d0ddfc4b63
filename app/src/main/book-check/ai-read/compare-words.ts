// How the AI's words are compared with the book's.

import { head } from '../../book-rules/text.ts'

/** Straight quotation marks for curly ones, place for place. */
export const flat = (text: string) => text.replace(/[“”]/g, '"').replace(/[‘’]/g, "'")

export const squash = (text: string) => flat(text).replace(/\s+/g, ' ').trim()

/** Its letters and digits in lower case, one space for whatever stands between them. */
export const bare = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()

export const toks = (text: string): string[] => text.toLowerCase().match(/\p{L}{1,200}/gu) ?? []

/** The words known to the book. */
export type Vocabulary = ReadonlySet<string>

export function vocabOf(chapters: readonly { text: string }[]): Vocabulary {
  const words = new Set<string>()
  for (const { text } of chapters) for (const word of toks(text)) words.add(word)
  return words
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
