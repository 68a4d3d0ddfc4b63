/*
 * Runs the lettering of a cover from chosen knobs to finished SVG with real shaped type, and holds
 * it to limits measured in cover widths. Most tests go through `set`, which composes a design,
 * shapes its lines and places the parts; those about the document itself hand the same composition
 * and shapes on to `build`. Limits carry a little slack for rounding, and many run over each look,
 * so a new look is tested as soon as it is listed.
 */
import { DOMParser } from 'linkedom'
import { expect, test } from 'vitest'
import { shapeAll } from '../../../../main/covers/glyphs.ts'
import { withOps } from '../changes/ops.ts'
import { check, overEdge } from '../check.ts'
import { compose } from '../compose.ts'
import { newDesign } from '../design.ts'
import { needs, place } from '../layout/place.ts'
import { LOOK_IDS } from '../look-table.ts'
import type { Composition, Knobs, Op, Reading, Words } from '../record.ts'
import { WARPS } from '../tables.ts'
import { build } from './build.ts'
import { boxOf, mapPath, ornamentPath, platePath } from './paths.ts'

/**
 * The square format uses W for both sides, so H counts for the book cover only.
 */
const [W, H] = [1600, 2560]
const book: Words = { title: 'The Song of the Deep', author: 'Nora Vane', series: 'Ember, book 2', subtitle: 'A novel' }

/**
 * The steps follow the order that `build` relies on: the composition says which lines it needs,
 * those are shaped, and placing looks each shape up by its key. Shapes are paired with requests by
 * index, so `shapeAll` has to answer in the order it was asked. The parts are as placed, before
 * the lettering is moved or scaled as a whole.
 */
function set(knobs: Knobs, ops: Op[] = [], words = book, fmt = 'book') {
  const comp = compose(withOps(newDesign(knobs), ops), words, null, fmt)
  const asked = needs(comp, words)
  const shapes = new Map(shapeAll(asked).map((shape, i) => [asked[i]!.key, shape]))
  const parts = place(comp, words, shapes, W, fmt === 'square' ? W : H)
  return { comp, asked, shapes, parts, part: (id: string) => parts.find(({ it }) => it.id === id) }
}

test('paths are walked point by point', () => {
  expect(mapPath('M0 0 L10 10 Z', (x, y) => [x * 2, y])).toBe('M0 0L20 10Z')
  // Numbers may run together or carry an exponent: `5e1-6` reads as 50 and -6. Results are rounded
  // to one decimal, 7.25 to 7.3, and the last 9 is dropped because it has no partner to make a
  // point.
  expect(mapPath('M1 2C3 4,5e1-6 7.25 8 9', (x, y) => [x, y])).toBe('M1 2C3 4 50 -6 7.3 8')
  // The box goes by control points, not by the curve itself: this curve rises only to 45, yet the
  // box reaches 90. It may be too large, but never cuts off a curve.
  expect(boxOf('M0 0Q50 90 100 0')).toEqual({ x0: 0, y0: 0, x1: 100, y1: 90 })
  expect(boxOf('')).toEqual({ x0: 0, y0: 0, x1: 0, y1: 0 })
  // A circle takes its diameter from the longer side, so a plate asked for at 40 by 10 is 40 high
  // as well.
  expect(boxOf(platePath('circle', 40, 10))).toEqual({ x0: -20, y0: -20, x1: 20, y1: 20 })
  expect(platePath('none', 40, 10)).toBe('M-20 -5 L20 -5 L20 5 L-20 5 Z')
  for (const ornament of ['rule', 'diamond', 'dots', 'flourish', 'wings'])
    expect(boxOf(ornamentPath(ornament, 400, 4)).x1).toBeLessThanOrEqual(200)
})

test('a single letter on a curve is not turned inside out', () => {
  // The first coordinate goes in as 10 and has to come out clearly positive. Near zero the foot of
  // the letter would be pinched together, and below zero it would be mirrored.
  const [foot] = WARPS.arc(10, 50, 0.5, 10, 50)
  expect(foot).toBeGreaterThan(4)
})

