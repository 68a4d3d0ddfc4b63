/*
 * Sets a formal title between a rule and a diamond ornament, with the series above and an italic
 * subtitle below. The title's length picks how frame() breaks it, and the two ends of the cover
 * get separate inks. Title lines carry the same 'title' mark and, unlike in looks with small
 * words, one common size.
 */
import { wordsOf } from '../layout/title-words.ts'
import { metalFill } from '../style.ts'
import { type Build, frame, ornament, stacks, title, words } from './frame.ts'

/** Serif capitals between a fine rule and a small ornament, in ivory, or gilt when a metal was chosen. */
export const classic: Build = input => {
  // A title of four words or more asks for 'words', a shorter one for 'balanced'. The mode has no
  // effect when k.lines already holds lines, since frame() then uses those.
  const mode = wordsOf(input.doc.title).length > 3 ? 'words' : 'balanced'
  const { ink: inkOn, titleZone, authorZone, titleFont, authorFont, sized, lines, narrator } = frame(input, mode)
  // The ink is worked out per zone because one end may lie on a bright part of the picture and the
  // other on a dark one; sharing a single fill could leave one end unreadable.
  const ink = inkOn(titleZone)
  const plain = { fill: ink, shadow: 0.5 }
  const other = { fill: inkOn(authorZone), shadow: 0.5 }
  // Taken from the knobs, not from pal.metal, so that an empty choice can be told apart: the title
  // then falls back to the plain ink.
  const { metal } = input.k
  // A title at the top gets y 0.08 in place of the anchor's own value. The title's entry must stay
  // last, so that this y also holds when the author shares the zone.
  return {
    groups: stacks([authorZone], [titleZone, titleZone === 'top' ? { y: 0.08 } : {}]),
    items: [
      words('series', { group: titleZone, font: authorFont, weight: 500, size: 0.024, tracking: 0.32 }, plain),
      ornament(
        'orn-1',
        { group: titleZone, size: 0.003, gap: 0.018, ornament: 'rule', maxW: 0.3 },
        { fill: ink, shadow: 0.3 },
      ),
      ...lines.map(({ t }, i) =>
        title(
          i,
          t,
          {
            group: titleZone,
            font: titleFont,
            weight: 700,
            size: sized(0.115, 0.1),
            tracking: 0.06,
            gap: i ? 0.008 : 0.03,
            maxW: 0.84,
            same: 'title',
          },
          { fill: metal ? metalFill(metal) : ink, shadow: 0.5 },
        ),
      ),
      ornament(
        'orn-2',
        { group: titleZone, size: 0.004, gap: 0.03, ornament: 'diamond', maxW: 0.34 },
        { fill: ink, shadow: 0.3 },
      ),
      words(
        'subtitle',
        { group: titleZone, font: titleFont, size: 0.038, gap: 0.024, upper: false, italic: true, maxW: 0.8 },
        plain,
      ),
      words(
        'tagline',
        { group: authorZone, font: titleFont, size: 0.032, upper: false, italic: true, maxW: 0.74 },
        other,
      ),
      words(
        'author',
        { group: authorZone, font: authorFont, weight: 500, size: 0.05, tracking: 0.26, gap: 0.02 },
        other,
      ),
      ...narrator({ group: authorZone, font: authorFont, size: 0.024, tracking: 0.22, gap: 0.012 }, other),
    ],
  }
}
