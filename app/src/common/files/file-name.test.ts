import { expect, test } from 'vitest'
import { fileName, wholeName } from './file-name.ts'

test.each([
  ['Con', '_Con'],
  ['aux.2', '_aux.2'],
  ['LPT1 .txt', '_LPT1 .txt'],
  ['Console', 'Console'],
  ['What? A "Tale":\n\tof / Two\0', 'What A Tale of Two'],
  ['../../etc', 'etc'],
  ['...And Then... ', 'And Then...'],
  ['…and then', '…and then'],
  [' . . ', 'Book'],
  [null, 'Book'],
  [`${'a'.repeat(79)}😀`, 'a'.repeat(79)],
  ['漫'.repeat(80), '漫'.repeat(66)],
])('%j is saved as %j', (title, name) => expect(fileName(title, 'Book')).toBe(name))

test('a folder’s name ends without dots', () => expect(wholeName('And Then...', 'Book')).toBe('And Then'))
