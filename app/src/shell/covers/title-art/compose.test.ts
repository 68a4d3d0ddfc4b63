import { expect, test } from 'vitest'
import { QF_COVER_FONTS } from '../cover-fonts.ts'
import { GENRES } from '../genres.ts'
import { withOps } from './changes/ops.ts'
import { compose, spineComp } from './compose.ts'
import { newDesign } from './design.ts'
import { fontsFor } from './faces.ts'
import { fillKnobs, looksFor } from './knobs.ts'
import { LOOK_IDS, LOOK_TEXTS } from './look-table.ts'
import type { Knobs, Op, Words } from './record.ts'

const book: Words = {
  title: 'Years of Dust and Ash',
  subtitle: 'A novel',
  author: 'Nora Vane',
  series: 'Ember, book 3',
  tagline: 'It burns.',
  narrator: 'Tom Hale',
  genre: 'fantasy',
}
const made = (knobs: Knobs, words = book, fmt = 'book', ops: Op[] = []) =>
  compose(withOps(newDesign(knobs), ops), words, null, fmt)
const ids = (comp: ReturnType<typeof made>) => comp.items.map(part => part.id).join(' ')

test('the tables hold together', () => {
  const families = QF_COVER_FONTS.map(font => font.family)
  const named = [
    ...GENRES.flatMap(({ fonts }) => Object.values(fonts).flat()),
    ...Object.values(LOOK_TEXTS).flatMap(({ fonts }) => [...fonts.title, ...fonts.author]),
  ]
  expect(named.filter(family => !families.includes(family))).toEqual([])
  for (const { id, looks } of GENRES) {
    expect(looksFor(id).slice(0, looks.length), id).toEqual(looks)
    expect(looksFor(id).toSorted(), id).toEqual(LOOK_IDS.toSorted())
  }
  expect(looksFor('unheard of')).toEqual(LOOK_IDS)
  expect(fontsFor('fantasy', 'forged').title).toEqual(['Cinzel', 'Metamorphous', 'Cinzel Decorative', 'Marcellus'])
})

// Which parts stand in which stack, from the top down. The series line names the book's place, so badges are there.
test.each([
  ['forged', 'top: series title-0 title-1 title-2 title-3 title-4 subtitle; bottom: tagline orn-a author narrator'],
  ['chrome', 'top: series title-0 title-1 title-2 orn-t subtitle; bottom: tagline author narrator'],
  ['block', 'top: tagline title-0 title-1 title-2 subtitle; bottom: author series narrator'],
  ['emblem', 'top: title-0 title-1 subtitle number; bottom: author series tagline narrator'],
  ['brush', 'top: title-0 title-1 title-2 title-3 title-4 subtitle; bottom: series author tagline narrator'],
  ['script', 'top: series title-0 title-1 orn subtitle; bottom: tagline author narrator'],
  ['mixed', 'top: title-0 title-1 title-2 title-3 title-4 subtitle; bottom: number author series narrator'],
  ['clean', 'top: tagline title-0 title-1 subtitle; bottom: series author narrator'],
  ['arched', 'top: title-0 title-1 subtitle; bottom: tagline author narrator series'],
  ['gothic', 'top: title-0 title-1 subtitle; bottom: tagline author series narrator'],
  ['slant', 'free: title-0 title-1 title-2 series author subtitle narrator; bottom: tagline'],
  ['neon', 'top: title-0 title-1 title-2 subtitle; bottom: tagline author series narrator'],
  ['classic', 'top: series orn-1 title-0 title-1 title-2 orn-2 subtitle; bottom: tagline author narrator'],
  ['playful', 'top: title-0 title-1 subtitle; bottom: series author tagline narrator'],
])('%s sets its parts out', (look, expected) => {
  const { items } = made({ look }, book, 'square')
  const stacks = new Map<string, string[]>()
  for (const { group, id } of items) stacks.set(group || 'free', [...(stacks.get(group || 'free') ?? []), id])
  const shown = [...stacks].map(([name, parts]) => `${name}: ${parts.join(' ')}`)
  expect(shown.sort()).toEqual(expected.split('; ').sort())
  expect(items.find(part => part.id === 'tagline')?.hidden ?? true).toBe(true)
  expect(made({ look }).items.some(part => part.id === 'narrator')).toBe(false)
})

