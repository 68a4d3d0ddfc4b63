/*
 * Lays a cover's words out as two stacks: the title lines and subtitle at one end, the series,
 * author, tagline and any narrator at the other. frame() supplies colours, zones, fonts and the
 * broken title lines, which become parts here; no letters are shaped. The order of the items
 * matters twice, as the place in a stack and as the drawing order, so a title line lies over the
 * one before it where the negative gap makes them overlap.
 */
import type { Zone } from '../record.ts'
import { solid } from '../style.ts'
import { type Build, frame, stacks, title, words } from './frame.ts'

/** Brush lettering in two colours, tilted and overlapping. */
export const brush: Build = input => {
  // Lines marked small get 0.07 instead of 0.17 (0.15 on the square cover), a weaker overlap and a
  // shift to x 0.42.
  const { pal, ink, fineAccent, cast, titleZone, authorZone, titleFont, authorFont, sized, lines, narrator } = frame(
    input,
    'stack',
  )
  // White is only a wish: where the zone's picture is bright, ink() answers with pal.dark instead.
  const plain = (zone: Zone) => ({ fill: ink(zone, solid('#ffffff')), shadow: 0.9 })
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
            size: small ? 0.07 : sized(0.17, 0.15),
            gap: small ? -0.01 : -0.025,
            upper: false,
            maxW: 0.9,
            rotate: -5,
            x: small ? 0.42 : 0.5,
          },
          {
            fill: solid(i % 2 ? pal.glow : pal.light),
            strokes: [{ color: pal.dark, w: 0.06 }],
            shadow: cast(0.9),
            extrude: { color: pal.dark, depth: 0.035 },
          },
        ),
      ),
      words(
        'subtitle',
        { group: titleZone, font: authorFont, weight: 700, size: 0.03, tracking: 0.14, gap: 0.03 },
        plain(titleZone),
      ),
      words(
        'series',
        { group: authorZone, font: authorFont, weight: 700, size: 0.026, tracking: 0.2 },
        { fill: fineAccent(authorZone), shadow: 0.9 },
      ),
      words(
        'author',
        { group: authorZone, font: authorFont, weight: 900, size: 0.062, tracking: 0.04, gap: 0.012 },
        plain(authorZone),
      ),
      words(
        'tagline',
        { group: authorZone, font: authorFont, weight: 500, size: 0.03, gap: 0.014, upper: false, maxW: 0.8 },
        plain(authorZone),
      ),
      ...narrator(
        { group: authorZone, font: authorFont, weight: 700, size: 0.026, tracking: 0.14, gap: 0.012 },
        plain(authorZone),
      ),
    ],
  }
}
