import { expect, test } from 'vitest'
import { withPieces } from './chips.ts'

test.each([
  ['sea, lighthouse; Sea\r\nletters', ['sea', 'lighthouse', 'letters']],
  ['海、灯台，手紙；海', ['海', '灯台', '手紙']],
])('%s', (text, list) => expect(withPieces([], text, 50, 9)).toEqual(list))
