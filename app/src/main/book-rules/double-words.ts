import type { ChapterText } from '../../common/records/finding.ts'
import type { Habits } from './habits.ts'
import lists from './lists.json' with { type: 'json' }
import type { Report } from './report.ts'
import { WORD_END, WORD_START } from './text.ts'

const DOUBLE_OK = new Set(lists.doubleOk)

/** Sounds, calls, and words that people double for weight: "Aye aye, you wicked wicked boy." */
const MEANT = new Set(lists.doubleMaybe)
/** These may end one clause and go on with the next: "the man I spoke to to get in". */
const ENDS_A_CLAUSE = /^(?:was|were|are|did|does|has|have|to|of|at|for|from|with|by|it|him|them|this|what)$/i
const INNER_CLAUSE = /\b(?:wh(?:at|o|ich|ere)(?:ever)?|whom|that|all|how|if|when)\b|\p{L} (?:I|you|s?he|we|they)\b/iu
/** And so may any verb, but only right behind its subject: "those who stayed stayed long", "the man I saw saw me". */
const VERB = new RegExp(`^(?:\\p{L}+ed|${lists.pastVerbs.join('|')})$`, 'iu')
const VERB_OF_ITS_OWN =
  /\b(?:who|which|that|what(?:ever)?|whoever) (?:(?:I|you|s?he|it|we|they) )?$|\b(?:the|a|an|all|every\w*) (?:\p{L}+ )?(?:I|you|s?he|we|they) $/iu

/** “Night night,” she said. And there stood the cow: moo moo! */
const isAllThatIsSaid = (text: string, at: number, end: number) =>
  /(?:^|[\n"“‘(]|[,;:.!?…—–] )$/.test(text.slice(Math.max(0, at - 2), at)) && /[,;.!?…"”’)]/.test(text[end] ?? '')

/** "Bora Bora" is a place, as is "the cape Cape Maria", three in a row are a song, and a few words may be meant twice. */
function mayBeMeant(text: string, at: number, quote: string, word: string) {
  const isName = /^\p{Lu}/u.test(quote.slice(-word.length))
  const small = word.toLowerCase()
  if (isName || MEANT.has(small)) return true
  const beside = [
    text.slice(Math.max(0, at - word.length - 2), at),
    text.slice(at + quote.length).slice(0, word.length + 2),
  ]
  if (beside.some(words => words.toLowerCase().includes(small))) return true
  if (isAllThatIsSaid(text, at, at + quote.length)) return true
  const clause = text.slice(Math.max(0, at - 120), at).replace(/^.*[.!?;:\n]/s, '')
  if (ENDS_A_CLAUSE.test(word)) return INNER_CLAUSE.test(clause)
  return VERB.test(word) && VERB_OF_ITS_OWN.test(clause)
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

/** Tells of the words typed twice; in a book that isn't English it is left to the person whether they are meant. */
export function doubleWords(chapters: readonly ChapterText[], { english }: Habits) {
  const often = english ? new Set<string>() : oftenDoubled(chapters)
  return (text: string, chapter: number, report: Report) => {
    for (const { 0: quote, 1: word, index } of text.matchAll(DOUBLE)) {
      const small = word.toLowerCase()
      if (DOUBLE_OK.has(small) || often.has(small)) continue
      const offer = english && !mayBeMeant(text, index, quote, word) ? { fix: word } : {}
      report.add('double-word', chapter, index, quote, `“${word}” is typed twice`, offer)
    }
  }
}
