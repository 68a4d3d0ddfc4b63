import { expect, test } from 'vitest'
import { difference } from './difference.ts'

test('what is written is whole letters, also where two share a half', () => {
  // The first half of both, the last half of both, and a letter that stays.
  expect(difference('a 😀 b', 'a 😃 b')).toEqual({ at: 2, removed: 2, text: '😃' })
  expect(difference('a 𐐀 b', 'a 😀 b')).toEqual({ at: 2, removed: 2, text: '😀' })
  expect(difference('😀', '😀😀')).toEqual({ at: 2, removed: 0, text: '😀' })
})
