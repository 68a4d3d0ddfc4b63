import { expect, test } from 'vitest'
import { areOneTitle } from './one-title.ts'

test.each([
  ['The Salt Road', 'The Seventh Boat', false],
  ['Dust', 'Industrial Love', false],
  ['It', 'Italian Nights', false],
  ['Дом', 'Домино', false],
  ['The Salt Road', 'The Salt Road: Book One of the Tides', true],
  ['DON’T LOOK', "Don't Look", true],
  ['Sea-Wolf', 'Seawolf', true],
  ['Élan', 'ELAN', true],
  ['塩の道', '塩の道上巻', true],
  ['塩の道', '海の道', false],
  ['소금길', '소금길 1권', true],
  ['Salt', 'Untitled', true],
  ['', 'Salt', true],
])('a cover that says “%s” on “%s”: %s', (cover, book, isOne) => expect(areOneTitle(cover, book)).toBe(isOne))
