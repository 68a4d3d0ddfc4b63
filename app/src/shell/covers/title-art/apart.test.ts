import { expect, test } from 'vitest'
import { shapeAll } from '../../../main/covers/glyphs.ts'
import { compose } from './compose.ts'
import { newDesign } from './design.ts'
import { needs, place } from './layout/place.ts'
import { LOOK_IDS } from './look-table.ts'
import type { Format, Placed, Words } from './record.ts'
import { RULES } from './rules.ts'
import { ZONES } from './tables.ts'

const BOOKS: Words[] = [
  {
    title: 'The Hero Who Forgot Her Name',
    subtitle: 'A Novel of the Northern Court',
    author: 'Elisabeth von Hohenstein',
    series: 'Rooftop Summer, Book 13',
    tagline: 'She saw everything. She said nothing. Nobody asked.',
    narrator: 'Tom Hale',
    genre: 'manga',
  },
  { title: 'A Court of Thorn and Starlight', author: 'Elia Rosewood', series: 'Thornbound, book one', narrator: 'Tom' },
  { title: 'Người Đàn Bà Bí Ẩn', author: 'Nguyễn Thị Hồng', subtitle: 'Tiểu thuyết', narrator: 'Trần Quốc Bảo' },
  {
    title: 'Glass Tower Falls',
    author: 'Elisabeth Hohenstein',
    tagline: 'When her brother vanishes in the fog, a lighthouse keeper must choose between the sea and the town.',
  },
  { title: 'It', author: 'Bo', series: 'Book 2', narrator: 'Li' },
  {
    title: 'Enough',
    subtitle: 'How Ordinary Families Can Spend Less, Save More, Sleep Better and Stop Arguing About Money',
    author: 'Ana Çelik',
    narrator: 'Tom Hale',
    genre: 'nonfiction',
  },
]
const SHAPES: [Format, number, number][] = [
  ['book', 1600, 2560],
  ['square', 2400, 2400],
]

function corners({ it, w, h, cx, cy }: Placed, W: number) {
  const angle = ((it.rotate || 0) * Math.PI) / 180
  const pad = it.plate ? (it.plate.pad || 0.025) * W : 0
  const [x, y] = it.badge ? [0.85, 0.85].map(k => k * Math.max(w, h)) : [w / 2 + pad, h / 2 + pad]
  return [
    [-1, -1],
    [1, -1],
    [1, 1],
    [-1, 1],
  ].map(([i, j]) => [
    cx + i! * x! * Math.cos(angle) - j! * y! * Math.sin(angle),
    cy + i! * x! * Math.sin(angle) + j! * y! * Math.cos(angle),
  ])
}

/** How far two turned boxes reach into each other; 0 or less when they are apart. */
function overlap(one: number[][], other: number[][]) {
  const sides = [one, other].flatMap(([a, b, c]) => [
    [a!, b!],
    [b!, c!],
  ])
  return Math.min(
    ...sides.map(([from, to]) => {
      const [x, y] = [to![0]! - from![0]!, to![1]! - from![1]!]
      const along = (box: number[][]) => box.map(point => (point[0]! * -y + point[1]! * x) / (Math.hypot(x, y) || 1))
      const [p, q] = [along(one), along(other)]
      return Math.min(Math.max(...p), Math.max(...q)) - Math.max(Math.min(...p), Math.min(...q))
    }),
  )
}

test.each(LOOK_IDS)('%s prints no words over others, wherever the title stands', look => {
  const met: string[] = []
  for (const words of BOOKS)
    for (const zone of ZONES)
      for (const [fmt, W, H] of SHAPES) {
        const comp = compose(newDesign({ look, zone }), words, null, fmt)
        const lines = needs(comp, words)
        const shapes = new Map(shapeAll(lines).map((shape, i) => [lines[i]!.key, shape]))
        const parts = place(comp, words, shapes, W, H).map(part => ({ ...part.it, box: corners(part, W) }))
        // The lines of a title may reach into each other: that is how some looks are made.
        for (const [i, one] of parts.entries())
          for (const other of parts.slice(i + 1))
            if (!(one.role === 'title' && other.role === 'title') && overlap(one.box, other.box) > 0.006 * W)
              met.push(`${words.title}, ${zone}, ${fmt}: ${one.role} and ${other.role}`)
      }
  expect(met).toEqual([])
})

test('a long subtitle stands on lines that can be read; on a cover made before it stays on one', () => {
  const words = BOOKS.at(-1)!
  const subtitles = [3, 4].map(rules =>
    LOOK_IDS.flatMap(look =>
      SHAPES.map(([fmt, W, H]) => {
        const comp = compose({ ...newDesign({ look }), rules }, words, null, fmt)
        const lines = needs(comp, words)
        const shapes = new Map(shapeAll(lines).map((shape, i) => [lines[i]!.key, shape]))
        const { px, w, cx } = place(comp, words, shapes, W, H).find(({ it }) => it.role === 'subtitle')!
        return { look, fmt, px: px / W, left: (cx - w / 2) / W, right: (cx + w / 2) / W }
      }),
    ),
  )
  const [before, now] = subtitles.map(all => all.filter(({ px }) => px < 0.0295))
  expect([before!.length, now]).toEqual([subtitles[0]!.length, []])
  expect(subtitles[1]!.filter(({ left, right }) => left < 0 || right > 1)).toEqual([])
})

test('a subtitle as long as a paragraph leaves the title its size on a square', () => {
  const words: Words = {
    title: 'The Cartographer’s Daughter and the City of Drowned Bells',
    subtitle:
      'A true account of the years that she spent beneath the sea, and of the songs that they taught her '.repeat(2),
    author: 'Wilhelmina Featherstone',
    series: 'The Chronicles of the Drowned Bells and the Sunken City, Book Fourteen',
    narrator: 'Tom Hale',
  }
  const titleIn = (look: string, rules: number) => {
    const comp = compose({ ...newDesign({ look }), rules }, words, null, 'square')
    const lines = needs(comp, words)
    const shapes = new Map(shapeAll(lines).map((shape, i) => [lines[i]!.key, shape]))
    return Math.max(...place(comp, words, shapes, 1600, 1600).map(({ it, cap = 0 }) => (it.role === 'title' ? cap : 0)))
  }
  expect(LOOK_IDS.filter(look => titleIn(look, RULES) < 0.75 * titleIn(look, 3))).toEqual([])
})
