/*
 * Makes a cheerful title in which lines differ in colour and tilt, each bent into a wave and
 * wrapped in a dark and a white outline. The colours are derived from the palette's accent and
 * then brightened, so they suit the picture without turning dull. The other words are white with a
 * dark outline, except the author, whose dark letters stand on a white plate.
 */
import { clamp } from '../../../../common/values.ts'
import { hsl, hueOf, mix } from '../numbers.ts'
import type { Plate } from '../record.ts'
import { solid } from '../style.ts'
import { type Build, frame, stacks, title, words } from './frame.ts'

const DARK = '#2b1d3a'
const WHITE = '#ffffff'

/** Two bright colours mix to a dull one. */
function vivid(colour: string) {
  const { h, s, l } = hueOf(colour)
  // The hue stays; saturation is raised to at least 0.8 and lightness held between 0.45 and 0.6. A
  // mix with s 0.5 and l 0.7 comes out at 0.8 and 0.6.
  return hsl(h, Math.max(0.8, s), clamp(l, 0.45, 0.6))
}

/** Fat round letters bouncing on a wave, each line its own bright colour; the author on a white plaque. */
export const playful: Build = input => {
  const { pal, titleZone, authorZone, titleFont, authorFont, sized, lines, narrator } = frame(input, 'balanced')
  // The accent comes first and unchanged; the other three lie four fifths of the way from it to a
  // fixed hue. Lines take them in turn by i % 4, so a fifth line has the accent again, and the
  // index can't leave the array.
  const hues = [pal.accent, ...['#ffd23f', '#3fd0ff', '#ff6fae'].map(hue => vivid(mix(pal.accent, hue, 0.8)))]
  // The caller picks the outline: 0.16 for subtitle and series, 0.14 for tagline and narrator.
  const outlined = (w: number) => ({ fill: solid(WHITE), strokes: [{ color: DARK, w }], shadow: 0.3 })
  // Attached to the author part and not to the group, so series and tagline in the same stack stay
  // off it. It gives the dark letters their contrast, which is why they need no shadow.
  const plaque: Plate = {
    shape: 'plaque',
    fill: solid(WHITE),
    strokes: [{ color: DARK, w: 0.006 }],
    pad: 0.02,
    opacity: 0.95,
  }
  // Lines with an even index lean by -3 and odd ones by 2, which makes neighbours tilt in opposite
  // directions.
  return {
    groups: stacks([authorZone], [titleZone]),
    items: [
      ...lines.map(({ t, small }, i) =>
        title(
          i,
          t,
          {
            group: titleZone,
            font: titleFont,
            size: small ? 0.07 : sized(0.15, 0.13),
            gap: i ? 0.004 : 0,
            upper: false,
            maxW: 0.88,
            rotate: i % 2 ? 2 : -3,
            warp: { kind: 'wave', amt: 0.22 },
          },
          {
            fill: solid(hues[i % hues.length]!),
            strokes: [
              { color: DARK, w: 0.06 },
              { color: WHITE, w: 0.1 },
            ],
            shadow: 0.5,
            extrude: { color: DARK, depth: 0.04 },
          },
        ),
      ),
      words(
        'subtitle',
        { group: titleZone, font: authorFont, weight: 600, size: 0.036, gap: 0.02, upper: false },
        outlined(0.16),
      ),
      words('series', { group: authorZone, font: authorFont, weight: 600, size: 0.03, upper: false }, outlined(0.16)),
      words(
        'author',
        { group: authorZone, font: authorFont, weight: 600, size: 0.056, gap: 0.012, upper: false, plate: plaque },
        { fill: solid(DARK), shadow: 0 },
      ),
      words(
        'tagline',
        { group: authorZone, font: authorFont, weight: 600, size: 0.03, gap: 0.014, upper: false, maxW: 0.8 },
        outlined(0.14),
      ),
      ...narrator(
        { group: authorZone, font: authorFont, weight: 600, size: 0.028, gap: 0.012, upper: false },
        outlined(0.14),
      ),
    ],
  }
}