test.each([
  ['Glass Tower Falls', 'Russo One'],
  ['It Is Now Or Never Again', 'Anton'],
  ['The Last of the Kings and Other Tales of the North', 'Teko'],
])('on the diagonal the lines of “%s” keep clear of each other and of the other words', (title, titleFont) => {
  const [sin, cos] = [Math.sin, Math.cos].map(of => of((32 * Math.PI) / 180))
  for (const fmt of ['book', 'square']) {
    // Projects each centre onto the direction at right angles to lines that climb by 32 degrees.
    // Along that direction slanted lines can be compared like level ones, by position and height.
    const bands = set({ look: 'slant', titleFont }, [], { ...book, title }, fmt)
      .parts.map(({ cx, cy, h }) => ({ at: cx * sin + cy * cos, h }))
      .sort((a, b) => a.at - b.at)
    // From the lower edge of one band to the upper edge of the next. Centres at 100 and 170 with
    // heights 40 and 50 leave 170 - 25 - (100 + 20) = 25, more than the 16 units asked for below.
    const gaps = bands.slice(1).map(({ at, h }, i) => at - h / 2 - (bands[i].at + bands[i].h / 2))
    // Without this an empty list would pass, since `Math.min()` of nothing is Infinity.
    expect(gaps.length).toBeGreaterThan(4)
    expect(Math.min(...gaps)).toBeGreaterThan(0.01 * W)
  }
})

test('a sign that no typeface draws leaves no empty ribbon', () => {
  const { parts } = set({ look: 'mixed' }, [], { ...book, title: 'Love & Lemons 🍋' })
  expect(parts.filter(({ it }) => it.role === 'title').map(({ it }) => it.text)).toEqual(['Love', '&', 'Lemons'])
})

test('the forged ornament stands clear of the tagline and the name', () => {
  const { part } = set({ look: 'forged' }, [], { ...book, tagline: 'Every light hides a shadow' })
  const [above, ornament, below] = ['tagline', 'orn-a', 'author'].map(id => part(id)!)
  // The distance between centres less half of both heights is the free space, here at least 48
  // units. `abs` lets one formula serve the words above and the words below.
  for (const words of [above, below])
    expect(Math.abs(words.cy - ornament.cy) - (words.h + ornament.h) / 2).toBeGreaterThan(0.03 * W)
})

test('each line is shaped once, hidden and wordless parts never', () => {
  const hidden: Op[] = [{ to: 'subtitle', set: { hidden: true } }]
  const { asked } = set({ look: 'forged' }, hidden, { ...book, title: 'Home and Home Again' })
  // HOME stands in the title twice but is asked for once, because size is not part of the key. The
  // ornament has no words and the subtitle is hidden, so neither asks for a shape.
  expect(asked.map(({ text }) => text)).toEqual(['EMBER, BOOK 2', 'HOME', 'AND', 'AGAIN', 'NORA VANE'])
})

test('sizes hold to what a shop’s search page and the cover allow', () => {
  const caps = (id: string, ...from: Parameters<typeof set>) => set(...from).part(id)!.cap! / W
  const tiny: Op[] = [{ to: 'all', set: { size: 0.085 } }]
  // The floor is 0.075 of the width, 120 units here; the missing 0.0001 allows for rounding.
  expect(caps('title-0', { look: 'classic' }, tiny, { title: 'Red Sky' })).toBeGreaterThanOrEqual(0.0749)
  const long = { ...book, title: 'Antidisestablishmentarianism Reconsidered' }
  const { parts } = set({ look: 'forged' }, [], long)
  for (const { box, it } of parts) expect(box.x1 - box.x0).toBeLessThanOrEqual(1.01 * it.maxW * W)
  // The author is asked for at half the cover's width, far above its share, to show that it is
  // held to 0.72 of the title's cap.
  const [title, author] = ['title-0', 'author'].map(id =>
    caps(id, { look: 'clean' }, [{ to: 'author', set: { size: 0.5 } }]),
  )
  expect(author).toBeLessThanOrEqual(0.72 * title! + 0.001)
  const { part } = set({ look: 'classic' })
  // Lines of one title share a size in this look, however different their lengths.
  expect(part('title-0')!.px).toBe(part('title-1')!.px)
})

