// Who speaks: every voice of the suite gets an espeak-ng voice of its own, always the same one.
import { basename } from 'node:path'
import { tagOf } from './take-file.ts'

export interface Speaker {
  /** The accent, as espeak-ng names it. */
  accent: string
  variant: string
  /** espeak-ng's, 0 to 99. */
  pitch: number
  /** Hz, for tones. */
  hz: number
}

const MALE = ['m3', 'Michael', 'm7', 'klatt2', 'john', 'Gene', 'Hugo', 'max', 'paul', 'edward', 'Lee', 'rob']
const FEMALE = ['f2', 'linda', 'f4', 'steph', 'f5', 'belinda', 'shelby', 'aunty', 'Annie']

function hash(text: string) {
  let sum = 7
  for (const character of text) sum = (sum * 31 + character.charCodeAt(0)) % 1_000_003
  return sum
}

function speaker(name: string, gender: string, accent: string): Speaker {
  const n = hash(name)
  const female = gender === 'female' || (gender !== 'male' && n % 2 === 0)
  const variants = female ? FEMALE : MALE
  return {
    accent,
    variant: gender === 'child' ? 'Annie' : variants[n % variants.length],
    pitch: gender === 'child' ? 85 : 40 + (Math.floor(n / 13) % 5) * 4,
    hz: (female ? 190 : 105) + (n % 7) * 4,
  }
}

const ACCENTS: readonly [RegExp, string][] = [
  [/scot|-IE-|irish/i, 'en-gb-scotland'],
  [/british|english accent|-GB-|^b[fm]_/i, 'en-gb-x-rp'],
  [/austral|-AU-|-NZ-/i, 'en-gb'],
]
const accentOf = (text: string) => ACCENTS.find(([pattern]) => pattern.test(text))?.[1] ?? 'en-us'

/** By name, since Edge's names don't tell. */
const WOMEN = /Ava|Emma|Sonia|Michelle|Jenny|Natasha|Emily|Clara|Libby|Maisie|Molly|serena|vivian|anna|sohee/
const genderOf = (name: string) => {
  if (/^[ab]f_/.test(name) || WOMEN.test(name)) return 'female'
  return name.includes('Ana') ? 'child' : 'male'
}

/** A voice made from a description. */
function designed(description: string) {
  const gender = /\b(?:wom[ae]n|female|girl|lady|her|she)\b/i.test(description) ? 'female' : 'male'
  const made = speaker(description, gender, accentOf(description))
  if (/\b(?:deep|low)\b/i.test(description)) made.pitch = 25
  if (/\bhigh\b/i.test(description)) made.pitch = 65
  return made
}

/** The speaker for a voice as the voice server is given it. A copied sample brings its own. */
export function speakerOf(voice: Record<string, unknown>): Speaker {
  if (typeof voice.wav === 'string') return tagOf(voice.wav)?.speaker ?? speaker(basename(voice.wav), '', 'en-us')
  const name = String(voice.speaker ?? voice.name ?? '')
  return name ? speaker(name, genderOf(name), accentOf(name)) : designed(String(voice.instruct ?? ''))
}
