import type { QuotePart } from '../speech/segment.ts'
import { CAP, DETERMINER } from './cast-names.ts'
import words from './cast-words.json' with { type: 'json' }

/** Who a speech tag names, by a phrase or by a pronoun. */
export interface Tag {
  phrase?: string
  pronoun?: string
}

const VERB = `(?:${words.verbs.join('|')})`
const DESCRIPTION =
  String.raw`${DETERMINER}\s+(?:\p{Ll}+\s+){0,2}` +
  String.raw`(?:\p{Ll}{3,}(?:-\p{Ll}+)?|\p{Lu}\p{Ll}+(?:\s+\p{Lu}\p{Ll}+(?!\p{L})){0,2})`
const NAME = String.raw`(?:${CAP}\.?\s+){0,3}${CAP}|(?:pap|grandpap|mammy|granny)\b`
const PHRASE = `${DESCRIPTION}|${NAME}`
const PRONOUN = 'he|she|they|i|we|I'
const ANY_PRONOUN = `${PRONOUN}|He|She|They|We`
const WHO = `(?:(?<pronoun>${ANY_PRONOUN})|(?<phrase>${PHRASE}))`

/** After a quote: he said; said she; said Harlow; Harlow said. */
export const QUOTE_TAIL = new RegExp(
  String.raw`^\s*(?:[,—–-]\s*)?(?:(?<p1>${PRONOUN})\s+${VERB}|${VERB}\s+(?<p2>${PRONOUN})\b(?!\p{L})|${VERB}\s+(?<n3>${PHRASE})|(?<n4>${PHRASE})\s+${VERB})`,
  'u',
)

/** Before a quote: Harlow said quietly, */
export const QUOTE_HEAD = new RegExp(
  String.raw`(?:^|[.!?…]\s+|,\s+)${WHO}\s+${VERB}(?:\s+[\p{L}’'-]+){0,4}\s*(?:[,:—–-]\s*)?$`,
  'u',
)

/** At a paragraph's end, for the quote that opens the next: Then he says to me: */
const CARRY = new RegExp(
  String.raw`(?:^|[.!?…;]\s+|,\s+|\b(?:[Tt]hen|[Ss]o|[Aa]nd|[Bb]ut|[Ss]oon|[Nn]ow|[Ff]inally|[Aa]t last|[Bb]y-and-by|[Bb]ymeby)\s+)` +
    String.raw`${WHO}\s+${VERB}(?:\s+(?:to\s+)?(?:me|him|her|them|us|it|so|again|out|up|loud|low))?\s*[:—–]\s*$`,
  'u',
)

export function tailTag(narration: string): Tag | null {
  const found = QUOTE_TAIL.exec(narration)?.groups
  return found ? { pronoun: found.p1 ?? found.p2, phrase: found.n3 ?? found.n4 } : null
}

/** Only the end of a narration can hold the tag of what follows. */
const END = 400
const atEnd = (pattern: RegExp, narration: string): Tag | null => {
  const groups = pattern.exec(narration.length > END ? ` ${narration.slice(-END)}` : narration)?.groups
  return groups ? { pronoun: groups.pronoun, phrase: groups.phrase } : null
}

export const headTag = (narration: string) => atEnd(QUOTE_HEAD, narration)

/** The tag that ends a paragraph and points at the quote that opens the next one. */
export function carryTag(parts: readonly QuotePart[]) {
  const last = parts.at(-1)
  return last?.kind === 'narration' && /[:—–]$/.test(last.text) ? atEnd(CARRY, last.text) : null
}
