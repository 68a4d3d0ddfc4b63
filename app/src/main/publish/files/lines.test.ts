/*
 * Breaks sample texts into lines over a range of widths and checks rules that must hold at each of
 * them, rather than fixed line breaks. `fitLines` chooses a paragraph's breaks together and may
 * give null; `linesOf` fills line after line and then takes its place. Headings, overlong words
 * and the hyphenation patterns are tested on their own. The tests share one `type` with the real
 * face, and those that need another language spread it into a copy.
 */
import { beforeAll, expect, test } from 'vitest'
import { dice } from './books.fixture.ts'
import { loadFace } from './face.ts'
import { fitLines } from './fit-lines.ts'
import { hyphenator, patternsFor } from './hyphenate.ts'
import { breaksOf, gapOf, headLines, type Line, linesOf, type Type, textOf } from './lines.ts'
import { runs } from './text.ts'

/**
 * Filled before the first test runs, so code outside a test body, such as a `test.each` table,
 * must not read it.
 */
let type: Type
beforeAll(async () => {
  type = {
    face: await loadFace(),
    hyphenate: hyphenator('en-US'),
    sparing: false,
    upper: text => text.toUpperCase(),
  }
})

const SIZE = 11
const texts = (lines: Line[]) => lines.map(line => line.words.map(textOf).join(' '))
/**
 * Puts the text together again: a line that ends inside a word loses its hyphen and runs on, any
 * other gets a space. A compound's own hyphen at a line end is lost too, so callers strip the
 * hyphens from both sides before they compare.
 */
const joined = (lines: Line[]) =>
  lines
    .map(
      line =>
        line.words
          .map(textOf)
          .join(' ')
          .replace(/-$/, line.hyph ? '' : '-') + (line.hyph ? '' : ' '),
    )
    .join('')

/**
 * Holds what the rules are about: titles before names, a number after its word, a compound and
 * dashes set close between words.
 */
const PROSE =
  'The international commission arrived on Thursday with its instruments, its photographers and its questions, and Dr. Hale showed them up to Tier 2 without a word, past the well-ordered shelves, past the extraordinary collection of barometers—every one of them wrong—and out to the gallery where Mrs. Brook was waiting.'

test('no text is lost, no pair parted and no space torn open, at any width', () => {
  for (let width = 120; width <= 400; width += 7) {
    const fitted = fitLines(type, runs(PROSE), SIZE, width, 16)
    const lines = fitted?.lines ?? linesOf(type, runs(PROSE), SIZE, width, 16)
    // A line may also end after a dash, where `joined` adds a space that the text never had; the
    // second replacement takes it out.
    expect(joined(lines).replace(/-/g, '').replace(/— /g, '—').trim()).toBe(PROSE.replace(/-/g, ''))
    for (const line of texts(lines)) expect(line, `at ${width}`).not.toMatch(/(?:Dr\.|Mrs\.|Tier)$/)
    for (const [at, line] of lines.entries()) {
      const room = width - (at ? 0 : 16)
      const gap = gapOf(type, line, room, SIZE, true)
      const set = line.words.reduce((sum, word) => sum + word.w, 0) + gap * (line.words.length - 1)
      // `gapOf` falls back to the normal space where stretching would look torn, so a line may be
      // short of the margin but not past it. Half a point allows for rounding.
      expect(set, `line ${at} at ${width}`).toBeLessThan(room + 0.5)
    }
    const hyphens = lines.map(line => (line.hyph ? '-' : ' ')).join('')
    // Only `fitLines` keeps to this rule; `linesOf` does not count hyphens.
    if (fitted) expect(hyphens).not.toContain('---')
  }
})

test('few Polish lines end in a word of one letter, and none is added for it', () => {
  const text = runs('Trzymał je oto w ręku i o niczym nie myślał, a z okna u sąsiada dobiegał głos. '.repeat(6))
  const alone = [0, 0]
  for (let width = 250; width <= 400; width += 5) {
    // Both settings use the same English patterns, so the language tag alone makes the difference.
    const both = [type, { ...type, language: 'pl-PL' }].map(one => texts(fitLines(one, text, SIZE, width)!.lines))
    expect(both[1]).toHaveLength(both[0].length)
    // Index 0 counts without the Polish rule, index 1 with it. The space in the pattern leaves out
    // a line that is nothing but one letter.
    for (const at of [0, 1]) alone[at] += both[at].filter(line => / \p{L}$/u.test(line)).length
  }
  expect(alone[1]).toBeLessThan(alone[0] / 3)
})

