/*
 * Builds a cover whose title lines share one reflecting metal fill, with a thin glowing rule
 * between them and the subtitle. The series line opens the title's stack, while tagline, author
 * and any narrator fill the author's. frame() decides how fills, outlines and shadows give way on
 * a bright picture, and this look passes its wishes through those helpers. The list order is the
 * order down each stack.
 */
import { num } from '../numbers.ts'
import { metalFill, solid } from '../style.ts'
import { type Build, frame, glowing, ornament, stacks, title, words } from './frame.ts'

/** Wide capitals with a sharp horizon reflection and a cool glow, the author thin and far spaced. */
export const chrome: Build = input => {
  // The title glows in shine, which may fall back to the metal's own glow when the picture's light
  // clashes with it; the rule and the author keep pal.glow. When pal.brightArt is set, cast(0.6)
  // leaves 0.24 of the shadow and edge() widens 0.03 to 0.045.
  const { pal, ink, shine, edge, cast, titleZone, authorZone, titleFont, authorFont, sized, lines, narrator } = frame(
    input,
    'words',
  )
  // If both zones are the same, the two entries merge into one group and the items simply run on
  // in list order, the tagline following the subtitle.
  return {
    groups: stacks([authorZone], [titleZone]),
    items: [
      words(
        'series',
        { group: titleZone, font: authorFont, weight: 500, size: 0.024, tracking: 0.5 },
        { fill: ink(titleZone, solid(pal.glow)), shadow: 0.6 },
      ),
      ...lines.map(({ t, small }, i) =>
        title(
          i,
          t,
          {
            group: titleZone,
            font: titleFont,
            weight: 800,
            size: small ? 0.05 : sized(0.17, 0.14),
            tracking: small ? 0.4 : 0.06,
            gap: i ? 0.01 : 0.02,
            maxW: 0.9,
          },
          {
            fill: metalFill(pal.metal),
            strokes: edge(pal.edge, 0.03),
            bevel: 0.4,
            shadow: cast(0.6),
            glow: glowing(shine, num(input.k.glow, 0.3)),
          },
        ),
      ),
      ornament(
        'orn-t',
        { group: titleZone, size: 0.0025, gap: 0.02, ornament: 'rule', maxW: 0.5 },
        { fill: ink(titleZone, solid(pal.glow)), shadow: 0, glow: glowing(pal.glow, 0.6) },
      ),
      words(
        'subtitle',
        { group: titleZone, font: authorFont, weight: 300, size: 0.03, tracking: 0.3, gap: 0.02 },
        { fill: ink(titleZone), shadow: 0.7 },
      ),
      words(
        'tagline',
        { group: authorZone, font: authorFont, weight: 300, size: 0.03, tracking: 0.04, upper: false, maxW: 0.78 },
        { fill: ink(authorZone), shadow: 0.8 },
      ),
      words(
        'author',
        { group: authorZone, font: authorFont, weight: 500, size: sized(0.05, 0.052), tracking: 0.5, gap: 0.02 },
        { fill: ink(authorZone), shadow: 0.8, glow: glowing(pal.glow, 0.2) },
      ),
      ...narrator(
        { group: authorZone, font: authorFont, weight: 300, size: 0.024, tracking: 0.3, gap: 0.012 },
        { fill: ink(authorZone), shadow: 0.8 },
      ),
    ],
  }
}
