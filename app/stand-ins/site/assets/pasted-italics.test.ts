import { expect, test } from 'vitest'
import { withStars } from './pasted-italics.ts'

const runs = (text: string) => text.split('|').map((part, at) => ({ text: part, isItalic: at % 2 === 1 }))

test.each([
  ['She was late.', 'She |was| late.', 'She *was* late.'],
  ['One\r\n\r\nTwo, three', '|One\n  Two,| three', '*One*\r\n\r\n*Two,* three'],
  ['1.\tA boat\n2.\tA lamp', 'A boat|A lamp|', '1.\tA boat\n2.\t*A lamp*'],
  ['the end of the end', 'the end of |the| end', 'the end of *the* end'],
  ['Something else', 'She |was| late.', 'Something else'],
])('%j with %j', (plain, looks, starred) => expect(withStars(plain, runs(looks))).toBe(starred))
