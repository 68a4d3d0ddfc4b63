import { expect, test } from 'vitest'
import { blanksBefore } from './blanks.ts'

test.each([
  ['„Ja“, sagte Lene. Es war hell.', ['„Ja“', ', sagte Lene.', 'Es war hell.']],
  ['«نعم»، قالت ليلى.', ['«نعم»', '، قالت ليلى.']],
  ['「はい」と言った。夜が明けた。', ['「はい」', 'と言った。', '夜が明けた。']],
  ['No. No. No.', ['No.', 'No.', 'No.']],
])('%s is set as it is written, with its sentences apart', (paragraph, pieces) => {
  expect(pieces.flatMap((piece, n) => [blanksBefore(paragraph, pieces)[n], piece]).join('')).toBe(paragraph)
})

test('a piece that isn’t written so stands apart', () => {
  expect(blanksBefore('One two. Three.', ['One  two.', 'Three.'])).toEqual([' ', ' '])
})