test('breaks chosen together leave more even spaces than breaks chosen one after another', () => {
  const roll = dice(3)
  const words = PROSE.split(' ')
  const space = type.face.width('regular', ' ') * SIZE
  // Adds up squared deviations from the normal space: a gap of 1.5 spaces adds 0.25, one of 2
  // spaces adds 1. Last lines add nothing, as `gapOf` gives them the normal space.
  const unevenness = (lines: Line[]) =>
    lines.reduce((sum, line) => sum + (gapOf(type, line, 260, SIZE, true) / space - 1) ** 2, 0)
  let [together, oneByOne] = [0, 0]
  for (let n = 0; n < 40; n++) {
    const text = runs(Array.from({ length: 60 }, () => words[roll(words.length)]).join(' '))
    together += unevenness(fitLines(type, text, SIZE, 260)!.lines)
    oneByOne += unevenness(linesOf(type, text, SIZE, 260))
  }
  expect(together).toBeLessThan(oneByOne * 0.7)
})

test('a line that ends a page ends between words where that costs nothing looser', () => {
  let turned = 0
  for (let width = 180; width < 300; width += 5) {
    const base = fitLines(type, runs(PROSE), SIZE, width)
    // The first line that ends inside a word plays the foot of a page. The second fitting gets its
    // index and the cost of the first, and gives null where it finds no such setting.
    const foot = base?.lines.findIndex(line => line.hyph) ?? -1
    if (!base || foot < 0) continue
    const again = fitLines(type, runs(PROSE), SIZE, width, 0, { foot, cost: base.cost })
    if (!again) continue
    turned++
    expect(again.lines[foot]?.hyph).toBe(false)
  }
  // Widths without a hyphen or without a second fitting are skipped, so without this the test
  // could pass having checked nothing.
  expect(turned).toBeGreaterThan(0)
})

test('marks set apart from their word and dashes never begin a line, nor does an opening mark end one', () => {
  const text =
    'Elle demanda : « Vous partez ? » Il hésita ; puis il répondit – très bas –, sans la regarder : « Oui ! » Rien. — Et la lampe ?'
  for (let width = 90; width < 300; width += 9) {
    const lines = texts(fitLines(type, runs(text), SIZE, width)?.lines ?? linesOf(type, runs(text), SIZE, width))
    // The long dash is left out of the pattern on purpose: after a full stop it opens a speech and
    // may begin a line.
    for (const line of lines) expect(line, `at ${width}`).not.toMatch(/^[»?!:;–]|«$/)
  }
})

test('no line parts a French name from its M. or Mme, nor a number’s thousands', () => {
  const text =
    'Hier soir M. Perrachon a compté 1 250 francs devant Mme Vuillermoz, qui en voulait 13 400 et le dit à M. Roux.'
  for (let width = 90; width < 300; width += 9) {
    const lines = texts(fitLines(type, runs(text), SIZE, width)?.lines ?? linesOf(type, runs(text), SIZE, width))
    // The space in front passes over a line that holds only the tied word, since `linesOf` never
    // carries down the last word of a line.
    for (const line of lines) expect(line, `at ${width}`).not.toMatch(/ (?:M\.|Mme|1|13)$/)
  }
})

test('two words, or a word too long for the line, are not fitted', () => {
  // Null is no failure: it tells the caller to fall back on `linesOf`.
  expect(fitLines(type, runs('Two words'), SIZE, 200)).toBeNull()
  expect(fitLines(type, runs('See honorificabilitudinitatibus1234567890 there now'), SIZE, 100)).toBeNull()
})

test('a heading breaks into lines of near-equal length, never inside a word', () => {
  const heading = runs('Chapter 1: Ruins of the Industrial District')
  // `headLines` searches by halving for the narrowest measure that needs no more lines than the
  // full width does, which evens out the two.
  expect(texts(headLines(type, heading, 18, 300))).toEqual(['Chapter 1: Ruins of', 'the Industrial District'])
  expect(headLines(type, heading, 18, 600)).toHaveLength(1)
})

