import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Activity, type ActivityJob, type JobKind } from './activity.ts'

let activity: Activity
let told: ActivityJob[][]
const checks = new Map<string, { i: number; of: number; paused: boolean }>()

beforeEach(() => {
  vi.useFakeTimers()
  told = []
  activity = new Activity({ title: pid => `Book ${pid}`, castCtl: pid => checks.get(pid) })
  activity.on('change', jobs => told.push(jobs))
})
afterEach(() => vi.useRealTimers())

const begin = (kind: JobKind, pid: string | null = null) => void activity.run(kind, pid, () => new Promise(() => {}))

test('a job is listed while its work runs, and its failure passes on', async () => {
  await expect(activity.run('cast', 'a', () => Promise.reject(new Error('No.')))).rejects.toThrow('No.')
  expect(told).toMatchObject([[{ id: 'cast:1', title: 'Book a', label: 'Finding who speaks', tab: 'voices' }], []])
})

test('progress is told once in 400 ms, with the latest numbers, and not at all without its job', () => {
  activity.feed('export', { fraction: 0.5 })
  vi.runAllTimers()
  expect(told).toEqual([])

  begin('export', 'a')
  activity.feed('export', { phase: 'x'.repeat(300) })
  for (let n = 1; n <= 17; n++) activity.feed('export', { fraction: n / 10 })
  vi.advanceTimersByTime(399)
  expect(told).toHaveLength(1)
  vi.runAllTimers()
  expect(told.slice(1)).toMatchObject([[{ pct: 100, phase: 'x'.repeat(120) }]])
  activity.feed('export', { phase: 'Checking the files' })
  expect(activity.list()).toMatchObject([{ pct: null, phase: 'Checking the files' }])
})

test('each notice moves the job that it is about', () => {
  for (const pid of ['a', 'b']) begin('cast', pid)
  for (const kind of ['import', 'castVoices'] as const) begin(kind)
  checks.set('a', { i: 3, of: 4, paused: true })
  activity.feed('notice', { kind: 'cast', pid: 'a', text: 'Paused at chapter 3 of 4.' })
  activity.feed('notice', { kind: 'cast', pid: 'b', text: 'Checking who speaks in One (2 of 10)' })
  activity.feed('notice', { kind: 'import', text: 'Read chapter 2 of 109: Salt' })
  activity.feed('notice', { kind: 'castVoices', text: 'Designing a voice for Osric (3 of 5)…' })
  begin('teller', 'a')
  activity.feed('notice', { kind: 'castVoices', text: 'Describing (1 of 1)' })
  expect(activity.list()).toMatchObject([
    { pct: 50, paused: true },
    { pct: 10, paused: false },
    { pct: 2, done: 2, of: 109 },
    { pct: 40 },
    { pct: 0, phase: 'Describing (1 of 1)' },
  ])
})