test('every look letters a book that has nothing but its file', () => {
  for (const look of LOOK_IDS)
    for (const fmt of ['book', 'square'])
      for (const zone of ['top', 'middle', 'bottom'])
        expect(made({ look, zone }, {}, fmt).items.filter(part => part.role !== 'ornament')).toMatchObject([
          { id: 'title-0', text: 'Untitled' },
        ])
})

test('looks read their own choices', () => {
  const byId = (knobs: Knobs, id: string, words = book) => made(knobs, words).items.find(part => part.id === id)
  expect(byId({ look: 'block', zone: 'top', authorZone: 'top' }, 'author')).toMatchObject({ fitW: 0.84, big: true })
  expect(byId({ look: 'arched', zone: 'bottom' }, 'title-0')).toMatchObject({
    group: 'top',
    warp: { kind: 'arc', amt: 0.5 },
  })
  expect(byId({ look: 'gothic', metal: 'bone' }, 'title-0')?.style).toMatchObject({
    fill: { metal: 'bone' },
    glow: null,
  })
  expect(made({ look: 'emblem' }).groups.top?.plate?.shape).toBe('plaque')
  expect(made({ look: 'emblem', plate: 'none' }).groups.top?.plate).toBeUndefined()
  expect(made({ look: 'neon' }).scrim.all).toBe(0.18)
  const [first, second] = made({ look: 'mixed' }, { title: 'Red Winter' }).items
  expect([first?.plate, second?.plate?.shape]).toEqual([null, 'banner'])
  const small = [{ t: 'Red Winter', small: true }]
  expect(made({ look: 'mixed', lines: small }, { title: 'Red Winter' }).items[0]).toMatchObject({
    size: 0.055,
    plate: null,
  })
})

test('choices that can’t be used are filled for the book', () => {
  const bad = fillKnobs({ genre: 'thriller' }, null, {
    look: 'wooden',
    titleFont: 'Comic',
    metal: 'tin',
    authorZone: 'left',
  })
  expect(bad).toEqual({
    genre: 'thriller',
    look: 'block',
    zone: 'top',
    titleFont: 'Big Shoulders Display',
    authorFont: 'Oswald',
    metal: 'steel',
  })
  expect(fillKnobs({}, null, { titleFont: 'Cinzel', authorFont: 'Cinzel' })).toMatchObject({
    look: 'forged',
    authorFont: 'Cormorant SC',
  })
  const lines = (...texts: string[]) =>
    fillKnobs({ title: 'Years of Dust' }, null, { lines: texts.map(t => ({ t, small: t === 'of' })) }).lines?.length
  expect([lines('YEARS', 'of', 'DUST'), lines('Years-of Dust!'), lines('Years', 'of the Dust'), lines()]).toEqual([
    3,
    1,
    undefined,
    undefined,
  ])
})

test('layer and shading of a stored design are held to their ranges', () => {
  const design = { ...newDesign({}), layer: { book: { scale: 5, dx: -3 } }, scrimAuto: false, scrim: { top: 1 } }
  const comp = compose(design, book, null, 'book')
  expect(comp.layer).toEqual({ scale: 2.5, dx: -0.8, dy: 0 })
  expect(comp.scrim.top).toBe(0.9)
  expect(compose(design, book, null, 'square').layer.scale).toBe(1)
})

test('the spine carries the whole title in the cover’s own letters', () => {
  const hide: Op[] = [{ to: 'title', set: { hidden: true } }]
  const [title, author] = spineComp(newDesign({ look: 'emblem' }), book).items
  expect(title).toMatchObject({ text: book.title, spine: true, align: 'left', style: { extrude: null } })
  expect(title?.style.strokes).toHaveLength(1)
  expect(author).toMatchObject({ role: 'author', big: true, x: 0.95 })
  const plain = spineComp(withOps(newDesign({ titleFont: 'Rye' }), hide), book).items[0]
  expect(plain).toMatchObject({ font: 'Rye', weight: 700 })
  const flowing = spineComp(newDesign({ look: 'script' }), { ...book, title: 'THE SALT BETWEEN US' })
  expect(flowing.items[0]?.text).toBe('The Salt Between Us')
  // Of the cover's two edges it has the outer one.
  const white: Op[] = [{ to: 'title', set: { color: '#ffffff', outline: { color: '#ffffff', keepInner: true } } }]
  const [edged] = spineComp(withOps(newDesign({ look: 'playful' }), white), book).items
  expect(edged?.style.strokes[0]?.color).not.toBe('#ffffff')
  expect(ids(made({ look: 'clean' }, { title: 'A', author: 'B' }))).toBe('title-0 author')
})
