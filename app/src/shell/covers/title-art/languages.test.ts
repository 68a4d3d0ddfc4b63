import { expect, test } from 'vitest'
import { spells } from '../cover-fonts.ts'
import { presetKnobs } from './changes/answers.ts'
import { withOps } from './changes/ops.ts'
import { compose, spineComp } from './compose.ts'
import { newDesign } from './design.ts'
import { textOf } from './layout/title-words.ts'
import { LOOK_IDS } from './look-table.ts'
import { analyse } from './reading.ts'
import type { Words } from './record.ts'
import { RULES } from './rules.ts'

const BOOKS: Words[] = [
  { title: 'Мастер и Маргарита', author: 'Михаил Булгаков', genre: 'ya' },
  { title: 'Η Πόλη των Ανέμων', author: 'Νίκος Παπαδάκης', subtitle: 'Μυθιστόρημα' },
  { title: 'Người Đàn Bà Bí Ẩn', author: 'Nguyễn Thị Hồng', genre: 'horror' },
  { title: 'İstanbul’un Kedisi', author: 'Ayşe Yıldız', genre: 'children' },
  { title: 'Ķiršu dārzs', author: 'Līga Ozoliņa', narrator: 'Jānis Bērziņš', genre: 'cozy' },
  { title: 'Ruwan Ƙasa', author: 'Ɗanladi Ɓello', genre: 'romance' },
  { title: 'Salt', author: 'Akosua Ɔforiwaa', subtitle: 'Nsuo ne Ɛpo' },
  { title: 'Cold Harbour', author: 'Ada Vane', subtitle: 'Роман', narrator: 'Łucja Żak', genre: 'thriller' },
]

test.each(BOOKS)('every word of “$title” stands whole in one typeface, in all looks', words => {
  const offered = presetKnobs(words, null, LOOK_IDS.length)
  for (const knobs of offered) {
    const { items } = compose(newDesign(knobs), words, null, 'square')
    const lines = items.filter(part => textOf(words, part))
    expect(lines.filter(part => !spells(part.font, textOf(words, part)))).toEqual([])
    expect(lines.some(({ role }) => role === 'narrator')).toBe(!!words.narrator)
  }
})

const linesOf = (title: string, look = 'forged', rules?: number) =>
  compose({ ...newDesign({ look }), rules }, { title }, null, 'book')
    .items.filter(({ role }) => role === 'title')
    .map(part => ({ text: textOf({}, part), font: part.font, isSmall: part.size < 0.08 }))

test('a typeface that is chosen for some words, and lacks their letters, gives way to one that has them', () => {
  const words = { title: 'Cold Harbour', subtitle: 'Роман', author: 'Ada' }
  const design = withOps(newDesign({ look: 'clean' }), [
    { to: 'subtitle', set: { font: 'Bebas Neue' } },
    { add: { id: 'extra-1', role: 'extra', text: 'Книга первая', font: 'Rye' } },
  ])
  const { items, replaced } = compose(design, words, null, 'book')
  expect(items.filter(part => !spells(part.font, textOf(words, part)))).toEqual([])
  expect(replaced).toMatchObject([{ role: 'subtitle', wanted: 'Bebas Neue' }])
})

test('little words of each language stay little, key words with accents do not', () => {
  const small = (title: string) =>
    linesOf(title, 'forged', 2)
      .filter(line => line.isSmall)
      .map(({ text }) => text)
  expect(small('Мастер и Маргарита')).toEqual(['И'])
  expect(small('Île de la Liberté')).toEqual(['DE LA'])
  expect(small('Jūra un vējš')).toEqual(['UN'])
  expect(linesOf('Gece ile İstanbul', 'block', 2).at(-1)?.text).toBe('İLE İSTANBUL')
})

test.each([
  ['Où vas-tu ?', ['OÙ', 'VAS-TU ?'], ['OÙ', 'VAS-TU', '?']],
  ['Le phare : « À la mer ! »', ['LE', 'PHARE :', '« À LA', 'MER ! »'], ['LE', 'PHARE', ': «', 'À LA', 'MER ! »']],
])('no line of “%s” parts a mark from its word; a cover made before keeps its lines', (title, now, before) => {
  const lines = (rules: number) => linesOf(title, 'forged', rules).map(({ text }) => text)
  expect([lines(RULES), lines(4)]).toEqual([now, before])
})

