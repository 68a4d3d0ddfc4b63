/*
 * Pins down how titles are cut into lines, how capitals are lowered, how a series number is read
 * and where a part's words come from. The tables run one title or series line per row through the
 * real functions, with nothing mocked, so a change in the little-word lists can alter the expected
 * breaks too.
 */
import { expect, test } from 'vitest'
import { inSmallLetters, numberIn, textOf, titleLines } from './title-words.ts'

/**
 * A star marks a small line and a slash a break, so one string checks words, cuts and sizes
 * together.
 */
const shown = (title: string, mode: 'stack' | 'words' | 'balanced') =>
  titleLines(title, mode, 'en')
    .map(({ t, small }) => t + (small ? '*' : ''))
    .join(' / ')

// The columns are stack, words and balanced. “Red Winter” has 10 characters, so it passes the
// limit of 9 that keeps “Red Sky” whole; words mode then joins it again, as 3 + 6 letters are not
// above 9. “Years of / Dust and Ash” would score 12 - 8/2 = 8 and beat the 9.5 of the expected
// cut, but a line that ends in a small word costs 40 more.
test.each([
  ['The Song of the Deep', 'The* / Song / of the* / Deep', 'The Song / of the Deep', 'The Song / of the Deep'],
  ['Someone to Wait For', 'Someone / to* / Wait / For', 'Someone / to Wait For', 'Someone / to Wait For'],
  ['Red Winter', 'Red / Winter', 'Red Winter', 'Red Winter'],
  ['Glass Tower Falls', 'Glass / Tower / Falls', 'Glass / Tower / Falls', 'Glass / Tower Falls'],
  ['Years of Dust and Ash', 'Years / of* / Dust / and* / Ash', 'Years / of Dust / and Ash', 'Years of Dust / and Ash'],
  [
    'Alpha Bravo Charlie Delta Echo Foxtrot',
    'Alpha / Bravo / Charlie / Delta Echo / Foxtrot',
    'Alpha Bravo / Charlie / Delta Echo / Foxtrot',
    'Alpha Bravo / Charlie Delta / Echo Foxtrot',
  ],
  ['  Red \n Sky ', 'Red Sky', 'Red Sky', 'Red Sky'],
  ['   ', 'Untitled', 'Untitled', 'Untitled'],
])('%s breaks into lines', (title, stack, words, balanced) => {
  expect([shown(title, 'stack'), shown(title, 'words'), shown(title, 'balanced')]).toEqual([stack, words, balanced])
})

test('lines of one kind are joined, alternating ones are not', () => {
  // Stacking aims at five lines but joins only neighbours of the same size. Once small and big
  // lines alternate no pair is left, and the loop has to stop at eight.
  expect(titleLines('The Last of the Kings and Other Tales of the North', 'stack', 'en')).toHaveLength(8)
})

test('a title of a thousand words breaks in no time', () => {
  const title = 'endless '.repeat(1000)
  // The bound covers the largest result of each mode: five lines for stack, four for words, three
  // for balanced, which tries some 500,000 pairs of cuts here.
  for (const mode of ['stack', 'words', 'balanced'] as const)
    expect(titleLines(title, mode, 'en').length).toBeLessThan(6)
})

test('a title typed in capitals keeps those of names and initials', () => {
  const set = (t: string, language: 'en' | 'it') => inSmallLetters([{ t, small: false }], language)[0]?.t
  expect(set('O’HARA’S WAR WITH THE FBI', 'en')).toBe('O’Hara’s War with the FBI')
  // “AI” counts as initials in English only, so here it is lowered like other words.
  expect(set('RITORNO AI CONFINI', 'it')).toBe('Ritorno Ai Confini')
})

// “2024” gives nothing by either route: a named number has at most three digits and a closing one
// at most two, and both need a word boundary that four digits don't offer. “No” takes digits only,
// or “No One” would be book 1. Digits stay as typed, hence “03”, while “Two” becomes “2”.
test.each([
  ['The Long Road, book 3', '3'],
  ['Saga, Volume Two', '2'],
  ['Chronicles 12', '12'],
  ['Saga 2024', ''],
  ['Book Eleven', ''],
  ['#7', '7'],
  ['Notebook 2', '2'],
  ['Tales, no. 03', '03'],
  ['No One Left Behind', ''],
  ['Book 2024', ''],
  ['', ''],
])('the number in “%s” is “%s”', (series, number) => {
  expect(numberIn(series)).toBe(number)
})

test('parts take their words from the cover', () => {
  const words = { title: 'Dust', author: ' Ada \n Lee ', narrator: 'Tom Hale' }
  // For an author the part's own text is ignored; line breaks in the name are folded to single
  // spaces before it is put in capitals.
  expect(textOf(words, { role: 'author', text: 'not this', upper: true })).toBe('ADA LEE')
  expect(textOf(words, { role: 'narrator', text: '', upper: true })).toBe('NARRATED BY TOM HALE')
  expect(textOf({}, { role: 'narrator', text: '', upper: true })).toBe('')
  expect(textOf(words, { role: 'extra', text: 'A bestseller', upper: false })).toBe('A bestseller')
})
