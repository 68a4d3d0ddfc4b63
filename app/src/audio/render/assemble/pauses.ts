import { countWords, OPENING_MARKS } from '../../../common/language/every-script.ts'
import { clamp } from '../../../common/values.ts'

/** What a pause is shaped by, for the line before it and the line after it. */
export interface Spoken {
  id: string
  text: string
  voice: string
  kind: string
  /** The words of the line's paragraph. */
  paraWords: number
  /** Whether that paragraph is speech. */
  speech: boolean
}

/** Not ’Twas, typed with a straight mark. */
const OPENS = new RegExp(`^\\s*(?!')[${OPENING_MARKS}]`)
const GOES_ON = new RegExp(`^(?:[${OPENING_MARKS}\\s]*\\p{Ll}|\\s*[,،、，と])`, 'u')

export const opensQuote = (text: string) => OPENS.test(text)
const closesQuote = (text: string) => /[”’"“«»‹›」』]\s*$/.test(text)

/** A number from 0 to 0.9999, always the same for one id. */
export function steady(id: string) {
  let hash = 2166136261
  for (const character of id) hash = Math.imul(hash ^ character.charCodeAt(0), 16777619)
  return ((hash >>> 0) % 10_000) / 10_000
}

const ENDINGS: [RegExp, number][] = [
  // Trailing off, it hangs; cut off, the next comes in fast.
  [/(?:\.\.\.|…)$/, 1.45],
  [/[—–―-]$/, 0.55],
  [/[?!？！؟]$/, 0.92],
  [/[:：]$/, 0.8],
]

/** A word begins with a letter or a digit. */
export const wordCount = (text: string) => countWords(text, /[\p{L}\p{N}][\p{L}\p{M}\p{N}'’-]*/gu)

/** The usual pause `gap`, in seconds, as a narrator would leave it between two lines. */
export function naturalGap(
  a: Spoken | null | undefined,
  b: Spoken | null | undefined,
  gap: number,
  where: 'line' | 'paragraph',
  natural = true,
) {
  if (!natural || !a || !b || !(gap > 0)) return gap
  const end = a.text.trim().replace(/[”’"'“«»‹›」』）)\]]+$/, '')
  let factor = ENDINGS.find(([pattern]) => pattern.test(end))?.[1] ?? 1
  const words = wordCount(a.text)
  if (words >= 28) factor *= 1.12
  else if (words <= 5) factor *= 0.88
  let least = 0.45
  if (where === 'paragraph') {
    const newVoice = a.voice !== b.voice
    if (newVoice && closesQuote(a.text) && opensQuote(b.text)) {
      factor *= 0.3
      least = 0.25
    } else if (a.speech && b.speech && a.paraWords <= 22 && b.paraWords <= 22) factor *= 0.62
    else if (newVoice && b.speech) factor *= 0.75
    else if (b.paraWords >= 90) factor *= 1.08
  }
  factor *= 0.92 + 0.16 * steady(b.id)
  return gap * clamp(factor, least, 1.7)
}

type Turn = Pick<Spoken, 'text' | 'voice' | 'kind'>

const isShort = ({ kind, text }: Turn) => kind !== 'quote' && (text.match(/[\p{L}\p{N}]+/gu)?.length ?? 0) <= 6

/** The pause inside a paragraph where the voice or the kind of line may change, from the usual one. */
export function turnGap(a: Turn | null | undefined, b: Turn | null | undefined, pause: number) {
  if (!a || !b || (a.voice === b.voice && a.kind === b.kind)) return pause
  // „Neun“, sagte sie. 「九」と言った。
  const carriesOn = /[,;:—–،؛、，：-][”’"'“«»‹›」』]?\s*$/.test(a.text) || GOES_ON.test(b.text)
  if (carriesOn) return Math.max(0.1, 0.45 * pause)
  if (isShort(a) || isShort(b)) return Math.max(0.12, 0.65 * pause)
  return a.voice === b.voice ? pause : Math.max(0.12, 0.6 * pause)
}
