import { seenColour } from '../drawing/paint.ts'
import { lumOf } from '../numbers.ts'
import { under } from '../reading.ts'
import type { Palette, Part, Reading, Zone } from '../record.ts'
import { solid } from '../style.ts'

const SMALL_WORDS = ['author', 'subtitle', 'series', 'tagline', 'narrator']

/** About where small words stand: beside the title in its own stack, else at the very end of the cover. */
const strip = (zone: Zone, besideTitle: boolean) =>
  ({ top: [0.03, besideTitle ? 0.45 : 0.2], middle: [0.3, 0.7], bottom: [besideTitle ? 0.55 : 0.82, 0.97] })[zone]

/** Around light words that lie over light and dark at once: a haze alone leaves some of their letters pale. */
const EDGE = 0.05

const zoneAt = (y: number): Zone => (y < 0.35 ? 'top' : y < 0.65 ? 'middle' : 'bottom')

/**
 * Small words over a picture that is neither dark nor bright get strong strokes, and a haze of their own where a part of
 * it would swallow them. Without it the whole end of the picture would have to be darkened for them.
 */
export function carry(part: Part, an: Reading | null, { dark, light }: Palette, titleZone: Zone): Part {
  const { style, group, plate } = part
  if (!an || plate || style.strokes.length || !SMALL_WORDS.includes(part.role)) return part
  const [from, to] = strip(group || zoneAt(part.y), group === titleZone)
  const { lum, hi, lo } = under(an, 0.12, from!, 0.88, to!)
  const strong = { ...part, weight: Math.max(part.weight, 600) }
  const hazed = (color: string, fill = style.fill, strokes = style.strokes) => ({
    ...strong,
    style: { ...style, fill, strokes, glow: { color, amt: 0.7 } },
  })
  if (lumOf(seenColour(style.fill)) <= 0.3) return lum + lo > 1.2 ? part : lo < 0.5 ? hazed(light) : strong
  if (lum + hi < 0.8) return part
  // An accent colour is too faint for a place that is nearly as light.
  const faint = hi > 0.6 && lumOf(seenColour(style.fill)) < 0.75
  const edged = hi > 0.6 && lo < 0.5
  return hazed(dark, faint ? solid(light) : style.fill, edged ? [{ color: dark, w: EDGE }] : [])
}
