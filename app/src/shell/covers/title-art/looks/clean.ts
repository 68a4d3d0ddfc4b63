/*
 * Spreads the words over up to three stacks: the tagline fixed at the top, series, author and any
 * narrator fixed at the foot, and the title with its subtitle in the zone chosen for it. Fills
 * come from frame()'s ink and accent helpers, asked separately for each place.
 */
import { type Build, frame, stacks, title, words } from './frame.ts'

/** Large thin lettering with plenty of room; the tagline at the top, the author in bold condensed capitals at the foot. */
export const clean: Build = input => {
  // The authorZone that frame() offers is left out on purpose of the layout: a chosen k.authorZone
  // changes nothing in this look.
  const { ink, fineAccent, titleZone, titleFont, authorFont, sized, lines, narrator } = frame(input, 'balanced')
  // A title zone of 'top' or 'bottom' joins the stack already there. At the top the tagline then
  // stands above the title; at the foot the title and subtitle come before the series and author,
  // as the list has them.
  return {
    groups: stacks(['top'], ['bottom'], [titleZone]),
    items: [
      words(
        'tagline',
        { group: 'top', font: 'Cormorant SC', size: 0.03, tracking: 0.04, upper: false, maxW: 0.8 },
        { fill: ink('top'), shadow: 0.5 },
      ),
      ...lines.map(({ t }, i) =>
        title(
          i,
          t,
          {
            group: titleZone,
            font: titleFont,
            // Any thinner, and a shop's search page loses it.
            weight: 300,
            size: sized(0.15, 0.13),
            tracking: 0.04,
            gap: i ? 0.012 : 0.03,
            maxW: 0.88,
            same: 'title',
          },
          { fill: ink(titleZone), shadow: 0.35 },
        ),
      ),
      words(
        'subtitle',
        { group: titleZone, font: titleFont, weight: 300, size: 0.034, tracking: 0.16, gap: 0.02 },
        { fill: ink(titleZone), shadow: 0.35 },
      ),
      words(
        'series',
        { group: 'bottom', font: authorFont, weight: 700, size: 0.026, tracking: 0.3 },
        { fill: fineAccent('bottom'), shadow: 0.4 },
      ),
      words(
        'author',
        { group: 'bottom', font: authorFont, weight: 900, size: sized(0.085, 0.08), tracking: 0.04, gap: 0.012 },
        { fill: ink('bottom'), shadow: 0.4 },
      ),
      ...narrator(
        { group: 'bottom', font: authorFont, weight: 700, size: 0.026, tracking: 0.18, gap: 0.012 },
        { fill: ink('bottom'), shadow: 0.4 },
      ),
    ],
  }
}
