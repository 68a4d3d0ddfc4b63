import { isHex, num } from '../numbers.ts'
import type { Zone } from '../record.ts'
import { solid } from '../style.ts'
import { oppositeZone } from '../tables.ts'
import { type Build, frame, stacks, title, words } from './frame.ts'

/** Huge stacked capitals, each line as wide as the cover, flat and worn; a known author as big, above the title. */
export const block: Build = input => {
  const { pal, ink: inkOn, fineAccent, z, T, A, sq, lines, narrator } = frame(input, 'words')
  const { k } = input
  const other = oppositeZone(z)
  const inkAt = (zone: Zone) => (isHex(k.color) ? solid(k.color) : inkOn(zone))
  const ink = inkAt(z)
  const otherInk = inkAt(other)
  const accent = solid(pal.accent)
  const worn = { texture: num(k.texture, 0.18), shadow: 0.35 }
  const known = k.authorZone === z
  return {
    groups: stacks([z], [other]),
    items: [
      words(
        'tagline',
        { group: z, font: A, weight: 700, size: 0.032, upper: false, maxW: 0.86 },
        { fill: ink, shadow: 0.6 },
      ),
      ...(known
        ? [
            words(
              'author',
              { group: z, font: T, weight: 900, size: 0.12, fitW: sq(0.84, 0.7), tracking: 0.02, gap: 0.02, big: true },
              { fill: ink, ...worn },
            ),
          ]
        : []),
      ...lines.map(({ t, small }, i) =>
        title(
          i,
          t,
          {
            group: z,
            font: T,
            weight: 900,
            size: 0.2,
            fitW: small ? sq(0.5, 0.4) : sq(0.86, 0.74),
            maxSize: sq(0.26, 0.2),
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
                font: T,
                weight: 900,
                size: 0.07,
                fitW: sq(0.5, 0.42),
                maxSize: 0.075,
                tracking: 0.06,
              },
              { fill: otherInk, ...worn },
            ),
          ]),
      words(
        'series',
        { group: other, font: T, weight: 900, size: 0.04, tracking: 0.06, gap: 0.016 },
        { fill: fineAccent(other), shadow: 0.3 },
      ),
      ...narrator(
        { group: other, font: A, weight: 700, size: 0.03, tracking: 0.12, gap: 0.012 },
        { fill: otherInk, shadow: 0.4 },
      ),
      words(
        'subtitle',
        { group: z, font: A, weight: 700, size: 0.034, tracking: 0.1, gap: 0.016 },
        { fill: ink, shadow: 0.4 },
      ),
    ],
  }
}
