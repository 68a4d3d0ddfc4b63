/*
 * Gives the title lines different roles by position: one key line in the accent colour, at times a
 * last line on a ribbon, and the rest in plain ink. The roles are worked out first as line
 * indexes, and the mapping over the lines then compares each index with them for size, width,
 * plate, fill and strokes. The remaining words take a fill and a contrasting outline by the
 * brightness of their zone, and a number from the series may stand in a badge.
 */
import { mix } from '../numbers.ts'
import type { Plate, Zone } from '../record.ts'
import { solid } from '../style.ts'
import { type Build, frame, stacks, title, words } from './frame.ts'

const WHITE = '#ffffff'

/** Light-novel lettering: little words small, one key word huge in the accent colour, the last word on a ribbon. */
export const mixed: Build = input => {
  const { pal, isBright, fineAccent, titleZone, authorZone, titleFont, authorFont, sized, lines, narrator, number } =
    frame(input, 'stack')
  // Indexes of the lines not marked small, in reading order.
  const big = lines.flatMap((line, i) => (line.small ? [] : [i]))
  // The last large line but one is the key, so that the final one is free for the ribbon. Three
  // large lines give big = [0, 1, 2] and key 1; a single large line is itself the key; with no
  // large line the key is undefined and no line takes the accent.
  const key = big.at(-2) ?? big[0]
  // The ribbon needs a second large line that also ends the title. Large, small, large gives key 0
  // and last 2; large, large, small gives key 0 and no ribbon. Without the length check a lone
  // large line would be both key and ribbon.
  const last = big.length > 1 && big.at(-1) === lines.length - 1 ? lines.length - 1 : undefined
  const inkAt = (zone: Zone) => (isBright(zone) ? '#16131c' : WHITE)
  const ribbon: Plate = {
    shape: 'banner',
    fill: solid(mix(pal.accent, '#2a1a4a', 0.55)),
    strokes: [{ color: WHITE, w: 0.008 }],
    pad: 0.02,
  }
  // Letters and outline always oppose each other: dark on white over a bright place, white on
  // pal.dark elsewhere. The series line overrides the fill after spreading this, keeping the
  // outline.
  const plain = (zone: Zone, w: number, shadow: number) => ({
    fill: solid(inkAt(zone)),
    strokes: [{ color: isBright(zone) ? WHITE : pal.dark, w }],
    shadow,
  })
  // A title at the top is set at y 0.04 instead of the anchor's value; other zones keep theirs.
  return {
    groups: stacks([authorZone], [titleZone, titleZone === 'top' ? { y: 0.04 } : {}]),
    items: [
      ...lines.map(({ t, small }, i) =>
        title(
          i,
          t,
          {
            group: titleZone,
            font: titleFont,
            weight: 900,
            size: small ? 0.055 : i === key ? sized(0.16, 0.14) : sized(0.125, 0.11),
            gap: small ? 0.004 : 0.006,
            // Room for the ribbon's ends inside the cover.
            maxW: i === last ? 0.7 : 0.86,
            plate: i === last ? ribbon : null,
          },
          {
            fill: solid(i === key ? pal.accent : i === last ? WHITE : inkAt(titleZone)),
            strokes:
              i === key
                ? [
                    { color: WHITE, w: 0.12 },
                    { color: pal.dark, w: 0.16 },
                  ]
                : [{ color: i === last || !pal.brightArt ? pal.dark : pal.light, w: 0.06 }],
            shadow: 0.5,
          },
        ),
      ),
      ...number(
        { group: authorZone, font: 'Playfair Display', weight: 900, size: 0.08, badge: 'diamond', x: 0.86 },
        { fill: solid(pal.accent), strokes: [{ color: WHITE, w: 0.08 }], shadow: 0.4 },
      ),
      words(
        'subtitle',
        { group: titleZone, font: authorFont, weight: 700, size: 0.03, tracking: 0.14, gap: 0.016 },
        plain(titleZone, 0.1, 0.2),
      ),
      words(
        'author',
        { group: authorZone, font: authorFont, weight: 700, size: 0.05, tracking: 0.26, gap: 0.012 },
        plain(authorZone, 0.1, 0.3),
      ),
      words(
        'series',
        { group: authorZone, font: authorFont, weight: 700, size: 0.024, tracking: 0.26, gap: 0.01 },
        { ...plain(authorZone, 0.12, 0.2), fill: fineAccent(authorZone) },
      ),
      ...narrator(
        { group: authorZone, font: authorFont, weight: 700, size: 0.024, tracking: 0.16, gap: 0.01 },
        plain(authorZone, 0.12, 0.2),
      ),
    ],
  }
}
