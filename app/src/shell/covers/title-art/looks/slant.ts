import { num } from '../numbers.ts'
import { solid } from '../style.ts'
import { type Build, frame, stacks, title, words } from './frame.ts'

/** Heavy capitals on a steep diagonal across the whole cover; only the tagline stays level, at the foot. */
export const slant: Build = input => {
  const { pal, fineAccent, titleFont, authorFont, sized, lines, narrator } = frame(input, 'words')
  const rotate = num(input.k.tilt, -32)
  const accent = { fill: fineAccent(input.k.zone), shadow: 0.9 }
  const light = { fill: solid(pal.light), strokes: [{ color: pal.dark, w: 0.04 }], shadow: 0.9 }
  return {
    groups: stacks(['bottom']),
    items: [
      ...lines.map(({ t, small }, i) => {
        const step = i - (lines.length - 1) / 2
        return title(
          i,
          t,
          {
            font: titleFont,
            weight: 900,
            size: 0.16,
            fitW: small ? 0.3 : sized(0.68, 0.6),
            maxSize: 0.2,
            x: 0.46 + step * 0.05,
            y: sized(0.36, 0.4) + step * sized(0.075, 0.1),
            rotate,
            slope: rotate,
          },
          light,
        )
      }),
      words(
        'series',
        { font: authorFont, weight: 700, size: 0.03, tracking: 0.1, maxW: 0.46, x: 0.24, y: sized(0.15, 0.16), rotate },
        accent,
      ),
      words(
        'author',
        {
          font: authorFont,
          weight: 900,
          size: sized(0.085, 0.08),
          tracking: 0.02,
          // Any longer, and its start runs into the tagline or leaves the cover.
          maxW: sized(0.7, 0.56),
          x: 0.62,
          y: sized(0.78, 0.8),
          rotate,
        },
        light,
      ),
      words(
        'subtitle',
        { font: authorFont, weight: 700, size: 0.03, tracking: 0.12, x: 0.6, y: sized(0.62, 0.64), rotate },
        accent,
      ),
      words(
        'tagline',
        { group: 'bottom', font: authorFont, weight: 500, size: 0.028, upper: false, maxW: 0.8 },
        { fill: solid('#ffffff'), shadow: 0.9 },
      ),
      // Right under the author's name: any lower, and its start leaves the cover.
      ...narrator(
        { font: authorFont, weight: 700, size: 0.026, tracking: 0.14, maxW: 0.36, x: 0.66, y: 0.86, rotate },
        accent,
      ),
    ],
  }
}
