/*
 * Composes covers for titles and names in many alphabets and checks the lines that come out: their
 * breaks, capitals, typefaces and edges. Most tests go the same way: a design is made from a look,
 * sometimes changed by ops, and composed with the words, and the resulting parts are read back
 * through their text, font, size or strokes. Nothing is drawn or shaped here, so the sizes are
 * those of the composition and not of a finished layout.
 */
import { expect, test } from 'vitest'
import { spells } from '../cover-fonts.ts'
import { presetKnobs } from './changes/answers.ts'
import { withOps } from './changes/ops.ts'
import { compose, spineComp } from './compose.ts'
import { newDesign } from './design.ts'
import { seenColour } from './drawing/paint.ts'
import { textOf } from './layout/title-words.ts'
import { LOOK_IDS } from './look-table.ts'
import { contrast } from './numbers.ts'
import { analyse } from './reading.ts'
import type { Words } from './record.ts'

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
    // Parts without words, such as ornaments, drop out here, so only text that is really set gets
    // checked.
    const lines = items.filter(part => textOf(words, part))
    expect(lines.filter(part => !spells(part.font, textOf(words, part)))).toEqual([])
    // A composition that simply left the narrator out would pass the check above, so the line must
    // be there exactly when the book names one.
    expect(lines.some(({ role }) => role === 'narrator')).toBe(!!words.narrator)
  }
})

/**
 * Title parts carry their own text, so empty words will do. The limit of 0.08 is the one that
 * finish and place use to tell small title lines from big ones.
 */
const linesOf = (title: string, look = 'forged') =>
  compose(newDesign({ look }), { title }, null, 'book')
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
  // An array in toMatchObject has to match in length too, so the subtitle is the only replacement
  // that may be reported. The added part must not be listed.
  expect(replaced).toMatchObject([{ role: 'subtitle', wanted: 'Bebas Neue' }])
})

test('little words of each language stay little, key words with accents do not', () => {
  const small = (title: string) =>
    linesOf(title)
      .filter(line => line.isSmall)
      .map(({ text }) => text)
  expect(small('Мастер и Маргарита')).toEqual(['И'])
  expect(small('Île de la Liberté')).toEqual(['DE LA'])
  expect(small('Jūra un vējš')).toEqual(['UN'])
  // In this look the little word shares a line with its neighbour. Both get the dotted Turkish
  // capital, where plain uppercasing would give ILE.
  expect(linesOf('Gece ile İstanbul', 'block').at(-1)?.text).toBe('İLE İSTANBUL')
})

// French puts a blank before ? : ! and inside its quotation marks. A break at each blank would
// leave “?” or “«” alone on a line.
test.each([
  ['Où vas-tu ?', ['OÙ', 'VAS-TU ?']],
  ['Le phare : « À la mer ! »', ['LE', 'PHARE :', '« À LA', 'MER ! »']],
])('no line of “%s” parts a mark from its word', (title, lines) => {
  expect(linesOf(title).map(({ text }) => text)).toEqual(lines)
})

// The same look gives different typefaces by script: “mixed” sets Latin in Bowlby One, Cyrillic in
// Russo One and Greek in Source Serif 4. Changing which typeface a look prefers for these letters
// fails here.
test.each([
  ['Дівчина з міста', 'mixed', 'Russo One'],
  ['Η Πόλη των Ανέμων', 'mixed', 'Source Serif 4'],
  ['Дом у реки', 'gothic', 'Source Serif 4'],
  ['The House', 'mixed', 'Bowlby One'],
])('%s (%s) is set in strokes that its edges leave standing', (title, look, font) => {
  expect(linesOf(title, look)[0]?.font).toBe(font)
})

// The name's own letters count first: ı and ş make it Turkish under an English title, and Q, which
// Turkish lacks, keeps QUILL undotted under a Turkish one. Filiz Demir fits both, so there the
// title decides.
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

test('light words over light and dark at once have an edge', () => {
  // Each row is light in its left 30 columns and dark in its right 30, so a centred line crosses
  // both.
  const pixels = Array.from({ length: 60 * 96 }, (_, at) => (at % 60 < 30 ? [240, 235, 220, 255] : [10, 20, 30, 255]))
  const an = analyse(pixels.flat(), 60, 96)
  const { items } = compose({ ...newDesign({ look: 'classic' }), an }, { title: 'Salt', author: 'Ada' }, null, 'book')
  expect(items.find(({ role }) => role === 'author')!.style.strokes).toHaveLength(1)
})

test.each([
  ['A SUMMER TO REMEMBER', 'A Summer / to Remember'],
  ['WORLD WAR II', 'World / War II'],
  ['İSTANBUL’DA IŞIKLI BİR KIŞ GECESİ', 'İstanbul’da / Işıklı Bir / Kış Gecesi'],
  ['A Summer to Remember', 'A Summer / to Remember'],
])('flowing letters set %s in small ones', (title, shown) => {
  expect(
    linesOf(title, 'script')
      .map(({ text }) => text)
      .join(' / '),
  ).toBe(shown)
})

test('an edge whose colour nobody chose stands out from its letters, over any picture', () => {
  const over = (value: number) => analyse(Array(4 * 60 * 96).fill(value), 60, 96)
  const edge = (value: number, outline: object, set = {}) => {
    // The outline names a width and, except in the last check, no colour, so the composition has
    // to find one.
    const design = withOps(newDesign({ look: 'script' }), [{ to: 'title', set: { ...set, outline } }])
    const { style } = compose(design, { title: 'Salt' }, over(value), 'book').items.find(it => it.role === 'title')!
    return contrast(style.strokes[0]!.color, seenColour(style.fill))
  }
  expect(Math.min(...[15, 250].map(value => edge(value, { w: 0.06 })))).toBeGreaterThan(3)
  expect(edge(15, { w: 0.06 }, { color: '#0b0b0f' })).toBeGreaterThan(3)
  // A colour that was asked for stays, even where it hardly shows: black on the dark letters over
  // a bright picture.
  expect(edge(250, { w: 0.06, color: '#000000' })).toBeLessThan(3)
})

test('an arched title over a bright sky has no edge as dark as its letters, whatever lies at the foot', () => {
  // The upper 48 rows are bright and the lower 48 dark. The design asks for the bottom zone, yet
  // its title must get no stroke.
  const pixels = Array.from({ length: 60 * 96 }, (_, at) => (at < 60 * 48 ? [240, 235, 220, 255] : [60, 70, 90, 255]))
  const an = analyse(pixels.flat(), 60, 96)
  const { items } = compose({ ...newDesign({ look: 'arched', zone: 'bottom' }), an }, { title: 'Salt' }, null, 'book')
  expect(items.find(({ role }) => role === 'title')!.style.strokes).toEqual([])
})
