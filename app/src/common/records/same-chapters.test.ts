import { expect, test } from 'vitest'
import { headsNow, placesNow, wordSig } from './same-chapters.ts'

/** 400 words that no other number has in this order. */
const prose = (n: number) =>
  Array.from({ length: 400 }, (_, at) => `w${(at * 37 + n * 101) % 997}x${n}${at % 7}`).join(' ')
const chapter = (text: string, title = '') => ({ hash: text, sig: wordSig(text), title })
const [one, two, three, four] = [1, 2, 3, 4].map(prose)

test.each([
  ['a prologue moves them all', [one, two], [three, one, two], [1, 2]],
  ['an edit and a move at once', [one, two, three], [three, `${two} And then she left.`, one], [2, 1, 0]],
  ['one was cut out', [one, two, three], [one, three], [0, -1, 1]],
  ['one was written anew', [one, two], [one, four], [0, -1]],
  ['the same text twice keeps its order', ['* * *', one, '* * *'], ['* * *', two, one, '* * *'], [0, 2, 3]],
])('%s', (_, old, now, places) =>
  expect(
    placesNow(
      old.map(text => chapter(text)),
      now.map(text => chapter(text)),
    ),
  ).toEqual(places),
)

test('a page of a few words is known by a title that only it has', () => {
  const old = [chapter('For Ann.', 'Dedication'), chapter('Yes.', 'I'), chapter('No.', 'I')]
  const now = [chapter('Yes!', 'I'), chapter('For Anne and Tom.', 'Dedication'), chapter('No!', 'I')]
  expect(placesNow(old, now)).toEqual([1, -1, -1])
})

test('what stands at a chapter’s head stays with its first words when it is cut, and when others are joined', () => {
  const [first, second] = [chapter(`${one} ${two}`, 'Part One'), chapter(`${three} ${four} ${four}`, 'Part Two')]
  const cut = [chapter(one, 'Kael'), chapter(`${two} She left.`, 'Ysolde'), chapter(three), chapter(`${four} ${four}`)]
  const heads = (old: (typeof first)[], now: typeof old) =>
    old.map((_, at) => headsNow(old, now, placesNow(old, now))(at))
  expect(heads([first, second], cut)).toEqual([0, 2])
  expect(heads(cut, [first, second])).toEqual([0, 0, 1, 1])
  // A name over two parts that were chapters of their own, as in a cookbook.
  const recipe = [chapter('For four.', 'Broth'), chapter(one, 'Ingredients'), chapter(two, 'Method')]
  expect(heads(recipe, [chapter(`For four. ${one} ${two}`, 'Broth')])[0]).toBe(0)
})
