import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { PersonError } from './errors.ts'
import { patiently } from './patience.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const busy = (againMs?: number) => new PersonError('Too many questions.', { retry: true, againMs })

/** What came of it, after how many seconds, and what was told meanwhile. */
async function wait(failures: unknown[], signal?: AbortSignal) {
  const began = Date.now()
  const told: (string | undefined)[] = []
  const work = async () => {
    const failure = failures.shift()
    if (failure) throw failure
    return 'answered'
  }
  const ended = patiently(work, { signal, onWait: why => told.push(why) }).catch(error => error.message)
  await vi.runAllTimersAsync()
  return [await ended, (Date.now() - began) / 1000, told.join()]
}

test('a busy service is asked again when it says, or a little later each time', async () => {
  expect(await wait([busy(7_000), busy(60_000)])).toEqual(['answered', 67, 'busy,,busy,'])
  expect(await wait([busy(), busy()])).toEqual(['answered', 20, 'busy,,busy,'])
  expect(await wait([new PersonError('No line.', { code: 'offline' })])).toEqual(['answered', 5, 'offline,'])
})

test('what does not pass by itself is told at once, and so is a wait that would last too long', async () => {
  expect(await wait([new PersonError('The key was refused.', { code: 'key' })])).toEqual([
    'The key was refused.',
    0,
    '',
  ])
  expect(await wait([busy(24 * 3_600_000)])).toEqual(['Too many questions.', 0, ''])
  const [ending, seconds] = await wait(Array(100).fill(busy()))
  expect(ending).toBe('Too many questions.')
  expect(seconds).toBeGreaterThan(3_000)
})

test('a Stop ends the wait', async () => {
  const stop = new AbortController()
  setTimeout(() => stop.abort(), 2_000)
  expect(await wait([busy(60_000)], stop.signal)).toEqual(['Stopped.', 2, 'busy'])
})
