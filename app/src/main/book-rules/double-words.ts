import type { ChapterText } from '../../common/records/finding.ts'
import type { Habits } from './habits.ts'
import lists from './lists.json' with { type: 'json' }
import type { Report } from './report.ts'
import { isSpoken } from './speech.ts'
import { WORD_END, WORD_START } from './text.ts'

const DOUBLE_OK = new Set(lists.doubleOk)

/** Sounds, calls, and words that people double for weight: "Aye aye, you wicked wicked boy." */
const MEANT = new Set(lists.doubleMaybe)
/** Somebody who speaks may double any word so, but none of these. */
const LITTLE = new Set(lists.stop)
/** Words of other languages that nothing lets stand twice: "und und", but "die die" is right. */
const NEVER_DOUBLE = new Set(lists.neverDouble)

/** A verb right behind its subject may end one clause and go on with the next: "those who stayed stayed long". */
const OWN_CLAUSE =
  /\b(?:who|which|that|what(?:ever)?|whoever) (?:(?:I|you|s?he|it|we|they) )?$|\b(?:the|a|an|all|every\w*) (?:\p{L}+ ){0,2}(?:I|you|s?he|we|they|there) $/iu
/** And so may these further on: "the man I spoke to to get in". */
const ENDS_A_CLAUSE = /^(?:to|of|at|for|from|with|by|it|him|them|this|what|you)$/i
const INNER_CLAUSE =
  /\b(?:wh(?:at|o|ich|ere)(?:ever)?|whom|that|all|how|if|when)\b|\p{L} (?:I|you|s?he|we|they|told|tell)\b/iu

/** No clause ends with these: "She saw that the the boat was gone." */
const ENDS_NONE = /^(?:the|an|and|or|your|our|their)$/i

/** Three in a row are a song, and a few words may be meant twice. */
function mayBeMeant(text: string, at: number, quote: string, word: string) {
  const small = word.toLowerCase()
  if (MEANT.has(small)) return true
  const beside =
    text.slice(Math.max(0, at - word.length - 2), at) + text.slice(at + quote.length).slice(0, word.length + 2)
  if (beside.toLowerCase().includes(small)) return true
  if (!LITTLE.has(small) && isSpoken(text, at)) return true
  if (ENDS_NONE.test(word)) return false
  const clause = text.slice(Math.max(0, at - 120), at).replace(/^.*[.!?;:\n]|\*/gs, '')
  return OWN_CLAUSE.test(clause) || (ENDS_A_CLAUSE.test(word) && INNER_CLAUSE.test(clause))
}

// Part of a short form or of a joined word is no word: "we’re re-reading", "you you’ll" and "by by-ways" are right.
const DOUBLE = new RegExp(`${WORD_START}(?<!\\p{L}['’-])(\\p{L}{2,})[^\\S\\n]+\\1${WORD_END}(?!['’-]\\p{L})`, 'giu')

/** Words that stand twice in a row time and again, as German and French have them: "die die", "nous nous". */
function oftenDoubled(chapters: readonly ChapterText[]) {
  const counts = new Map<string, number>()
  for (const { text } of chapters)
    for (const [, word] of text.matchAll(DOUBLE))
      counts.set(word.toLowerCase(), (counts.get(word.toLowerCase()) ?? 0) + 1)
  return new Set([...counts].flatMap(([word, n]) => (n > 1 ? [word] : [])))
}

/** Tells of the words typed twice; in a book that isn't English it is mostly left to the person whether they are meant. */
export function doubleWords(chapters: readonly ChapterText[], { english }: Habits) {
  const often = english ? new Set<string>() : oftenDoubled(chapters)
  return (text: string, chapter: number, report: Report) => {
    for (const { 0: quote, 1: word, index } of text.matchAll(DOUBLE)) {
      const small = word.toLowerCase()
      if (DOUBLE_OK.has(small) || (often.has(small) && !NEVER_DOUBLE.has(small))) continue
      const isName = /^\p{Lu}/u.test(quote.slice(-word.length))
      const isSlip = !isName && (english ? !mayBeMeant(text, index, quote, word) : NEVER_DOUBLE.has(small))
      report.add('double-word', chapter, index, quote, `“${word}” is typed twice`, isSlip ? { fix: word } : {})
    }
  }
}
