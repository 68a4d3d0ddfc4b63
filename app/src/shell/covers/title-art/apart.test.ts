import sharp from 'sharp'
import { expect, test } from 'vitest'
import { shapeAll } from '../../../main/covers/glyphs.ts'
import { compose } from './compose.ts'
import { newDesign } from './design.ts'
import { needs, place } from './layout/place.ts'
import { LOOK_IDS } from './look-table.ts'
import type { Format, Knobs, Placed, Words } from './record.ts'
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

function placed(knobs: Knobs, words: Words, fmt: Format, W: number, H: number) {
  const comp = compose(newDesign(knobs), words, null, fmt)
  const lines = needs(comp, words)
  const shapes = new Map(shapeAll(lines).map((shape, i) => [lines[i]!.key, shape]))
  return place(comp, words, shapes, W, H)
}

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
        const parts = placed({ look, zone }, words, fmt, W, H).map(part => ({ ...part.it, box: corners(part, W) }))
        // The boxes of title lines may reach into each other, but not their letters: see below.
        for (const [i, one] of parts.entries())
          for (const other of parts.slice(i + 1))
            if (!(one.role === 'title' && other.role === 'title') && overlap(one.box, other.box) > 0.006 * W)
              met.push(`${words.title}, ${zone}, ${fmt}: ${one.role} and ${other.role}`)
      }
  expect(met).toEqual([])
})

const TITLES = [
  ...['The Duke Who Loved Me Too Late', 'A SUMMER TO REMEMBER', 'Kisses at Midnight', 'Göttliche Äpfel für Übermorgen'],
  'Jumpy Lily Fights Gypsy Joy',
]

test.each(LOOK_IDS)('%s: no letter of a title line lies on another line', async look => {
  const met: string[] = []
  for (const title of TITLES)
    for (const fmt of ['book', 'square'] as const) {
      const [W, H] = [300, fmt === 'book' ? 480 : 300]
      const words = { title, author: 'Ada Quill', subtitle: 'A Regency Novel', genre: 'romance' }
      const lines = placed({ look }, words, fmt, W, H).filter(({ it }) => it.role === 'title')
      const drawn = lines.map(({ it, cx, cy, d }) => {
        const path = `<path transform="translate(${cx} ${cy}) rotate(${it.rotate})" d="${d}"/>`
        const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${W}" height="${H}">${path}</svg>`
        return sharp(Buffer.from(svg)).ensureAlpha().extractChannel(3).raw().toBuffer()
      })
      const [first, ...others] = await Promise.all(drawn)
      const count = first!.map((alpha, at) => [alpha, ...others.map(other => other[at]!)].filter(a => a > 128).length)
      if (count.some(n => n > 1)) met.push(`${title}, ${fmt}`)
    }
  expect(met).toEqual([])
})

test('a long subtitle stands on lines that can be read', () => {
  const words = BOOKS.at(-1)!
  const subtitles = LOOK_IDS.flatMap(look =>
    SHAPES.map(([fmt, W, H]) => {
      const { px, w, cx } = placed({ look }, words, fmt, W, H).find(({ it }) => it.role === 'subtitle')!
      return { look, fmt, px: px / W, left: (cx - w / 2) / W, right: (cx + w / 2) / W }
    }),
  )
  expect(subtitles.filter(({ px, left, right }) => px < 0.0295 || left < 0 || right > 1)).toEqual([])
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
  const titleIn = (look: string, subtitle = '') => {
    const parts = placed({ look }, { ...words, subtitle }, 'square', 1600, 1600)
    return Math.max(...parts.map(({ it, cap = 0 }) => (it.role === 'title' ? cap : 0)))
  }
  expect(LOOK_IDS.filter(look => titleIn(look, words.subtitle) < 0.6 * titleIn(look))).toEqual([])
})
