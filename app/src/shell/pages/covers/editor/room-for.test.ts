import { expect, test } from 'vitest'
import { roomFor } from './room-for.ts'

const design = (id: string, source = 'ai') => ({ id, source })
const ids = (designs: { id: string }[]) => designs.map(({ id }) => id).join(' ')

test('a lettering with work by hand outlives newer ones that the AI made', () => {
  const kept = [design('mine', 'edited'), ...Array.from({ length: 15 }, (_, n) => design(`d${n}`))]
  const now = roomFor([design('new1'), design('new2')], kept)
  expect(now).toHaveLength(16)
  expect(ids(now)).toMatch(/^mine d2 .* d14 new1 new2$/)
  expect(ids(roomFor([design('new1')], kept.slice(0, 3)))).toBe('mine d0 d1 new1')
  const allMine = Array.from({ length: 16 }, (_, n) => design(`m${n}`, 'edited'))
  expect(ids(roomFor([design('new1')], allMine))).toMatch(/^m1 .* m15 new1$/)
})
