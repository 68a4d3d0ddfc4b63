import { expect, test } from 'vitest'
import { writerEntry } from '../../../stand-ins/engines/llama-server.ts'
import { mac, pc } from '../../../test/computers.ts'
import { needsOffload, pictureNeedGB } from '../drawing/picture-need.ts'
import { writerNeedGB } from '../writing/writer-need.ts'
import { ANY_CARD } from './graphics-memory.ts'

const card = pc(32, { gpuBudgetGB: 11.5 })
const computers = {
  card,
  'built-in graphics, chosen by name': { ...card, sharedGpu: true },
  processor: pc(32),
  'Apple silicon': mac(),
  'Intel Mac': { ...pc(32), platform: 'darwin' },
}

test('what a writer takes from the computer’s memory', () => {
  const writer = writerEntry('w', { memoryGB: 9, systemGB: 5.3 })
  const needs = Object.values(computers).map(hw => writerNeedGB(hw, writer))
  expect(needs).toEqual([6.3, 9, 9, 9, 9])
  expect(
    [{ systemGB: 0 }, { _mmproj: 'llm/eye.gguf' }].map(more => writerNeedGB(card, { ...writer, ...more })),
  ).toEqual([2, 7.3])
})

test('what a picture takes from the computer’s memory', () => {
  const needs = (memoryGB: number) => Object.values(computers).map(hw => pictureNeedGB(hw, { memoryGB }))
  expect(needs(7)).toEqual([3, 7, 7, 3, 7])
  // Too large for the card.
  expect(needs(12)).toEqual([12, 12, 12, 4.8, 12])
  expect([pictureNeedGB(card, { memoryGB: 7 }, true), needsOffload(card, { memoryGB: 11.5 })]).toEqual([7, false])
  expect(needsOffload(ANY_CARD, { memoryGB: 500 })).toBe(false)
})
