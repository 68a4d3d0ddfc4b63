import { expect, test } from 'vitest'
import { PersonError } from './errors.ts'
import type { Jobs } from './thread.fixture.ts'
import { thread } from './thread.ts'

const open = () => thread<Jobs>('common/thread.fixture.ts', { restMs: 5000 })

test('progress comes before the result, and a worker outlives a failed job', async () => {
  const jobs = open()
  const heard: number[] = []
  const first = await jobs.run('count', 3, { onProgress: n => heard.push(n) })
  expect(heard).toEqual([1, 2, 3])
  const error = await jobs.run('refuse', null).catch(error => error)
  expect(error).toBeInstanceOf(PersonError)
  expect(error).toMatchObject({ message: 'There is no room.', code: 'full', retry: true })
  expect(await jobs.run('count', 0)).toBe(first)
})

test('a Stop ends a job that never pauses, or one that waits, and the next one runs', async () => {
  const jobs = open()
  const running = new AbortController()
  const waiting = new AbortController()
  const ends = Promise.allSettled([
    jobs.run('spin', null, { signal: running.signal, onProgress: () => running.abort() }),
    jobs.run('spin', null, { signal: waiting.signal }),
    jobs.run('count', 1),
  ])
  waiting.abort()
  const stop = { reason: { cancelled: true, code: 'stopped' } }
  expect(await ends).toMatchObject([stop, stop, { status: 'fulfilled' }])
})

test('a job that runs out of time or loses its worker says which', async () => {
  const jobs = open()
  await expect(jobs.run('spin', null, { limitMs: 50 })).rejects.toMatchObject({ reason: 'time' })
  await expect(jobs.run('leave', null)).rejects.toMatchObject({ reason: 'ended' })
  await expect(jobs.run('count', 1)).resolves.toBeGreaterThan(0)
})
