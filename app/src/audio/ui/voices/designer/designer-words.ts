// The descriptions that the voice designer is given, and what it says of them.

import type { Gender } from '../../../studio/types.ts'
import type { Brief, BriefCheck } from '../../../voice/brief.ts'
import { capital } from '../voice-words.ts'

export const PLACEHOLDER =
  'A warm, deep-voiced man in his fifties with a gentle British accent, unhurried, like a favourite storyteller by the fire.'

export const EXAMPLES = [
  ['Bright young woman', 'A bright young woman in her twenties, American, quick and playful, a smile in her voice.'],
  ['Old sea captain', 'An old, gravelly-voiced sea captain, weathered and slow, with a hint of Irish in his vowels.'],
  [
    'Late-night host',
    'A calm, androgynous voice, mid-range and soft, precise and a little mysterious, like a late-night radio host.',
  ],
  ['Nervous teen', 'A nervous teenage boy, voice still breaking, talks fast when he is scared.'],
  ['Cold queen', 'A cold, commanding queen in her forties, low and clipped, every word deliberate.'],
] as const

const withFullStop = (text: string) => (/[.!?]$/.test(text) ? text : `${text}.`)

export const withTraits = (text: string, sentence: string) =>
  text && sentence ? `${withFullStop(text)} ${sentence}` : text || sentence

export const withChange = (text: string, change: string) =>
  change ? `${text} ${withFullStop(capital(change))}`.trim() : text

const GENDER_WORD = /\b(?:man|woman|male|female|boy|girl|he|she|his|her)\b/i

export const withGender = (description: string, gender: Gender) =>
  gender === 'neutral' || GENDER_WORD.test(description)
    ? description
    : `${gender === 'male' ? 'A man.' : 'A woman.'} ${description}`

const NAMED_TAKE =
  /\b(?:(?:more like|like|keep|use|start from|starting from|from)\s+)?take\s*(?:#\s*)?([1-4])\b\s*(?:,|(?:but|and|only|just|with)+\b)*\s*/i

/** "like take 2 but deeper": `base` is the take named, from 0, or -1; `change` is the rest. */
export function parseChange(request: string) {
  const text = request.trim()
  const named = NAMED_TAKE.exec(text)
  if (!named) return { base: -1, change: text }
  const rest = `${text.slice(0, named.index)} ${text.slice(named.index + named[0].length)}`
  const change = rest.replace(/\s+/g, ' ').replace(/^[ ,.;:]+/, '')
  return { base: Number(named[1]) - 1, change: change.trim() }
}

export const cannotKnow = ({ names }: BriefCheck) =>
  `The designer can’t know ${names.length ? `who ${names.join(' or ')} is` : 'what’s behind a link'}`

/** What the AI went by, to stand inside a sentence. */
export const wentBy = ({ note }: Brief) =>
  note && ` (${note.replace(/\.$/, '').replace(/^[A-Z](?=[a-z])/, first => first.toLowerCase())})`
