import { expect, test } from 'vitest'
import { missingNotes } from './missing-letters.ts'

const lacking = (nowhere: string) => {
  const none = { glyphs: [], width: 0, ascent: 80, descent: 20, cap: 70, xh: 50 }
  return missingNotes([{ ...none, family: 'Cinzel', missing: nowhere, nowhere }]).join()
}

test('new lettering is advised for letters, and not for pictures, which it has no more than the old', () => {
  expect(lacking('塩')).toContain('“New lettering”')
  expect(lacking('🌊')).toBe('None of the cover typefaces has “🌊”, so the cover is without.')
})
