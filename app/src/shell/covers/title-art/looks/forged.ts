/*
 * Lays out a metal title in which large and small lines are styled by two separate branches. Large
 * lines get a deeper bevel and a glow; small ones are spaced wider and carry a rule ornament. The
 * metal, glow and edge colours are settled once and shared, so the lines look cast from one piece.
 * The author's stack has a diamond between tagline and name, and a narrator on the square cover.
 */
import { num } from '../numbers.ts'
import { metalFill } from '../style.ts'
import { type Build, frame, glowing, ornament, stacks, title, words } from './frame.ts'

/** Heavy capitals in polished metal, little words small between fine rules, the author in spaced capitals. */
export const forged: Build = input => {
  // edge() and cast() follow pal.brightArt. On a bright picture the strokes of 0.035 and 0.04 both
  // become 0.045, and the large lines' shadow drops from 0.85 to 0.34.
  const {
    pal,
    ink,
    shine,
    fineAccent,
    edge,
    cast,
    titleZone,
    authorZone,
    titleFont,
    authorFont,
    sized,
    lines,
    narrator,
  } = frame(input, 'stack')
  // Title lines use this fill directly. The author and the diamond pass it through ink(), which
  // gives pal.dark on a bright place and pal.light when the metal itself is too dark to read.
  const metal = metalFill(pal.metal)
  // A moody palette glows at 0.3 unless the knob says otherwise, other palettes at 0. Only the
  // large lines take this glow.
  const glow = glowing(shine, num(input.k.glow, pal.moody ? 0.3 : 0))
  // The title's entry comes second, so its settings win if the two zones coincide.
  return {
    groups: stacks([authorZone], [titleZone]),
    items: [
      words(
        'series',
        { group: titleZone, font: authorFont, weight: 500, size: 0.026, tracking: 0.32 },
        { fill: fineAccent(titleZone), shadow: 0.7 },
      ),
      ...lines.map(({ t, small }, i) =>
        small
          ? title(
              i,
              t,
              {
                group: titleZone,
                font: titleFont,
                weight: 700,
                size: sized(0.066, 0.058),
                tracking: 0.18,
                gap: 0.012,
                ornament: 'rule',
              },
              { fill: metal, strokes: edge(pal.edge, 0.035), bevel: 0.45, shadow: cast(0.8) },
            )
          : title(
              i,
              t,
              {
                group: titleZone,
                font: titleFont,
                weight: 900,
                size: sized(0.17, 0.15),
                tracking: 0.02,
                gap: i ? 0.008 : 0.02,
                maxW: 0.9,
              },
              { fill: metal, strokes: edge(pal.edge, 0.04), bevel: 0.7, shadow: cast(0.85), glow },
            ),
      ),
      words(
        'subtitle',
        { group: titleZone, font: authorFont, weight: 500, size: 0.032, tracking: 0.2, gap: 0.022 },
        { fill: ink(titleZone), shadow: 0.8 },
      ),
      words(
        'tagline',
        { group: authorZone, font: authorFont, size: 0.03, upper: false, italic: true, maxW: 0.74 },
        { fill: ink(authorZone), shadow: 0.8 },
      ),
      ornament(
        'orn-a',
        { group: authorZone, size: 0.006, gap: 0.016, ornament: 'diamond', maxW: 0.36 },
        { fill: ink(authorZone, metal), shadow: 0.5 },
      ),
      words(
        'author',
        { group: authorZone, font: authorFont, weight: 700, size: sized(0.058, 0.06), tracking: 0.22, gap: 0.014 },
        { fill: ink(authorZone, metal), bevel: 0.3, shadow: 0.9 },
      ),
      ...narrator(
        { group: authorZone, font: authorFont, weight: 500, size: 0.026, tracking: 0.2, gap: 0.012 },
        { fill: ink(authorZone), shadow: 0.8 },
      ),
    ],
  }
}