test.each(LOOK_IDS)('%s stays on both covers, whatever it has to say', look => {
  const words = {
    title: 'The Long and Winding Chronicle of Everything That Happened to the Clockmaker’s Youngest Daughter',
    author: 'Maximiliana von Hohenstaufen-Weatherby',
    series: 'The Chronicles of Absolutely Everywhere, book 12',
    subtitle: 'Being a true and faithful account',
    tagline: 'Nobody asked. She told them anyway.',
    narrator: 'Tom Hale',
  }
  for (const zone of ['top', 'middle', 'bottom'])
    for (const [fmt, high] of [
      ['book', H],
      ['square', W],
    ] as const) {
      const { parts } = set({ look, zone }, [], words, fmt)
      // The loop below would pass on an empty list, so there must be parts to look at.
      expect(parts.length).toBeGreaterThan(3)
      // Only parts that stand in a stack are checked; those with an empty `group` are placed by
      // their own x and y.
      for (const { it, cx, cy, w } of parts.filter(({ it }) => it.group)) {
        expect(cx - w / 2, `${it.id} ${fmt}`).toBeGreaterThan(-0.01 * W)
        expect(cx + w / 2, `${it.id} ${fmt}`).toBeLessThan(1.01 * W)
        // Up and down only the centre is held to the cover, while sideways the whole width is,
        // with 16 units of slack.
        expect(cy).toBeGreaterThan(0)
        expect(cy).toBeLessThan(high)
      }
    }
})

test('the flourishes of a short title stay on the cover, unless it was made wider than that', () => {
  const widthOf = (ops: Op[] = []) => {
    const { box } = set({ look: 'forged', titleFont: 'Cinzel Decorative' }, ops, { title: 'War' }).part('title-0')!
    return (box.x1 - box.x0) / W
  }
  expect(widthOf()).toBeLessThan(0.95)
  // A width set by hand outranks the limit that the look keeps by itself.
  expect(widthOf([{ to: 'title-0', set: { fitW: 1.1 } }])).toBeGreaterThan(1)
})

