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

test('within numbered chapters the tellers part scenes', () => {
  const chapters = ['Chapter 1', 'Chapter 2', 'Chapter 3'].flatMap(name => [name, ...told('Anna', 'Ben')])
  expect(titles(...chapters)).toEqual(['Chapter 1: Anna', 'Chapter 2: Anna', 'Chapter 3: Anna'])
})
