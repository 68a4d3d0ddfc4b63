import { expect, test } from 'vitest'
import { splitChapters } from './index.ts'

const LONG = 'She waited by the door with her coat on, and nobody came up the road. '.repeat(40).trim()
const SHORT = 'Nobody had come.'
const titles = (...lines: string[]) => splitChapters(lines.join('\n\n')).map(({ title }) => title)
const told = (...names: string[]) => names.flatMap(name => [name, LONG])

test('a name that comes again and again opens its teller’s chapter, in capitals or not', () => {
  const names = ['KAEL', 'Ysolde az-Mahn', 'Q’eshri', 'Kael', 'Ysolde az-Mahn', 'Q’eshri']
  const expected = ['Prologue', 'Kael', ...names.slice(1)]
  const book = ['The House of Vael', 'Ysolde az-Mahn', 'Q’eshri', 'Prologue', LONG, ...told(...names)]
  expect(titles(...book)).toEqual(expected)
  // As pasted from Word, without blank lines.
  expect(splitChapters(['Prologue', LONG, ...told(...names)].join('\n')).map(({ title }) => title)).toEqual(expected)
})

test.each([
  ['signatures', told('Anna', 'Ben', 'Anna', 'Ben').slice(1).concat('Anna')],
  ['a greeting’s end', ['Anna', 'Ben', 'Anna', 'Ben', 'Anna'].flatMap(name => [LONG, 'With love,', name])],
  ['speakers', ['Anna', 'Ben', 'Anna', 'Ben'].flatMap(name => [name, SHORT])],
  ['scenes of a play', told('Scene I', 'Scene II', 'Scene I', 'Scene II')],
  ['one name alone', told('Anna', 'Anna', 'Anna', 'Anna')],
])('%s open none', (_, lines) => expect(titles(...lines)).toEqual(['']))

test.each([
  [
    'their part, over its first',
    ['Spring', 2, 'Summer', 2, 'The Long Winter', 2],
    ['Spring: Anna', 'Ben', 'Summer: Anna', 'Ben', 'The Long Winter: Anna', 'Ben'],
  ],
  [
    'nothing by a chapter’s last words, or a sign in it',
    [1, 'Gone Home', 1, 'CLOSED FOR WINTER', 2, 'For Ever', 2],
    ['Anna', 'Ben', 'Anna', 'Ben', 'Anna', 'Ben'],
  ],
  [
    'nothing by a letter’s last words',
    [1, 'Your Friend For Ever', 1, 'Your Friend For Ever', 1, 'Your Friend For Ever', 1, 'Your Friend For Ever', 2],
    ['Anna', 'Ben', 'Anna', 'Ben', 'Anna', 'Ben'],
  ],
  [
    'nothing by what is typed in a hurry',
    [2, 'see you at home', 2, 'On my way', 2],
    ['Anna', 'Ben', 'Anna', 'Ben', 'Anna', 'Ben'],
  ],
])('above them stands %s', (_, pieces, expected) => {
  const names = ['Anna', 'Ben', 'Anna', 'Ben', 'Anna', 'Ben']
  const lines = pieces.flatMap(piece => (typeof piece === 'string' ? [piece] : told(...names.splice(0, piece))))
  expect(titles(...lines)).toEqual(expected)
  const text = splitChapters(lines.join('\n\n'))
  expect(text.flatMap(({ title, text }) => [...title.split(': '), ...text.split('\n\n')])).toEqual(lines)
})

test('so do their days, each under its teller', () => {
  const lines = ['Anna', 'Ben', 'Anna', 'Ben', 'Anna', 'Ben'].flatMap((name, n) => [
    name,
    n % 3 ? 'Monday' : 'Tuesday',
    LONG,
  ])
  expect(titles(...lines)).toEqual([
    'Anna: Tuesday',
    'Ben: Monday',
    'Anna: Monday',
    'Ben: Tuesday',
    'Anna: Monday',
    'Ben: Monday',
  ])
})

test('letters that are signed each time are chapters too', () => {
  const letters = ['Anna', 'Ben', 'Anna', 'Ben'].flatMap(name => [...told(name), `Your ${name}`])
  expect(titles(...letters)).toEqual(['Anna', 'Ben', 'Anna', 'Ben'])
})

test('a contents page may name them as often as they tell', () => {
  const names = ['Part One', 'Anna', 'Ben', 'Anna', 'Part Two', 'Ben', 'Anna', 'Ben']
  const list = names.map((name, n) => `${name}\t${n * 20 + 5}`)
  const book = names.flatMap(name => (name.startsWith('Part') ? [name] : [name, LONG]))
  expect(titles('Contents', ...list, ...book)).toEqual([
    'Part One. Anna',
    'Ben',
    'Anna',
    'Part Two. Ben',
    'Anna',
    'Ben',
  ])
})

test('chapters that are named in capitals hold their tellers, as numbered ones do', () => {
  const names = ['THE HARBOUR', 'A LONG WINTER', 'GOING BACK']
  expect(titles(...names.flatMap(name => [name, ...told('Anna', 'Ben')]))).toEqual([
    'THE HARBOUR: Anna',
    'A LONG WINTER: Anna',
    'GOING BACK: Anna',
  ])
})

test('within numbered chapters the tellers part scenes', () => {
  const chapters = ['Chapter 1', 'Chapter 2', 'Chapter 3'].flatMap(name => [name, ...told('Anna', 'Ben')])
  expect(titles(...chapters)).toEqual(['Chapter 1: Anna', 'Chapter 2: Anna', 'Chapter 3: Anna'])
})
