import { clamp } from '../../../common/values.ts'
import { cue } from '../../voice/delivery.ts'
import { opensQuote, wordCount } from './pauses.ts'

/** How much quieter the narrator says a short speech tag beside its quote. */
export const TAG_DB = -2

const SAYING =
  /\b(?:said|says|say|asked|asks|replied|answered|whispered|murmured|muttered|called|shouted|snapped|added|told|tells|began|continued|admitted|agreed|breathed|growled|hissed|laughed|sighed|offered|insisted|repeated|demanded|cried|yelled|warned|explained|corrected|whispers|mutters)\b/i

/** Whether a line is a short speech tag: “she said”. */
export const isTag = ({ kind, text }: { kind: string; text: string }) =>
  kind !== 'quote' && !opensQuote(text) && wordCount(text) <= 8 && SAYING.test(text)

const MOODS: [RegExp, number][] = [
  [/whisper/, -5],
  [/under the breath|soft and close/, -2.5],
  [/tense and low|weary/, -1.5],
  [/raised and urgent/, 2.5],
  [/sharp and clipped|commanding|with feeling/, 1],
]

/** The level, in dB, that a line's meaning asks for; `place` counts from 0 in a paragraph of `count` lines. */
export function shapeDb(text: string, place: number, count: number) {
  const mood = cue(text)
  let level = MOODS.find(([pattern]) => pattern.test(mood))?.[1] ?? 0
  // A new paragraph starts a little brighter, and its last sentence settles.
  if (count >= 3 && place === 0) level += 1.2
  if (count >= 3 && place === count - 1) level -= 1.2
  return clamp(level, -6, 6)
}
