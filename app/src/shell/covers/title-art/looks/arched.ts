/*
 * Builds the composition of a cover with an arched title: the title and subtitle form one stack,
 * and tagline, author, narrator and series form another at the foot. Colours are settled per zone
 * before the items are listed, since the two stacks lie over different parts of the picture. Only
 * the first title line is curved; with three or more lines the later ones also change to the
 * author's typeface.
 */
import { mix, num } from '../numbers.ts'
import type { Zone } from '../record.ts'
import { metalFill, solid } from '../style.ts'
import { type Build, frame, stacks, title, words } from './frame.ts'

/** A bold first line curved into an arch and worn like an old print. The foot always belongs to the author. */
export const arched: Build = input => {
  const { pal, ink, isBright, deepMetal, titleFont, authorFont, sized, lines, narrator } = frame(input, 'balanced')
  const { k } = input
  // A title asked for at the foot moves to the top, or it would share one stack with the author.
  // Everything below has to use this zone and not k.zone, or colours would be picked for a place
  // where the title does not stand.
  const titleZone = k.zone === 'bottom' ? 'top' : k.zone
  const cream = (zone: Zone) => ink(zone, solid(mix('#f4e6c4', pal.light, 0.3)))
  const metal = metalFill(pal.metal)
  // Settled once for all title lines, because edge, shadow and the metal of the later lines must
  // change together.
  const bright = isBright(titleZone)
  // The y is a share of the cover's height: 0.05 puts the top stack's anchor at 80 on a cover 1600
  // high. Parts of one group stand in the order setStacks gets them, so the items are listed from
  // top to foot.
  return {
    groups: stacks(['bottom'], [titleZone, titleZone === 'top' ? { y: 0.05 } : {}]),
    items: [
      ...lines.map(({ t, small }, i) =>
        title(
          i,
          t,
          {
            group: titleZone,
            font: i && lines.length > 2 ? authorFont : titleFont,
            weight: 900,
            size: small ? 0.06 : sized(0.16, 0.14),
            tracking: 0.02,
            gap: i ? 0.006 : 0,
            maxW: 0.9,
            warp: i ? { kind: 'none', amt: 0 } : { kind: 'arc', amt: num(k.warp, 0.5) },
          },
          {
            fill: i ? (bright ? deepMetal(pal.metal) : metal) : cream(titleZone),
            // Dark print on a bright picture needs no edge, and its wear shows the picture, not the edge.
            strokes: bright ? [] : [{ color: pal.dark, w: 0.06 }],
            texture: num(k.texture, 0.35),
            shadow: bright ? 0.32 : 0.8,
          },
        ),
      ),
      words(
        'subtitle',
        { group: titleZone, font: authorFont, weight: 700, size: 0.034, tracking: 0.14, gap: 0.02 },
        { fill: ink(titleZone, metal), shadow: 0.8 },
      ),
      words(
        'tagline',
        { group: 'bottom', font: authorFont, size: 0.03, upper: false, italic: true, maxW: 0.76 },
        { fill: cream('bottom'), shadow: 0.8 },
      ),
      words(
        'author',
        { group: 'bottom', font: authorFont, weight: 700, size: sized(0.056, 0.058), tracking: 0.2, gap: 0.016 },
        { fill: cream('bottom'), texture: 0.2, shadow: 0.85 },
      ),
      ...narrator(
        { group: 'bottom', font: authorFont, weight: 500, size: 0.026, tracking: 0.16, gap: 0.012 },
        { fill: cream('bottom'), shadow: 0.8 },
      ),
      words(
        'series',
        { group: 'bottom', font: authorFont, weight: 500, size: 0.024, tracking: 0.26, gap: 0.012 },
        { fill: ink('bottom', metal), shadow: 0.8 },
      ),
    ],
  }
}
