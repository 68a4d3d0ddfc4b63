import { expect, test, vi } from 'vitest'
import { writerEntry } from '../../../stand-ins/engines/llama-server.ts'
import type { MemoryReading } from '../types.ts'
import { climb, FOOT, type Shortage } from './ladder.ts'
import { roomFor } from './room.ts'
import { failureOf, heard, STOPPED, start } from './tests.fixture.ts'

test.each<[string, number, MemoryReading['pressure'], boolean, boolean]>([
  ['linux', 5, 'ok', true, false],
  ['linux', 5.3, 'ok', true, true],
  ['linux', 12, 'warn', true, false],
  ['win32', 4.5, 'ok', true, false],
  ['win32', 4.6, 'critical', false, true],
  ['darwin', 3.6, 'ok', true, true],
  ['darwin', 12, 'warn', true, false],
])('room for 3.4 GB on %s with %d GB free, pressure %s', (platform, availableGB, pressure, plain, strict) => {
  const reading = { totalGB: 16, availableGB, pressure, freePct: null }
  expect([false, true].map(bar => roomFor(reading, 3.4, bar, platform))).toEqual([plain, strict])
})

const large = writerEntry('large', { memoryGB: 9.5, systemGB: 3.1 })

test.each([
  [false, 9.5],
  [true, 4.1],
])('with a card: %s, a writer takes %d GB of the computer’s memory', async (card, need) => {
  const { ai } = start({ card })
  await ai.info()
  expect(ai.needGB(large)).toBe(need)
})

test('a wait ends with room, after ten minutes, or when the person stops it', async () => {
  const { ai, memory } = start()
  const outcomes = heard(ai, 'memory-outcome')
  const ended = heard(ai, 'memory-wait')
  vi.useFakeTimers()
  expect(ai.cancelMemoryWait()).toBe(false)
  memory.availableGB = 11
  expect(await ai.waitForRoom(large, 'refused')).toBe(true)

  const strict = ai.waitForRoom(large, 'tripped')
  await vi.advanceTimersByTimeAsync(5_000)
  expect(ai.memWait).toMatchObject({ kind: 'text', name: 'large', needGB: 9.5, strict: true, cancelled: false })
  memory.availableGB = 12.2
  await vi.advanceTimersByTimeAsync(1_000)
  expect(await strict).toBe(true)

  memory.availableGB = 3
  const earlier = ai.waitForRoom(large, 'refused')
  const later = failureOf(ai.waitForRoom(large, 'tripped', { kind: 'art', needGB: 2 }))
  expect(ai.cancelMemoryWait()).toBe(true)
  await vi.advanceTimersByTimeAsync(600_000)
  expect([await earlier, await later, ai.memWait]).toMatchObject([false, STOPPED, null])
  expect(outcomes.map(({ kind, outcome, seconds }) => `${kind} ${outcome} ${seconds}`)).toEqual([
    'text freed 0',
    'text freed 6',
    'art stopped 0',
    'text gave_up 600',
  ])
  expect(ended).toHaveLength(4)
})

test.each<[Shortage[], string, string]>([
  [['refused'], 'less smaller room', 'less, smaller, wait refused, wait refused, fail as refused'],
  [['tripped'], 'less smaller room', 'less, smaller strictly, wait tripped, wait tripped, give up'],
  [['refused', 'tripped'], 'room', 'less, smaller, wait refused, less, wait tripped, less, give up'],
  [['refused'], '', 'less, smaller, wait refused, give up'],
])('shortages %j, when these help: “%s”', async (shortages, helps, steps) => {
  const taken: string[] = []
  const take = (step: string, rung: string) => taken.push(step) > 0 && helps.includes(rung)
  const rungs = {
    stepDown: () => (take('less', 'less') ? 'writer' : null),
    smallerWriter: async (strict: boolean) =>
      take(strict ? 'smaller strictly' : 'smaller', 'smaller') ? 'writer' : null,
    waitForRoom: async (why: Shortage) => (take(`wait ${why}`, 'room') ? 'writer' : null),
  }
  let next = await climb(FOOT, shortages[0], 'writer', rungs)
  while (next.do === 'try') next = await climb(next.ladder, shortages[shortages.length - 1], next.writer, rungs)
  expect([...taken, next.do].join(', ')).toBe(steps)
})
