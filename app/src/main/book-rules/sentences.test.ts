import { expect, test } from 'vitest'
import { isFinished, sentencesIn } from './sentences.ts'

test.each([
  [
    'He met Mr. Hale at 3.5 miles. “Stop!” he said. She did',
    ['He met Mr. Hale at 3.5 miles.', '“Stop!” he said.', 'She did'],
  ],
  ['*Never.* He left.\n\nOne line\nAnother', ['*Never.*', 'He left.', 'One line', 'Another']],
  ['„Komm.“ Er ging. »Ja!« Sie blieb.', ['„Komm.“', 'Er ging.', '»Ja!«', 'Sie blieb.']],
  ['« Viens. » Il partit. ¿Qué? ¡No!', ['« Viens. »', 'Il partit.', '¿Qué?', '¡No!']],
  [
    '雨が降った。「行くよ。」と彼は言った。「本当？」「うん。」',
    ['雨が降った。', '「行くよ。」と彼は言った。', '「本当？」', '「うん。」'],
  ],
  ['वह गया। वह रुकी। هل جاء؟ نعم.', ['वह गया।', 'वह रुकी।', 'هل جاء؟', 'نعم.']],
])('the sentences of %j', (text, sentences) => {
  expect(sentencesIn(text).map(one => one.text)).toEqual(sentences)
  expect(sentencesIn(text).every(({ at, end, text: words }) => text.slice(at, end) === words)).toBe(true)
})

test('a heading is not finished', () =>
  expect(sentencesIn('The Pier\n*It rained.*').map(isFinished)).toEqual([false, true]))