test('the document is sound XML, with every gradient and filter it names', () => {
  // The id ends up in attributes, so its quote, ampersand and angle bracket would break the
  // document if they were not escaped. The quote in the artwork's address below tests the same for
  // `href`.
  const strange: Op[] = [{ add: { id: '"a&<b', text: 'Extra' } }]
  for (const look of LOOK_IDS) {
    const { comp, shapes, asked } = set({ look }, strange)
    const built = build(comp, book, shapes, W, H, { art: 'data:image/png;base64,AA"=' })
    const document = new DOMParser().parseFromString(built.svg, 'image/svg+xml')
    const ids = new Set([...document.querySelectorAll('[id]')].map(element => element.getAttribute('id')))
    // A reference to a missing id is still sound XML, so parsing alone would not show it.
    for (const [, id] of built.svg.matchAll(/url\(#([^)]+)\)/g)) expect(ids.has(id!), `${look} ${id}`).toBe(true)
    expect(built.svg).not.toMatch(/NaN|undefined|Infinity/)
    expect(built.svg).toContain('id="part-&quot;a&amp;&lt;b"')
    expect(built.boxes.length).toBe(built.parts.length)
    // There can be more parts than requests: repeated lines share a shape, and ornaments need
    // none.
    expect(built.parts.length).toBeGreaterThanOrEqual(asked.length)
  }
})

test('nothing to draw makes nothing to define', () => {
  const comp = { ...set({ look: 'clean' }).comp, items: [], groups: {} }
  const { svg, layerBox } = build(comp, book, new Map(), W, H)
  expect(svg).not.toContain('<defs>')
  expect(layerBox).toEqual({ x0: 0, y0: 0, x1: 0, y1: 0 })
  const plain = set({ look: 'clean' }, [{ to: 'all', set: { shadow: 0 } }])
  expect(build(plain.comp, book, plain.shapes, W, H).svg).not.toContain('<filter')
  // Words without a shape are left out instead of being drawn empty.
  expect(build(plain.comp, book, new Map(), W, H).boxes).toEqual([])
})

test('the whole lettering moves and grows about its middle', () => {
  const { comp, shapes } = set({ look: 'classic' })
  const still = build(comp, book, shapes, W, H)
  const moved = build({ ...comp, layer: { scale: 1.5, dx: 0.1, dy: 0 } }, book, shapes, W, H)
  const width = (box: { x0: number; x1: number }) => box.x1 - box.x0
  expect(still.svg).toContain('<g id="lettering">')
  expect(width(moved.layerBox)).toBeCloseTo(1.5 * width(still.layerBox))
  // Scaling about the middle leaves the centre alone, so only `dx` shows in it. A box from 200 to
  // 1400 becomes 1800 wide and its centre goes from 800 to 960.
  expect((moved.layerBox.x0 + moved.layerBox.x1) / 2).toBeCloseTo((still.layerBox.x0 + still.layerBox.x1) / 2 + 0.1 * W)
})

test.each(LOOK_IDS)('%s: a wish for bigger lettering ends at the margins; by hand it goes on, which is said', look => {
  const { comp, shapes } = set({ look })
  // Each call passes a fresh composition, because `build` writes the reduced scale back into the
  // one it is given when `fits` is set.
  const at = (layer: Partial<Composition['layer']>) =>
    build({ ...comp, layer: { ...comp.layer, scale: 2.5, ...layer } }, book, shapes, W, H)
  const [wished, byHand] = [at({ fits: true }), at({})]
  expect([overEdge(wished, W, H), overEdge(byHand, W, H).length]).toEqual([[], 1])
})

/** A picture that is the same everywhere but for one lighter cell. */
const flat = (lum: number, hi: number, busy: number): Reading => ({
  cols: 10,
  rows: 16,
  cells: Array.from({ length: 160 }, (_, i) => ({ lum: i === 34 ? hi : lum, busy, hex: '#888888' })),
  bands: [0, 1, 2].map(() => ({ lum, busy })),
  ...{ colours: [], accent: '#888888', dark: '#101010', light: '#f0f0f0', key: '#888888' },
  ...{ focus: { x: 0.5, y: 0.5 }, warmth: 0, mood: lum },
})

test('the check asks for shading, an edge or a bigger title', () => {
  const judge = (
    ops: Op[],
    an: Reading,
    words: Words = { title: 'Dust' },
    layer: Partial<Composition['layer']> = {},
  ) => {
    // The parts are placed without the layer; `check` learns of its scale from the composition
    // alone, which the last case here depends on.
    const { comp, parts } = set({ look: 'clean', zone: 'top' }, ops, words)
    return check({ ...comp, layer: { ...comp.layer, ...layer } }, parts, an, W, H)
  }
  const white: Op = { to: 'all', set: { color: '#ffffff' } }
  expect(judge([white], flat(0.8, 0.95, 0.1))).toEqual({ ok: true, notes: [], scrim: { top: 0.65 } })
  expect(judge([white], flat(0.1, 0.1, 0.1)).scrim).toEqual({})
  // An outline already parts the words from the bright picture, so no shading is asked for.
  expect(judge([white, { to: 'title', set: { outline: '#000000' } }], flat(0.8, 0.95, 0.1)).scrim).toEqual({})
  const dark = judge([{ to: 'author', set: { color: '#000000' } }], flat(0.1, 0.1, 0.1), {
    title: 'Dust',
    author: 'Vane',
  })
  expect(dark.notes).toEqual(['Dark words over a dark part of the picture: they need an edge or a lighter place.'])
  // Shading would darken the place further and help black words not at all, hence a note instead.
  expect(dark.scrim).toEqual({})
  const small = 'The title is small for a shop’s search page: make it bigger.'
  expect(judge([white], flat(0.1, 0.1, 0), { title: 'Dust' }, { scale: 0.3 }).notes).toEqual([small])
})

test('a short title fills the cover, and small words stay readable beside a long one', () => {
  const wide = (title: string) => {
    const { parts } = set({ look: 'forged' }, [], { title })
    return Math.max(...parts.map(({ box }) => box.x1 - box.x0)) / W
  }
  for (const title of ['Dust', 'Red Sky', 'The Song of the Deep']) expect(wide(title), title).toBeGreaterThan(0.55)

  const words = { ...book, title: 'The Last of the Kings and Other Tales of the North', narrator: 'Tom Hale' }
  for (const look of LOOK_IDS) {
    const { parts } = set({ look }, [], words, 'square')
    // Parts without a `cap` count as 0, so they never set the measure.
    const tallest = Math.max(...parts.map(({ it, cap = 0 }) => (it.role === 'title' ? cap : 0)))
    for (const { it, px, cap = 0 } of parts) {
      if (['series', 'subtitle', 'narrator'].includes(it.role))
        expect(px / W, `${look} ${it.id}`).toBeGreaterThan(0.025)
      if (it.role === 'author') expect(cap, look).toBeLessThanOrEqual(0.721 * tallest)
    }
  }
})

test('a wish for smaller words is granted, however small they are', () => {
  const size = (ops: Op[]) => set({ look: 'classic' }, ops).part('series')!.px
  // The result may differ from half by less than 0.5, which leaves room for rounding. No least
  // size may hold the wish back.
  expect(size([{ to: 'series', set: { size: '-50%' } }])).toBeCloseTo(size([]) / 2, 0)
})
