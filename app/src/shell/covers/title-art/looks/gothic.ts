/*
 * Sets the title in mixed-case lettering with a black outline, an inner shade and a texture, and
 * keeps the other words small and pale. The chosen metal, or 'blood' without one, steers three
 * things together: the title's fill, its glow and the tint of the series line. The pale fills go
 * through ink(), so they turn dark where the picture is bright.
 */
import { isMetal, METAL_GLOW } from '../drawing/metals.ts'
import { mix, num } from '../numbers.ts'
import { metalFill, solid } from '../style.ts'
import { type Build, frame, glowing, stacks, title, words } from './frame.ts'

/** Blackletter in blood red, or in the metal that was chosen, with an inner shade and grain; the rest pale and thin. */
export const gothic: Build = input => {
  const { pal, ink, titleZone, authorZone, titleFont, authorFont, sized, lines, narrator } = frame(input, 'balanced')
  const { k } = input
  // An empty string counts as no choice, just like a missing value. pal.metal is not consulted, so
  // a metal found only in the palette doesn't replace the red. The value 'blood' also switches on
  // the red glow, 0.45 for a moody palette and 0.2 otherwise; with another metal the glow is null.
  const metal = k.metal || 'blood'
  // Shared by the tagline and the narrator. The author asks for a slightly lighter tone and the
  // series for a tint of the metal.
  const pale = { fill: ink(authorZone, solid('#d9d2c5')), shadow: 0.8 }
  // Only the title's size depends on the format, 0.17 on the book and 0.15 on the square cover.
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
            weight: 800,
            size: sized(0.17, 0.15),
            gap: i ? 0.004 : 0,
            upper: false,
            maxW: 0.9,
          },
          {
            fill: metalFill(metal),
            strokes: [{ color: '#000000', w: 0.05 }],
            inner: pal.moody ? 0.25 : 0.6,
            texture: num(k.texture, 0.3),
            shadow: 0.9,
            glow: metal === 'blood' ? glowing('#ff1a1a', pal.moody ? 0.45 : 0.2) : null,
          },
        ),
      ),
      words(
        'subtitle',
        { group: titleZone, font: authorFont, size: 0.03, tracking: 0.3, gap: 0.02 },
        { fill: ink(titleZone, solid('#e8e2d6')), shadow: 0.8 },
      ),
      words(
        'tagline',
        { group: authorZone, font: authorFont, size: 0.028, tracking: 0.04, upper: false, maxW: 0.76 },
        pale,
      ),
      words(
        'author',
        { group: authorZone, font: authorFont, weight: 500, size: 0.05, tracking: 0.36, gap: 0.016 },
        { fill: ink(authorZone, solid('#ece6da')), shadow: 0.9 },
      ),
      words(
        'series',
        { group: authorZone, font: authorFont, size: 0.022, tracking: 0.3, gap: 0.012 },
        // As it is, the red of blood can't be read so small.
        {
          fill: ink(authorZone, solid(mix(isMetal(metal) ? METAL_GLOW[metal] : '#cc3333', '#ffffff', 0.45))),
          shadow: 0.8,
        },
      ),
      ...narrator({ group: authorZone, font: authorFont, size: 0.024, tracking: 0.24, gap: 0.012 }, pale),
    ],
  }
}