test.each([
  ['Дівчина з міста', 'mixed', 'Russo One', 'Playfair Display'],
  ['Η Πόλη των Ανέμων', 'mixed', 'Source Serif 4', 'Source Serif 4'],
  ['Дом у реки', 'gothic', 'Source Serif 4', 'Cormorant SC'],
  ['The House', 'mixed', 'Bowlby One', 'Bowlby One'],
])('%s (%s) is set in strokes that its edges leave standing', (title, look, now, before) => {
  expect([undefined, 2].map(rules => linesOf(title, look, rules ?? RULES)[0]?.font)).toEqual([now, before])
})

test.each([
  ['Love and Lemons', 'Işıl Şimşek', 'IŞIL ŞİMŞEK'],
  ['İstanbul’da Işıklı Bir Kış Gecesi', 'Ada Quill', 'ADA QUILL'],
  ['İstanbul’da Işıklı Bir Kış Gecesi', 'Filiz Demir', 'FİLİZ DEMİR'],
  ['Love and Lemons', 'Filiz Demir', 'FILIZ DEMIR'],
])('on “%s” the name %s is written %s, on its spine too', (title, author, capitals) => {
  const words = { title, author }
  const design = newDesign({ look: 'forged' })
  const names = [compose(design, words, null, 'book'), spineComp(design, words)].map(({ items }) =>
    textOf(words, items.find(({ role }) => role === 'author')!),
  )
  expect(names).toEqual([capitals, capitals])
})

test('light words over light and dark at once have an edge; covers made before stay without', () => {
  const pixels = Array.from({ length: 60 * 96 }, (_, at) => (at % 60 < 30 ? [240, 235, 220, 255] : [10, 20, 30, 255]))
  const an = analyse(pixels.flat(), 60, 96)
  const edgesUnder = (rules: number) =>
    compose({ ...newDesign({ look: 'classic' }), an, rules }, { title: 'Salt', author: 'Ada' }, null, 'book')
      .items.filter(({ role }) => role === 'author')
      .map(({ style }) => style.strokes.length)
  expect([2, 3].map(edgesUnder)).toEqual([[0], [1]])
})

test('an arched title over a bright sky has no edge as dark as its letters, whatever lies at the foot', () => {
  const pixels = Array.from({ length: 60 * 96 }, (_, at) => (at < 60 * 48 ? [240, 235, 220, 255] : [60, 70, 90, 255]))
  const an = analyse(pixels.flat(), 60, 96)
  const edgesUnder = (rules: number) =>
    compose({ ...newDesign({ look: 'arched', zone: 'bottom' }), an, rules }, { title: 'Salt' }, null, 'book')
      .items.filter(({ role }) => role === 'title')
      .map(({ style }) => [style.fill.kind === 'solid' && style.fill.color, ...style.strokes.map(({ color }) => color)])
  const [[letters, edge]] = edgesUnder(4)
  expect(edge).toBe(letters)
  expect(edgesUnder(RULES)).toEqual([[letters]])
})

test('a cover made before looks as it did', () => {
  expect(linesOf('Île de la Liberté').map(({ text }) => text)).toEqual(['ÎLE DE LA', 'LIBERTÉ'])
  const design = { ...newDesign({ look: 'playful', titleFont: 'Titan One' }), rules: undefined }
  const fontBy = (rules?: number) =>
    compose({ ...design, rules }, { title: 'İzmir' }, null, 'book').items.find(({ role }) => role === 'title')?.font
  expect([fontBy(), fontBy(2)]).toEqual(['Titan One', 'Montserrat'])

  // Typefaces that a change of the look left open, and who reads.
  const sung = {
    title: 'Deniz',
    author: 'İlker',
    narrator: 'Gül',
    genre: 'cozy',
    about: 'Tuz ve deniz için bir yol.',
  }
  const made = (rules: number) => {
    const { knobs, items } = compose({ ...newDesign({ look: 'playful' }), rules }, sung, null, 'square')
    return [knobs.titleFont, textOf(sung, items.find(({ role }) => role === 'narrator')!)]
  }
  expect([1, 2, 3].map(made)).toEqual([
    ['Titan One', 'Narrated by Gül'],
    ['Luckiest Guy', 'Narrated by Gül'],
    ['Luckiest Guy', 'Seslendiren: Gül'],
  ])
})
