/*
 * Checks the reading of artwork on small made-up pictures whose results can be worked out by hand.
 * Each picture goes through analyse, and the reading is then tested directly or passed on to the
 * choice of zone, metal and palette. Some tests overwrite single fields of a real reading to reach
 * cases that pixels would hardly give.
 */
import { expect, test } from 'vitest'
import { newDesign } from './design.ts'
import { metalOfArt, paletteOf } from './drawing/palette.ts'
import { fillKnobs } from './knobs.ts'
import { hueOf } from './numbers.ts'
import { analyse, calmZone, metalFor, under } from './reading.ts'

type Colour = [red: number, green: number, blue: number]
/**
 * Lays the pixels out row by row, four numbers each with alpha 255, as analyse expects.
 */
const picture = (w: number, h: number, at: (x: number, y: number) => Colour) =>
  analyse(Array.from({ length: w * h }, (_, i) => [...at(i % w, Math.floor(i / w)), 255]).flat(), w, h)

test('a flat picture is calm at the foot, away from where the eye falls', () => {
  // 96 / 60 × 10 gives 16 rows. All cells score alike but for their distance from the centre, so
  // columns 0.45 and 0.55 tie and the first one met, in the top row, wins: y is 0.5 / 16, or
  // 0.031.
  const an = picture(60, 96, () => [40, 90, 160])
  expect(an).toMatchObject({ cols: 10, rows: 16, focus: { x: 0.45, y: 0.031 }, warmth: 0 })
  expect(an.cells).toHaveLength(160)
  expect(an.cells.every(cell => cell.busy === 0 && cell.hex === '#285aa0')).toBe(true)
  // The focus adds 0.35 to the top and the middle always carries 0.12, which leaves the foot
  // lowest at 0.
  expect(calmZone(an)).toBe('bottom')
})

test('a grey picture has no colour of its own to give', () => {
  // Squares of 8 pixels against cells of 6, so some cells straddle an edge and count as busy. With
  // no hue found, the accent is the fixed fallback and the key copies it.
  const an = picture(60, 60, (x, y) => (((x >> 3) + (y >> 3)) % 2 ? [90, 90, 90] : [140, 140, 140]))
  expect(an).toMatchObject({ rows: 10, accent: '#e6c27a', key: '#e6c27a', warmth: 0 })
  expect(an.cells.some(cell => cell.busy > 0)).toBe(true)
})

test('a lamp in the dark gives the key light, and the metal goes with it', () => {
  // A disc of radius 8 on near black: small in area, but the only place bright enough to count as
  // light.
  const lamp = (colour: Colour) => picture(60, 96, (x, y) => (Math.hypot(x - 30, y - 50) < 8 ? colour : [10, 12, 20]))
  const blue = lamp([70, 140, 255])
  expect(hueOf(blue.key).h).toBeGreaterThan(200)
  expect(blue.mood).toBeLessThan(0.2)
  // Blue light turns gold to silver but leaves chrome alone; the warm lamp below keeps gold.
  expect(metalOfArt(blue, 'gold')).toBe('silver')
  expect(metalOfArt(blue, 'chrome')).toBe('chrome')
  expect(metalOfArt(lamp([255, 180, 70]), 'gold')).toBe('gold')
  const pal = paletteOf(blue, fillKnobs({ genre: 'fantasy' }, blue, newDesign({}).knobs))
  expect(pal).toMatchObject({ metal: 'silver', glow: blue.key, moody: true, brightArt: false })
})

test('the measure under a box counts every cell it touches', () => {
  // The border falls between the fifth and sixth columns of cells, so a box from 0.42 to 0.58
  // touches both black and white.
  const an = picture(100, 100, x => (x < 50 ? [0, 0, 0] : [255, 255, 255]))
  expect(under(an, 0.02, 0.4, 0.3, 0.5)).toMatchObject({ lum: 0, hi: 0 })
  expect(under(an, 0.42, 0.4, 0.58, 0.5)).toMatchObject({ lo: 0, hi: expect.closeTo(1) })
  // A box off the picture gets the same middling values as no reading at all.
  expect(under(an, 3, 3, 4, 4)).toEqual({ lum: 0.4, busy: 0.4, hi: 0.5, lo: 0.3 })
  expect(under(null, 0, 0, 1, 1)).toEqual({ lum: 0.4, busy: 0.4, hi: 0.5, lo: 0.3 })
})

test('the accent names a metal', () => {
  const an = picture(10, 10, () => [0, 0, 0])
  // Hue 120 lies below emerald's limit of 165; the next accent has a saturation of about 0.08,
  // under the 0.25 that a coloured metal needs.
  expect(metalFor({ ...an, accent: '#3dc23d' })).toBe('emerald')
  expect(metalFor({ ...an, accent: '#8c9c8c' })).toBe('silver')
  expect(metalFor(null)).toBe('gold')
})

test('colours of a stored reading count only when they are colours', () => {
  // Stands for a stored design whose fields are text but no colours; the palette must still give
  // "#rrggbb" throughout.
  const an = { ...picture(10, 10, () => [9, 9, 9]), dark: '"/><script>', key: 'url(x)', accent: '' }
  const pal = paletteOf(an, fillKnobs({}, an, {}))
  for (const colour of [pal.dark, pal.glow, pal.accent, pal.light, pal.edge]) expect(colour).toMatch(/^#[0-9a-f]{6}$/)
})
