/*
 * Composes a game-style logo: metal title lines bent into an arch on a plate, with the subtitle
 * and a numbered badge in the same stack. The plate belongs to the title's group, not to a single
 * part, so it is passed to stacks() and not to title(). One metal fill serves author, title and
 * badge, while the darker and lighter trims are mixed from the palette. Author, series, tagline
 * and any narrator form the other stack.
 */
import { seenColour } from '../drawing/paint.ts'
import { lumOf, mix } from '../numbers.ts'
import type { Plate, Zone } from '../record.ts'
import { metalFill, solid } from '../style.ts'
import { isPlate } from '../tables.ts'
import { type Build, frame, stacks, title, words } from './frame.ts'

const BLACK = '#000000'

/** A game's logo: arched metal letters with a thick dark outline on a plaque, the book's number in a badge. */
export const emblem: Build = input => {
  // number() yields a part only when a number is found in the series text, and narrator() only on
  // the square cover. Both return arrays, which is why they are spread into the items.
  const { pal, ink, titleZone, authorZone, titleFont, authorFont, sized, lines, narrator, number } = frame(
    input,
    'balanced',
  )
  const { plate: shape } = input.k
  // The title keeps this fill even when it is dark, as a light outer stroke sets it off. The
  // author has only a black stroke, so a metal whose seen colour is below 0.3 in luminance is
  // swapped there for pal.light.
  const metal = metalFill(pal.metal)
  const plain = (zone: Zone) => ({ fill: ink(zone), shadow: 0.9 })
  // No chosen shape gives a plaque, a name that isPlate() accepts is kept, and any other value
  // becomes a bar.
  const plate: Plate = {
    shape: shape ? (isPlate(shape) ? shape : 'bar') : 'plaque',
    fill: {
      kind: 'gradient',
      stops: [
        [0, mix(pal.dark, BLACK, 0.2)],
        [1, mix(pal.dark, pal.accent, 0.25)],
      ],
    },
    strokes: [
      { color: mix(pal.glow, '#ffffff', 0.2), w: 0.006 },
      { color: BLACK, w: 0.012 },
    ],
    pad: 0.035,
    opacity: 0.92,
  }
  // For 'none' the plate is built but not attached, and the title may then spread to 0.86 of the
  // width instead of 0.74. The first of several lines is arched by 0.35; later lines, or a title
  // of one line, by 0.12.
  return {
    groups: stacks([authorZone], [titleZone, shape === 'none' ? {} : { plate }]),
    items: [
      words(
        'author',
        { group: authorZone, font: authorFont, weight: 700, size: sized(0.054, 0.056), tracking: 0.3 },
        {
          fill: lumOf(seenColour(metal)) < 0.3 ? solid(pal.light) : metal,
          strokes: [{ color: BLACK, w: 0.05 }],
          bevel: 0.3,
          shadow: 0.9,
        },
      ),
      ...lines.map(({ t, small }, i) =>
        title(
          i,
          t,
          {
            group: titleZone,
            font: titleFont,
            weight: 900,
            size: small ? 0.05 : sized(0.135, 0.12),
            tracking: 0.01,
            gap: i ? 0.002 : 0,
            // Room for the plate's own ends inside the cover.
            maxW: shape === 'none' ? 0.86 : 0.74,
            warp: { kind: 'arch', amt: i === 0 && lines.length > 1 ? 0.35 : 0.12 },
          },
          {
            fill: metal,
            strokes: [
              { color: BLACK, w: 0.09 },
              { color: mix(pal.glow, '#ffffff', 0.35), w: 0.022 },
            ],
            bevel: 0.75,
            shadow: 0.9,
            extrude: { color: mix(pal.dark, BLACK, 0.5), depth: 0.035 },
          },
        ),
      ),
      words(
        'subtitle',
        { group: titleZone, font: authorFont, weight: 700, size: 0.03, tracking: 0.28, gap: 0.03 },
        plain(titleZone),
      ),
      ...number(
        { group: titleZone, font: titleFont, weight: 900, size: 0.07, gap: 0.02, badge: 'hex' },
        { fill: metal, strokes: [{ color: BLACK, w: 0.12 }], bevel: 0.8, shadow: 0.8 },
      ),
      words(
        'series',
        { group: authorZone, font: authorFont, weight: 700, size: 0.026, tracking: 0.3, gap: 0.014 },
        plain(authorZone),
      ),
      words(
        'tagline',
        { group: authorZone, font: authorFont, weight: 500, size: 0.026, tracking: 0.2, gap: 0.014, maxW: 0.86 },
        plain(authorZone),
      ),
      ...narrator(
        { group: authorZone, font: authorFont, weight: 500, size: 0.024, tracking: 0.2, gap: 0.012 },
        plain(authorZone),
      ),
    ],
  }
}
