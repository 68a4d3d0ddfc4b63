/*
 * Builds the composition of a cover filled with wide, worn capitals. Tagline, title and subtitle
 * share the title's stack, while series and narrator go to the opposite zone. The author joins one
 * or the other, depending on the zone asked for the name. Inks are picked per zone, and one set of
 * wear and shadow serves the title and author alike.
 */
import { isHex, num } from '../numbers.ts'
import type { Zone } from '../record.ts'
import { solid } from '../style.ts'
import { oppositeZone } from '../tables.ts'
import { type Build, frame, stacks, title, words } from './frame.ts'

/** Huge stacked capitals, each line as wide as the cover, flat and worn; a known author as big, above the title. */
export const block: Build = input => {
  const {
    pal,
    ink: inkOn,
    fineAccent,
    titleZone,
    titleFont,
    authorFont,
    sized,
    lines,
    narrator,
  } = frame(input, 'words')
  const { k } = input
  const other = oppositeZone(titleZone)
  // A valid hex colour from the input wins in both zones; anything else falls back to the ink for
  // that zone. The accent is not affected, so the series line and an accented last title line keep
  // theirs.
  const inkAt = (zone: Zone) => (isHex(k.color) ? solid(k.color) : inkOn(zone))
  const ink = inkAt(titleZone)
  const otherInk = inkAt(other)
  const accent = solid(pal.accent)
  const worn = { texture: num(k.texture, 0.18), shadow: 0.35 }
  // Decides between two author parts, and both spreads below test it so that exactly one is
  // listed. In the title's stack the name is marked big, which frees it from the cap of 0.72 of
  // the title's height and from the least readable size: it shrinks along with the title. In the
  // other zone both limits hold.
  const known = k.authorZone === titleZone
  // Both zones must be listed, since setStacks walks these groups only: a part whose group is
  // missing here would get no height on the cover.
  return {
    groups: stacks([titleZone], [other]),
    items: [
      words(
        'tagline',
        { group: titleZone, font: authorFont, weight: 700, size: 0.032, upper: false, maxW: 0.86 },
        { fill: ink, shadow: 0.6 },
      ),
      ...(known
        ? [
            words(
              'author',
              {
                group: titleZone,
                font: titleFont,
                weight: 900,
                size: 0.12,
                fitW: sized(0.84, 0.7),
                tracking: 0.02,
                gap: 0.02,
                big: true,
              },
              { fill: ink, ...worn },
            ),
          ]
        : []),
      ...lines.map(({ t, small }, i) =>
        title(
          i,
          t,
          {
            group: titleZone,
            font: titleFont,
            weight: 900,
            size: 0.2,
            fitW: small ? sized(0.5, 0.4) : sized(0.86, 0.74),
            maxSize: sized(0.26, 0.2),
            tracking: 0.01,
            gap: 0.014,
          },
          { fill: k.accentLast && i === lines.length - 1 ? accent : ink, ...worn },
        ),
      ),
      ...(known
        ? []
        : [
            words(
              'author',
              {
                group: other,
                font: titleFont,
                weight: 900,
                size: 0.07,
                fitW: sized(0.5, 0.42),
                maxSize: 0.075,
                tracking: 0.06,
              },
              { fill: otherInk, ...worn },
            ),
          ]),
      words(
        'series',
        { group: other, font: titleFont, weight: 900, size: 0.04, tracking: 0.06, gap: 0.016 },
        { fill: fineAccent(other), shadow: 0.3 },
      ),
      ...narrator(
        { group: other, font: authorFont, weight: 700, size: 0.03, tracking: 0.12, gap: 0.012 },
        { fill: otherInk, shadow: 0.4 },
      ),
      words(
        'subtitle',
        { group: titleZone, font: authorFont, weight: 700, size: 0.034, tracking: 0.1, gap: 0.016 },
        { fill: ink, shadow: 0.4 },
      ),
    ],
  }
}
