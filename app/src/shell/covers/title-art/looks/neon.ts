/*
 * Draws the title as glowing tubes: a nearly white fill, a coloured stroke and a glow of the same
 * colour. Subtitle and author repeat this in a second, cooler colour but without the stroke, and
 * the smaller words are plain white. Fills are set directly and not through frame()'s ink(), so
 * they don't change with the picture; the scrim returned with the groups darkens it instead.
 */
import { titleLines } from '../layout/title-words.ts'
import { isHex, mix, num } from '../numbers.ts'
import { solid } from '../style.ts'
import { type Build, frame, glowing, stacks, title, words } from './frame.ts'

const WHITE = '#ffffff'

/** Bright tubes that glow in the dark, the author in a cool second colour. The picture is darkened as a whole. */
export const neon: Build = input => {
  // Its typefaces run wide: a long line would come out too small to read.
  const long = titleLines(input.doc.title, 'balanced', input.lang).some(line => line.t.length > 11)
  // One balanced line of 12 characters or more is enough to ask for 'words'; 11 still counts as
  // short. Lines given in k.lines are used as they are, whichever mode is passed.
  const { pal, titleZone, authorZone, titleFont, authorFont, sized, lines, narrator } = frame(
    input,
    long ? 'words' : 'balanced',
  )
  const { k } = input
  // A colour that isn't a valid hex value falls back to the picture's glow. The fill is mixed
  // three quarters towards white, so the hue shows mainly in the stroke and the glow.
  const tube = isHex(k.color) ? k.color : pal.glow
  // Mixed from pal.glow and not from tube, so choosing k.color recolours the title alone.
  const second = mix(pal.glow, '#55e6ff', 0.6)
  // These words have no glow to lift them off the picture, so they take a shadow, while the
  // glowing parts set theirs to 0.
  const white = (shadow: number) => ({ fill: solid(WHITE), shadow })
  return {
    groups: stacks([authorZone], [titleZone]),
    items: [
      ...lines.map(({ t }, i) =>
        title(
          i,
          t,
          {
            group: titleZone,
            font: titleFont,
            size: sized(0.125, 0.11),
            tracking: 0.06,
            gap: i ? 0.014 : 0,
            maxW: 0.88,
            same: 'title',
          },
          {
            fill: solid(mix(tube, WHITE, 0.75)),
            strokes: [{ color: tube, w: 0.05 }],
            shadow: 0,
            glow: glowing(tube, num(k.glow, 0.9)),
          },
        ),
      ),
      words(
        'subtitle',
        { group: titleZone, font: authorFont, weight: 300, size: 0.03, tracking: 0.3, gap: 0.026 },
        { fill: solid(mix(second, WHITE, 0.7)), shadow: 0, glow: glowing(second, 0.5) },
      ),
      words(
        'tagline',
        { group: authorZone, font: authorFont, weight: 300, size: 0.028, upper: false, maxW: 0.8 },
        white(0.8),
      ),
      words(
        'author',
        { group: authorZone, font: authorFont, weight: 500, size: 0.05, tracking: 0.4, gap: 0.016 },
        { fill: solid(mix(second, WHITE, 0.75)), shadow: 0, glow: glowing(second, 0.6) },
      ),
      words(
        'series',
        { group: authorZone, font: authorFont, weight: 300, size: 0.024, tracking: 0.36, gap: 0.012 },
        white(0.6),
      ),
      ...narrator(
        { group: authorZone, font: authorFont, weight: 300, size: 0.024, tracking: 0.3, gap: 0.012 },
        white(0.6),
      ),
    ],
    scrim: { all: 0.18 },
  }
}
