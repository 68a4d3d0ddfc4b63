/*
 * Checks that Latin labels share the Windows-1252 table, while other labels go to the runtime's
 * decoder.
 */
import { expect, test } from 'vitest'
import { decodeBytes } from './decode.ts'

test.each([
  ['windows-1252', [0x93, 0x48, 0x69, 0x94, 0x20, 0x80, 0xe9, 0x97], '“Hi” €é—'],
  ['ISO-8859-1', [0x91, 0x92], '‘’'],
  ['windows-1251', [0xcf, 0xf0], 'Пр'],
  ['utf-8', [0xef, 0xbb, 0xbf, 0xc3, 0xa9, 0xff], 'é\ufffd'],
  ['utf-16le', [0x41, 0x00, 0x1c, 0x20], 'A“'],
])('%s', (label, bytes, text) => {
  expect(decodeBytes(Uint8Array.from(bytes), label)).toBe(text)
})

test('strict decoding refuses bytes that the encoding lacks', () => {
  // Without the flag this byte becomes U+FFFD, as in the utf-8 row above.
  expect(() => decodeBytes(Uint8Array.of(0xff), 'utf-8', true)).toThrow()
})
