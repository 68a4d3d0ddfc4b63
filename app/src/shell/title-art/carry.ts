import { lumOf } from './numbers.ts'
import { seenColour } from './paint.ts'
import { under } from './reading.ts'
import type { Palette, Part, Reading, Zone } from './record.ts'

const SMALL_WORDS = ['author', 'subtitle', 'series', 'tagline', 'narrator']

/** About where small words stand: beside the title in its own stack, else at the very end of the cover. */
const strip = (zone: Zone, besideTitle: boolean) =>
  ({ top: [0.03, besideTitle ? 0.4 : 0.2], middle: [0.35, 0.65], bottom: [besideTitle ? 0.6 : 0.82, 0.97] })[zone]

const zoneAt = (y: number): Zone => (y < 0.35 ? 'top' : y < 0.65 ? 'middle' : 'bottom')

/**
 * Small words over a picture that is neither dark nor bright get strong strokes, light ones a dark haze of their own
 * too. Without it the whole end of the picture would have to be darkened for them.
 */
export function carry(part: Part, an: Reading | null, { dark }: Palette, titleZone: Zone): Part {
  const { style, group, plate } = part
  if (!an || plate || style.strokes.length || !SMALL_WORDS.includes(part.role)) return part
  const [from, to] = strip(group || zoneAt(part.y), group === titleZone)
  const { lum, hi, lo } = under(an, 0.12, from!, 0.88, to!)
  const strong = { ...part, weight: Math.max(part.weight, 600) }
  if (lumOf(seenColour(style.fill)) <= 0.3) return lum + lo < 1.2 ? strong : part
  return lum + hi < 0.8 ? part : { ...strong, style: { ...style, glow: { color: dark, amt: 0.6 } } }
}