test.each([
  ['de', 'Eine Unabhängigkeitserklärung', 'Kapitel 12: Verantwortungslosigkeit'],
  ['fi', 'Epäjärjestelmällistyttämättömyys', 'Luku 4: Kolmivaihekilowattituntimittari'],
  ['nl', 'De Arbeidsongeschiktheidsverzekering', 'Hoofdstuk 9: Aansprakelijkheidsverzekering'],
  ['hu', 'Megszentségteleníthetetlenségeskedéseitekért', 'Negyedik fejezet: Elkelkáposztásítottalanítottátok'],
  ['en', 'The Counterrevolutionaries', 'Chapter Twenty-Three: Incomprehensibilities'],
])(
  'headings in %s: words that the width has room for stand whole, others have a hyphen',
  async (language, ...headings) => {
    // With `sparing` on, patterns break only a word that is wider than the line, as is usual for
    // headings here.
    const own = { ...type, hyphenate: hyphenator(language), sparing: true }
    for (const heading of headings)
      for (const size of [17, 22, 34])
        for (let width = 180; width <= 460; width += 20) {
          const lines = headLines(own, runs(heading), size, width)
          const wordsThatFit = heading.split(' ').filter(word => own.face.width('regular', word) * size <= width)
          const set = lines.flatMap(line => line.words.map(textOf))
          // Order and additional entries do not matter to `arrayContaining`, so the parts of
          // broken words may stand among the whole ones.
          expect(set, `${size} pt, ${width} wide`).toEqual(expect.arrayContaining(wordsThatFit))
          expect(joined(lines).replaceAll('-', '').trim()).toBe(heading.replaceAll('-', ''))
          // Headings get no tolerance: `most` is not given and so equals the width.
          expect(Math.max(...lines.map(line => line.w))).toBeLessThanOrEqual(width)
        }
  },
)

test('a long row of marks fills its lines', () => {
  const lines = linesOf(type, runs('Ah ' + '! ? '.repeat(5000)), SIZE, 300)
  // Each mark is tied to the one before it, and `linesOf` carries at most four words down. Ten
  // thousand marks in under 600 lines means more than 16 on each.
  expect(lines.length).toBeLessThan(600)
})

test('an endless word stays on the page', () => {
  const lines = linesOf(type, runs(`See https://example.com/${'path/'.repeat(40_000)} now`), SIZE, 300)
  // An endless word is cut by `chop` to fit the measure; the allowance is one type size.
  expect(Math.max(...lines.map(line => line.w))).toBeLessThan(300 + SIZE)
  // Words are joined without spaces here, so "See" runs into the address. Equality also shows that
  // no hyphen was added at the cuts.
  expect(lines.map(line => line.words.map(textOf).join('')).join('')).toBe(
    `Seehttps://example.com/${'path/'.repeat(40_000)}now`,
  )
})

test.each([
  ['', 'en-us'],
  ['en_AU', 'en-gb'],
  ['pt-BR', 'pt'],
  ['nn', 'nb'],
  ['hu', ''],
])('the language %j is hyphenated as %j', (language, set) => expect(patternsFor(language)).toBe(set))

test('words break where a reader expects it', async () => {
  const british = hyphenator('en-GB')!
  expect(['logbook', 'lighthouse'].map(word => british(word, '-'))).toEqual(['logbook', 'light-house'])
  const french = { ...type, hyphenate: hyphenator('fr') }
  // Places count from the start of the whole string, so the four characters before
  // "extraordinaire" are included: 6 lies after "ex", 9 after "extra".
  expect(breaksOf(french, '« l’extraordinaire,').map(({ at }) => at)).toEqual([6, 9, 11, 13])
})

test('every pattern set loads and breaks a word of its language', async () => {
  const words = {
    'en-US': 'international',
    'en-GB': 'photographer',
    es: 'extraordinario',
    fr: 'extraordinaire',
    de: 'Donaudampfschifffahrt',
    it: 'straordinario',
    pt: 'extraordinário',
    nl: 'buitengewoon',
    sv: 'utomordentlig',
    pl: 'nadzwyczajny',
    ru: 'необыкновенный',
    da: 'ekstraordinær',
    nb: 'ekstraordinær',
    fi: 'erikoislaatuinen',
    cs: 'mimořádný',
    ca: 'extraordinari',
  }
  for (const [language, word] of Object.entries(words)) {
    const hyphenate = hyphenator(language)
    // A control character marks the breaks, as it cannot occur in the word. More than one part
    // means at least one break; a language without patterns gives undefined and fails.
    expect(hyphenate?.(word, '\u0001').split('\u0001').length, language).toBeGreaterThan(1)
  }
})
