/*
 * Builds one look: frame turns the input into palette, zones, fonts and title lines, and this code
 * sets them out as two stacks. Series, title lines, flourish and subtitle share the title's zone;
 * tagline, author and narrator share the author's. The order of the items matters, since the
 * record has later parts drawn over earlier ones. A bright picture under the title swaps the
 * glowing, edged metal for a deep metal with a faint shadow.
 */
import { inSmallLetters } from '../layout/title-words.ts'
import { num } from '../numbers.ts'
import type { Zone } from '../record.ts'
import { metalFill } from '../style.ts'
import { type Build, frame, glowing, ornament, stacks, title, words } from './frame.ts'

/** A flowing title in gold with a soft glow, stepping left and right, a flourish beneath it. */
export const script: Build = input => {
  // The number of lines steers the title's x: a single line is centred at 0.5, while three lines
  // stand at 0.44, 0.56 and 0.44. Lines after the first have a gap of -0.03, so they overlap the
  // one above.
  const { pal, ink, shine, deepMetal, titleZone, authorZone, titleFont, authorFont, sized, lines, narrator } = frame(
    input,
    'balanced',
  )
  // Shared by the title over darker art, the flourish and the author's name, so that all three
  // match.
  const metal = metalFill(pal.metal)
  // Takes the zone because the ink is asked for by zone: words in the title's stack and in the
  // author's may need different colours.
  const plain = (zone: Zone) => ({ fill: ink(zone), shadow: 0.8 })
  return {
    groups: stacks([authorZone], [titleZone]),
    items: [
      words(
        'series',
        { group: titleZone, font: authorFont, weight: 500, size: 0.026, tracking: 0.3 },
        plain(titleZone),
      ),
      ...inSmallLetters(lines, input.lang).map(({ t }, i) =>
        title(
          i,
          t,
          {
            group: titleZone,
            font: titleFont,
            size: sized(0.19, 0.17),
            gap: i ? -0.03 : 0.012,
            upper: false,
            maxW: 0.9,
            x: lines.length === 1 ? 0.5 : i % 2 ? 0.56 : 0.44,
          },
          pal.brightArt
            ? { fill: deepMetal(pal.metal), shadow: 0.2 }
            : {
                fill: metal,
                strokes: [{ color: pal.edge, w: 0.03 }],
                bevel: 0.45,
                shadow: 0.8,
                glow: glowing(shine, num(input.k.glow, 0.4)),
              },
        ),
      ),
      ornament(
        'orn',
        { group: titleZone, size: 0.006, gap: 0.012, ornament: 'flourish', maxW: 0.5 },
        { fill: ink(titleZone, metal), shadow: 0.6 },
      ),
      words(
        'subtitle',
        { group: titleZone, font: authorFont, weight: 500, size: 0.03, tracking: 0.28, gap: 0.02 },
        plain(titleZone),
      ),
      words(
        'tagline',
        { group: authorZone, font: authorFont, size: 0.03, tracking: 0.02, upper: false, maxW: 0.76 },
        plain(authorZone),
      ),
      words(
        'author',
        { group: authorZone, font: authorFont, weight: 700, size: sized(0.05, 0.054), tracking: 0.3, gap: 0.018 },
        { fill: ink(authorZone, metal), shadow: 0.85 },
      ),
      ...narrator(
        { group: authorZone, font: authorFont, weight: 500, size: 0.024, tracking: 0.24, gap: 0.012 },
        plain(authorZone),
      ),
    ],
  }
}
