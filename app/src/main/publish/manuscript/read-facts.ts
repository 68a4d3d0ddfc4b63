// Reads the facts that the writer noted of a passage, and keeps those that the passage really states of that person.

import { cutText } from '../../../common/given.ts'
import { escapePattern } from '../../../common/text.ts'
import {
  ageDigits,
  flat,
  NUMBER_WORDS,
  nameWords,
  oneSpaced,
  unquote,
  valueWords,
  withoutListMark,
  wordList,
} from './compare-words.ts'
import { FACT_KINDS, type Fact, type FactKind } from './types.ts'

/** Other words that the writer gives for a kind. */
const FACT_ALIAS: Partial<Record<FactKind, readonly string[]>> = {
  eyes: ['eye colour', 'eye color', 'eye'],
  hair: ['hair colour', 'hair color'],
  job: ['occupation', 'profession', 'work'],
  home: ['lives', 'lives in', 'residence', 'hometown'],
  spouse: ['husband', 'wife', 'married'],
  parent: ['mother', 'father', 'parents'],
  sibling: ['brother', 'sister', 'siblings'],
  child: ['son', 'daughter', 'children'],
  pet: ['pets'],
}

const FACT_CUE: Partial<Record<FactKind, RegExp>> = {
  eyes: /\b(?:eye|eyes|eyed)\b/i,
  hair: /\b(?:(?:hair|haired|bald|curls|brunette)\b|redhead|blond)/i,
  home: /\b(?:live|lived|lives|living|home|house|flat|cottage|apartment|born|grew up|raised|moved|settled|stay|stays|stayed|from)\b/i,
}

const RELATIVES: readonly FactKind[] = ['parent', 'sibling', 'child', 'spouse']
const NO_VALUE = /^(?:none|unknown|n\/a|not (?:stated|mentioned|given|specified))\b/i
/** Someone known only by a role or a relation can't be matched to anyone in a later chapter. */
const NO_NAME =
  /^(?:(?:he|she|they|the|a|an|narrator|unknown|protagonist|character|none|name)$|(?:the|a|an|her|his|their|my|your|our|its|that|this)\s)/i
const PRONOUN = /\b(?:he|she|they|his|her|hers|their|him|them)\b/i
const NAME_MID_SENTENCE = /[\p{Ll},;:] \p{Lu}\p{Ll}{2}/u

const BEFORE_AN_AGE =
  'was|is|am|are|were|been|be|turned|turning|turns|aged|age of|at|nearly|almost|barely|just|only|now|about'
const NOT_AN_AGE = [
  String.raw`years?\s+(?:of|ago|since|before|later|earlier|in|on|at|to|from|and)`,
  'day|month|week|hour|minute|second|mile|feet|foot|inches|yards|metres|meters',
  'pounds|dollars|times|entries|percent|men|women|people',
  String.raw`of\b|o'?clock`,
].join('|')

const MOST = 40
const LOOK_BACK = 4

const sentences = (passage: string) =>
  flat(passage)
    .split(/[\r\n]+|(?<=[.!?…]["']?)\s+(?=["']?\p{Lu})/u)
    .map(sentence => sentence.trim())
    .filter(Boolean)

/** Tells whether a text holds one of the words with no letter or digit on either side. */
function anyWordOf(words: readonly string[]) {
  const pattern = new RegExp(`(?<![\\p{L}\\p{N}])(?:${words.map(escapePattern).join('|')})(?![\\p{L}\\p{N}])`, 'iu')
  return (text: string) => pattern.test(text)
}

/** "Ivo was forty" says an age; "Ivo walked forty miles" does not. */
export function ageSaid(sentence: string, value: string) {
  const inWords = wordList(value).filter(word => NUMBER_WORDS.has(word))
  const number = ageDigits(value) ?? inWords.join('[- ]')
  if (!number) return false
  const ways = [
    String.raw`\b(?:${BEFORE_AN_AGE})\s+${number}\b(?!\s*(?:${NOT_AN_AGE}))`,
    String.raw`\b${number}[- ]years?[- ]old`,
    String.raw`,\s*${number}\s*,`,
    String.raw`\b${number}(?:th|st|nd|rd)?\s+birthday`,
  ]
  return new RegExp(ways.join('|'), 'i').test(sentence)
}

/** `names` are the name words of everybody in the answer. */
export function stated(said: readonly string[], names: readonly string[], { name, what, value }: Fact) {
  const namesPerson = anyWordOf(nameWords(name))
  const namesKnown = anyWordOf(names)
  const holdsValue = anyWordOf(valueWords(value))
  const namesSomeone = (sentence: string) => namesKnown(sentence) || NAME_MID_SENTENCE.test(sentence)

  return said.some((sentence, at) => {
    if (!holdsValue(sentence) || FACT_CUE[what]?.test(sentence) === false) return false
    if (what === 'age' && !ageSaid(sentence, value)) return false
    if (namesPerson(sentence)) return true
    if (what === 'job' || what === 'home' || namesSomeone(sentence) || !PRONOUN.test(sentence)) return false
    // The pronoun points to whoever was named last.
    const named = said.slice(Math.max(0, at - LOOK_BACK), at).findLast(namesSomeone)
    return named !== undefined && namesPerson(named)
  })
}

function factIn(line: string): Fact | null {
  const [who, kind, ...rest] = withoutListMark(line).split('|').map(unquote)
  if (!rest.length) return null
  const word = oneSpaced(kind.toLowerCase())
  const what = FACT_KINDS.find(known => known === word || FACT_ALIAS[known]?.includes(word))
  const name = cutText(oneSpaced(who), 60)
  const value = cutText(oneSpaced(rest.join(' ')).trim(), 80)
  if (!what || !value || NO_VALUE.test(value) || !/^\p{Lu}/u.test(name) || NO_NAME.test(name)) return null
  // A relative is noted by name, never by the word for the relation.
  return RELATIVES.includes(what) && !/\p{Lu}\p{Ll}/u.test(value) ? null : { name, what, value }
}

/** Whether the answer has a line in the form that was asked for, whatever is made of it. */
export const namesFacts = (answer: string) => /\|.*\|/.test(answer)

/** In the order of the answer's lines, each once. */
export function readFacts(answer: string, passage: string) {
  const plain = flat(passage).toLowerCase()
  const occurs = (word?: string) => !!word && plain.includes(word)
  const noted = answer
    .split('\n')
    .flatMap(line => factIn(line) ?? [])
    .filter(({ name, value }) => occurs(nameWords(name)[0]) && valueWords(value).some(occurs))

  const said = sentences(passage)
  const names = noted.flatMap(({ name }) => nameWords(name))
  const kept = new Map<string, Fact>()
  for (const fact of noted) {
    const key = [...nameWords(fact.name), '|', fact.what, fact.value.toLowerCase()].join(' ')
    if (kept.size < MOST && !kept.has(key) && stated(said, names, fact)) kept.set(key, fact)
  }
  return [...kept.values()]
}

/** Those of a chapter's facts that it states after an edit too. */
export function stillStated(facts: readonly Fact[], text: string) {
  const said = sentences(text)
  const names = facts.flatMap(({ name }) => nameWords(name))
  return facts.filter(fact => stated(said, names, fact))
}
