import { expect, test } from 'vitest'
import { QFCover } from '../../shell/covers/classic/index.ts'
import { QFTitleArt } from '../../shell/covers/title-art/index.ts'
import { cleanDesign, cleanDoc } from './covers.ts'
import { plain } from './value-rules.ts'

const ID = 'cabcdef'
const BOOK = { ws: 'write', id: 12, title: 'A', more: 1 }
const arts = Array.from({ length: 104 }, (_, n) => ({ file: `art-${n}.png` }))

test.each<[string, object, object]>([
  ['its own id and unknown keys', { id: 'cother1', extra: 1 }, { id: ID, v: 1 }],
  ['no genre', { genre: 'x' }, { genre: 'fantasy', size: 'ebook', fit: { x: 0.5, y: 0.5, zoom: 1 } }],
  ['no genre, but a book', { book: BOOK }, { genre: 'literary', book: { ws: 'write', id: '12', title: 'A' } }],
  ['a link that is a path', { book: { ws: 'audio', id: '../x' } }, { book: null }],
  ['texts', { title: `a\0${'b'.repeat(300)}`, author: { toString: 1 } }, { title: `a${'b'.repeat(199)}`, author: '' }],
  ['notes that are empty', { aboutFrom: 'notes' }, { aboutFrom: '' }],
  ['numbers', { turn: -4, fit: { x: '0.25', y: 'far', zoom: 9 } }, { turn: 0, fit: { x: 0.25, y: 0.5, zoom: 3 } }],
  ['over a hundred artworks', { arts, art: 'art-2.png' }, { arts: arts.slice(4), art: 'art-103.png' }],
  ['artworks that are none', { arts: [{ file: '../art-1.png' }, null], art: 'art-1.png' }, { arts: [], art: '' }],
  [
    'wearers',
    { book: BOOK, also: [BOOK, ...arts.map((_, id) => ({ ws: 'audio', id }))] },
    { also: arts.slice(0, 8).map((_, id) => ({ ws: 'audio', id: String(id) })) },
  ],
  ['an enormous design', { design: { kind: 'art', why: 'x'.repeat(600_001) } }, { design: null }],
])('a stored project with %s', (_, stored, read) => {
  const doc = cleanDoc(stored, ID)
  expect(doc).toMatchObject(read)
  expect(doc).not.toHaveProperty('extra')
})

test('what the engines make comes back from the clean-up as it went in', () => {
  const pixels = Array.from({ length: 60 * 96 * 4 }, (_, i) => (i * 37) % 255)
  const stops = [0, 1].map(at => [at, '#ffffff'])
  const vector = QFTitleArt.withOps(
    { ...QFTitleArt.newDesign({ look: 'neon' }), an: QFTitleArt.analyse(pixels, 60, 96) },
    [
      { add: { id: 'extra-1', text: 'A NOVEL', style: { fill: { kind: 'gradient', stops } } } },
      { layer: { scale: 1.2 }, fmt: 'square' },
      { scrim: { top: 0.3 } },
    ],
  )
  expect(cleanDesign({ ...vector, notes: ['never stored'] })).toEqual(vector)
  for (const { id } of QFCover.TEMPLATES) {
    const classic = QFCover.makeDesign({ title: 'Salt' }, { choice: { template: id } })
    const words = classic.blocks.map(({ font, ...block }) => (block.role === 'rule' ? block : { ...block, font }))
    expect(cleanDesign(classic)).toMatchObject({ ...classic, blocks: words })
  }
})

test('a design loses what the drawing could not bear', () => {
  const blocks = [{ role: 'ornament' }, { role: 'title', font: 'a"b', text: 'x', size: 9 }]
  expect(cleanDesign({ blocks })).toMatchObject({ blocks: [{ font: 'Montserrat', size: 0.6 }] })
  expect([cleanDesign({}), cleanDesign('art')]).toEqual([null, null])
  const chat = [{ who: 'x', text: 'Hi' }, { who: 'me' }]
  const design = cleanDesign({ kind: 'art', knobs: 5, ops: [1, null, { to: 'all' }], an: { cells: [null] }, chat })
  expect(design).toMatchObject({ knobs: {}, ops: [{ to: 'all' }], chat: [{ who: 'ai', text: 'Hi' }] })
  expect(design).not.toHaveProperty('an')
})

test('plain data is small and inert', () => {
  const hostile = JSON.parse(`{"__proto__":{"a":1},"toString":1,"a.b":1,"${'k'.repeat(41)}":1,"ok":[[[[[[1]]]]]]}`)
  expect(JSON.stringify(plain(hostile))).toBe('{"ok":[[[[[null]]]]]}')
  expect(plain([Number.NaN, () => {}, 'x'.repeat(1000), Array(500).fill(1)])).toEqual([
    0,
    null,
    'x'.repeat(800),
    Array(400).fill(1),
  ])
})
