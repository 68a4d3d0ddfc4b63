/*
 * Pins down the text helpers by small worked cases: ids, word splitting, excerpts, edit distance,
 * neighbours, stretches and quoted spans. Several cases guard places as well as words, because a
 * finding points into the text by index and a shifted index would quote the wrong words.
 */
import { expect, test } from 'vitest'
import { hashText, idOf } from './ids.ts'
import { lev, neighbours } from './lev.ts'
import { stretches } from './stretches.ts'
import { around, legibleChapters, lower, quotedSpans, wordsIn } from './text.ts'

test('ids and hashes are the stored ones', () => {
  expect(hashText('')).toBe('da39a3ee5e6b4b0d')
  expect(idOf('double-word', 0, 'The the', 'The', '“The” is typed twice')).toBe('f39779718a7a83e')
  // A missing part counts as an empty one, and a number as its digits.
  expect(idOf('a', undefined, -1)).toBe(idOf('a', '', '-1'))
})

test.each([
  ['It’s a well-known "fact", 3 times.', ['It’s', 'a', 'well-known', 'fact', '3', 'times']],
  ['‘Oh’ - no', ['Oh’', 'no']],
  ['हिन्दी में re\u0301sume\u0301', ['हिन्दी', 'में', 're\u0301sume\u0301']],
])('words of %s', (text, words) => expect(wordsIn(text)).toEqual(words))

test('a word of millions of letters is read in pieces, in its place', () => {
  const text = `One ${'ж'.repeat(6_000_000)} end`
  // Six pieces of the long run, with "One" and "end", make 8. Each break replaces a letter, so
  // "end" stays in its place.
  expect(wordsIn(text)).toHaveLength(8)
  const [chapter] = legibleChapters([{ text }])
  expect([chapter.text.length, chapter.text.indexOf('end')]).toEqual([text.length, text.indexOf('end')])
})

test('the words around a place stay whole and within their paragraph', () => {
  const line = 'One two three four five six seven eight nine ten eleven twelve thirteen fourteen'
  expect(around(`Before.\n${line}\nAfter.`, 8, 3)).toEqual({
    before: '…',
    hit: 'One',
    after: ' two three four five six seven eight nine ten eleven…',
  })
  // Three characters of room would cut into "three" and "five", so both ends move outwards to the
  // next blank.
  expect(around(line, 14, 4, 3)).toEqual({ before: '…three ', hit: 'four', after: ' five…' })
  const faces = '🙂'.repeat(100)
  const { before, after } = around(faces, 100, 2)
  expect(before + after).not.toMatch(/\p{Surrogate}/u)
})

test('lower case keeps every place', () => {
  expect(lower('İSTANBUL Grey')).toHaveLength(13)
  expect(lower('İSTANBUL Grey').indexOf('grey')).toBe(9)
})

// "brian" and "brain" are one edit apart: two neighbouring letters that change places count once.
test.each([
  ['marsh', 'marsh', 1, 0],
  ['marsh', 'march', 1, 1],
  ['brian', 'brain', 1, 1],
  ['kitten', 'sitting', 3, 3],
  ['', 'abc', 4, 3],
])('lev %s %s within %i', (a, b, limit, edits) => expect(lev(a, b, limit)).toBe(edits))

test('lev above its limit only says so', () => {
  expect(lev('kitten', 'sitting', 2)).toBeGreaterThan(2)
  expect(lev('a', 'abcdef', 2)).toBeGreaterThan(2)
})

test('neighbours are exactly the words one edit away', () => {
  const words = ['marisa', 'marissa', 'marsia', 'larisa', 'marius', 'maris', 'marisa']
  // The word itself, its duplicate at 6 and "marius" stay out; "marsia" is in by a swap and
  // "maris" by a missing letter.
  expect(neighbours(words)('marisa')).toEqual([1, 2, 3, 5])
})

test('stretches join and are found from any place', () => {
  const cuts = stretches()
  for (const [from, to] of [
    [10, 20],
    [40, 50],
    [15, 30],
    [0, 5],
  ])
    cuts.add(from, to)
  // 10–20 and 15–30 have become 10–30. Ends are exclusive, so 5, 30 and 50 lie outside.
  const inside = (at: number) => cuts.meets(at, at + 1)
  expect([4, 5, 10, 29, 30, 45, 50].map(inside)).toEqual([true, false, true, true, false, true, false])
})

test('quoted spans do not nest, and a mark too far away closes nothing', () => {
  const closers = { '“': /”/, '"': /"/ }
  // The second “ stands inside an open span and is passed over, “” holds nothing, and the last
  // mark has no partner.
  expect(quotedSpans('“one “two” "three" “” "', closers, 20)).toEqual(['one “two', 'three'])
  expect(quotedSpans('“a long way” “near”', closers, 5)).toEqual(['near'])
})
