import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, onTestFinished, test, vi } from 'vitest'
import { PersonError } from '../../../common/errors.ts'
import type { Project } from '../../book/project/project.ts'
import type { Line } from '../../book/project/records.ts'
import type { VoiceLibrary } from '../../voice/library.ts'
import { linesToSpeak } from './plan.ts'
import { Recorder, type RecorderOptions, type RecordingJob } from './recorder.ts'

const root = mkdtempSync(join(tmpdir(), 'queue-'))
afterAll(() => rmSync(root, { recursive: true }))
let queues = 0

/** A queue whose jobs end when told to. */
function queue(options: Partial<RecorderOptions> = {}) {
  const ends = new Map<string, (error?: unknown) => void>()
  const recorder = new Recorder({
    engine: { request: () => Promise.reject(new Error('unused')), cancel() {} },
    voices: {} as VoiceLibrary,
    openProject: () => ({}) as Project,
    stateFile: join(root, `${++queues}/queue.json`),
    ...options,
  })
  recorder.runJob = job =>
    new Promise((resolve, reject) => ends.set(job.cid, error => (error === undefined ? resolve() : reject(error))))
  const events: string[] = []
  recorder.on('job', ({ job, state }) => events.push(`${'cid' in job ? job.cid : ''} ${state}`))
  recorder.on('idle', ({ held }) => events.push(held ? 'held' : 'idle'))
  const file = recorder.options.stateFile
  return {
    recorder,
    events,
    stored: () => JSON.parse(readFileSync(file, 'utf8')) as { jobs: RecordingJob[]; failed: RecordingJob[] },
    /** Ends the chapter's job and waits for what comes next. */
    async end(cid: string, error?: unknown) {
      ends.get(cid)?.(error)
      await new Promise(resolve => setImmediate(() => setImmediate(resolve)))
    },
  }
}

const chapter = (cid: string, more = {}) => ({ pid: 'p1', cid, ...more })
const tooFull = Object.assign(new Error('Full.'), { memory: true })

test('a job that waits for a chapter takes in what else is asked of it', async () => {
  const { recorder, events } = queue()
  recorder.add(chapter('a'))
  const again = recorder.add(chapter('a', { noFix: true }))
  expect(recorder.add(chapter('a', { noFix: true }))).toBe(again)
  expect(events).toEqual(['a queued', 'a running', 'a queued'])
  recorder.add(chapter('b'))
  expect(recorder.add(chapter('a', { force: true, review: true }))).toBe(again)
  expect(again).toMatchObject({ force: true, review: true, noFix: false })
  const some = recorder.add(chapter('a', { lineIds: ['l1'] }))
  recorder.add(chapter('a', { lineIds: ['l2', 'l1'], front: true }))
  expect(some).toMatchObject({ lineIds: ['l1', 'l2'] })
  recorder.add(chapter('b', { front: true }))
  expect(recorder.list().map(({ cid, state, lineIds }) => `${cid} ${state} ${lineIds?.length ?? ''}`.trim())).toEqual([
    'b queued',
    'a queued 2',
    'a running',
    'a queued',
  ])
})

test('a failed job that is tried again owes what it owed: a sentence asked for twice is not done by its first new take', async () => {
  const { recorder, end } = queue()
  const take = (at: number) => ({ n: 0, at, fp: 'f', file: 'l1.0.wav' })
  const line = { id: 'l1', text: 'It rained.', status: 'ok', fp: 'f', locked: false, take: 0, takes: [take(0)] }
  const owed = (job: RecordingJob | null) => (job ? linesToSpeak({ lines: [line as unknown as Line] }, job).length : 0)
  recorder.add(chapter('busy'))
  const job = recorder.add(chapter('a', { lineIds: ['l1'], force: true, review: true, added: 10 }))
  // Another job made it meanwhile, and then it was asked for once more.
  line.takes = [take(20)]
  expect(owed(job)).toBe(0)
  recorder.add(chapter('a', { lineIds: ['l1'], force: true, added: 30 }))
  expect(owed(job)).toBe(1)
  await end('busy')
  await end('a', new Error('No voice.'))
  expect(owed(recorder.retry(job.id))).toBe(1)
  expect(recorder.running).toMatchObject({ review: true })
  recorder.add(chapter('a', { lineIds: ['l1'], force: true }))
  await end('a', new Error('No voice.'))
  expect(owed(recorder.retry(recorder.failedList()[0].id))).toBe(1)
})

test('jobs run one after another; a held one lets the next pass', async () => {
  const held = new Set(['a'])
  const { recorder, events, end } = queue({ held: job => held.has(job.cid) })
  recorder.add(chapter('a'))
  recorder.add(chapter('b'))
  await end('b')
  expect(events).toEqual(['a queued', 'held', 'b queued', 'b running', 'b done', 'held'])
  held.clear()
  recorder.kick()
  await end('a')
  expect(events.slice(6)).toEqual(['a running', 'a done', 'idle'])
})

test('a stop is never a failure, whenever it comes', async () => {
  const { recorder, events, end } = queue()
  const error = vi.fn()
  recorder.on('error', error)
  const [, waits] = [recorder.add(chapter('a')), recorder.add(chapter('b'))]
  recorder.stop(waits.id)
  recorder.stop()
  await end('a', new Error('Something else'))
  recorder.add(chapter('c'))
  recorder.stop()
  await end('c')
  expect(events.filter(event => !/queued|running/.test(event))).toEqual([
    'b stopped',
    'a stopped',
    'idle',
    'c stopped',
    'idle',
  ])
  expect(error).not.toHaveBeenCalled()
})

test.each([
  ['between two commands', 0, null],
  ['before its command’s turn', 1, 0],
  ['in the middle of it', 1, 1],
])('a stop %s cancels %i times, and names its command', async (_, times, after) => {
  const cancel = vi.fn()
  const command = { cmd: 'speak' }
  const { recorder } = queue({
    engine: {
      cancel,
      async request(_command, onEvent) {
        for (let piece = 0; piece < 4; piece++) {
          if (piece === after) recorder.stop()
          onEvent?.({ event: 'piece' })
        }
        return {}
      },
    },
  })
  const job = recorder.add(chapter('a'))
  await recorder.ask(job, command, () => {})
  if (after === null) recorder.stop()
  expect(job.cancel).toBe(true)
  expect(cancel.mock.calls).toEqual(Array(times).fill([command]))
})

test('a full graphics card gets two more tries at the end of the queue', async () => {
  const log = vi.fn()
  const { recorder, events, end } = queue({ logger: { log } })
  // Nobody listens for errors here, and nothing is thrown.
  const { id } = recorder.add(chapter('a', { label: 'The Lamp · One' }))
  recorder.add(chapter('b'))
  await end('a', tooFull)
  expect(recorder.list().map(job => job.cid)).toEqual(['b', 'a'])
  await end('b')
  expect(recorder.running).toMatchObject({ id: `${id}r`, tries: 1 })
  await end('a', tooFull)
  expect(recorder.running).toMatchObject({ id: `${id}rr`, tries: 2 })
  expect(recorder.failedList()).toEqual([])
  await end('a')
  expect(events.filter(event => /failed|done/.test(event))).toEqual(['a failed', 'b done', 'a failed', 'a done'])
  // The log goes along with a support report.
  expect(JSON.stringify(log.mock.calls)).toMatch(/^(?!.*Lamp).*again/)
  recorder.add(chapter('a'))
  for (let n = 0; n < 3; n++) await end('a', tooFull)
  expect(recorder.failedList()).toMatchObject([{ cid: 'a', error: 'Full.', memory: true }])
})

test.each([
  [
    'a full disk',
    Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC' }),
    true,
    /disk is full/,
  ],
  [
    'a disk that was taken away',
    new Error('ENOENT: no such file or directory, mkdir'),
    false,
    /^The audiobook’s folder can’t be reached/,
  ],
  ['no voice engine', new PersonError('Set up the voices first.', { code: 'no_engine' }), true, /^Set up the voices/],
])('with %s the rest of the queue waits, and is there when it goes on', async (_, error, isThere, told) => {
  const { recorder, stored, events, end } = queue({ canKeep: () => isThere })
  for (const cid of ['a', 'b', 'c']) recorder.add(chapter(cid))
  await end('a', error)
  expect(stored()).toMatchObject({ paused: true, jobs: [{ cid: 'b' }, { cid: 'c' }], failed: [{ cid: 'a' }] })
  expect(recorder.failedList()[0].error).toMatch(told)
  expect([recorder.running, events.includes('b running')]).toEqual([null, false])
  recorder.resume()
  expect(recorder.running).toMatchObject({ cid: 'b' })
})

test.each([
  ['credit', 'the same service', 'service:openai', true],
  ['credit', 'other voices', 'kokoro', false],
  ['no_model', 'the same voices', 'service:openai', true],
  ['no_engine', 'online voices', 'service:openai', false],
])('with a failure of %s, only what waits for the same is paused: %s', async (code, _, engine, paused) => {
  const engines = new Map([['p2', engine]])
  const openProject = (pid: string) =>
    ({ data: { settings: { engine: engines.get(pid) ?? 'service:openai' } } }) as Project
  const { recorder, end } = queue({ openProject })
  for (const pid of ['p1', 'p2']) recorder.add({ pid, cid: pid })
  await end('p1', new PersonError('The others would fare no better.', { code }))
  expect([recorder.paused, recorder.running?.pid]).toEqual([paused, paused ? undefined : 'p2'])
})

test.each([
  ['no_engine', 'kokoro', 'service:openai'],
  ['credit', 'service:openai', 'kokoro'],
])(
  'with %s a long book waits, and what can be recorded goes first: none leaves the queue',
  async (code, long, other) => {
    const openProject = (pid: string) => ({ data: { settings: { engine: pid === 'p1' ? long : other } } }) as Project
    const { recorder, end } = queue({ openProject, held: ({ cid }) => cid === 'held' })
    const cids = Array.from({ length: 40 }, (_, n) => `c${n}`)
    recorder.addAll([...cids.map(cid => chapter(cid)), { pid: 'p2', cid: 'held' }, { pid: 'p2', cid: 'other' }])
    const failure = new PersonError('No.', { code })
    await end('c0', failure)
    expect(recorder.running).toMatchObject({ cid: 'other' })
    await end('other')
    while (recorder.running) await end(recorder.running.cid, failure)
    const kept = [...recorder.failedList(), ...recorder.list()].map(({ cid }) => cid)
    expect([recorder.paused, kept.sort()]).toEqual([true, [...cids, 'held'].sort()])
  },
)

test('failed chapters are kept, once each and twenty at most, until they are recorded', async () => {
  const { recorder, stored, end } = queue()
  const errors: string[] = []
  recorder.on('error', ({ job, error }) => errors.push(`${job.cid} ${error}`))
  const names = Array.from({ length: 21 }, (_, n) => `c${n}`)
  for (const cid of [...names, 'c20']) {
    recorder.add(chapter(cid, { lineIds: ['l1'], noFix: true }))
    await end(cid, new Error(`No ${cid}`))
  }
  expect(errors).toHaveLength(22)
  expect(stored().failed.map(({ cid }) => cid)).toEqual(names.slice(1))
  const [first, second] = recorder.failedList()
  expect(recorder.retry(first.id)).toMatchObject({ cid: 'c1', lineIds: ['l1'], noFix: true, state: 'running' })
  expect(recorder.retry(first.id)).toBeNull()
  await end('c1')
  recorder.stop(second.id)
  recorder.add(chapter('c3'))
  await end('c3')
  expect(stored().failed.map(({ cid }) => cid)).toEqual(names.slice(4))
  recorder.clear('p1')
  expect(stored()).toEqual({ jobs: [], failed: [] })
})

test('a pause starts nothing and waits at the next checkpoint, which a stop ends', async () => {
  const { recorder } = queue()
  const job = recorder.add(chapter('a'))
  recorder.pause()
  const waits = recorder.waitIfPaused(job)
  recorder.add(chapter('b'))
  recorder.stop()
  await expect(waits).rejects.toMatchObject({ message: 'Stopped.', cancelled: true })
  expect(job.pausedMs).toBeGreaterThan(0)
})

test('hours in which the computer slept, or by which its clock was changed, are no recording time', () => {
  const { recorder } = queue()
  const clock = vi.spyOn(Date, 'now')
  onTestFinished(() => clock.mockRestore())
  let now = 1e12
  clock.mockImplementation(() => now)
  const job = recorder.add(chapter('a'))
  const hour = 3_600_000
  const gaps = [...Array<number>(10).fill(2000), 8 * hour, ...Array<number>(10).fill(2000), -24 * hour, 2000]
  for (const [done, gap] of gaps.entries()) {
    now += gap
    recorder.progress(job, 'recording', done, 100)
  }
  expect(now - job.started! - job.pausedMs!).toBe(21 * 2000)
  expect(recorder.secPerLine).toBe(2)
})

test('a connection is waited for after a night’s sleep too, and not for ever', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout'] })
  try {
    const { recorder } = queue({ againMs: [3_600_000] })
    const job = recorder.add(chapter('a'))
    let tries = 0
    const asked = (lasts: number, sleeps: number) =>
      recorder.patiently(job, async () => {
        vi.setSystemTime(Date.now() + sleeps)
        if (++tries <= lasts) throw new PersonError('Gone.', { code: 'offline' })
        return 'recorded'
      })
    const slept = asked(1, 8 * 3_600_000)
    await vi.advanceTimersByTimeAsync(3_600_000)
    expect(await slept).toBe('recorded')
    tries = 0
    const ends = expect(asked(99, 0)).rejects.toThrow('Gone.')
    await vi.advanceTimersByTimeAsync(8 * 3_600_000)
    await ends
    expect(tries).toBe(8)
  } finally {
    vi.useRealTimers()
  }
})

test('a pause outlives a restart; nobody speaks in it, and the computer may sleep', async () => {
  const { recorder, events } = queue({ held: job => job.cid === 'b' })
  const job = recorder.add(chapter('a'))
  expect([recorder.speaking, recorder.goesOn]).toEqual([true, true])
  recorder.pause()
  const waits = recorder.waitIfPaused(job)
  expect([recorder.speaking, recorder.goesOn]).toEqual([false, false])
  recorder.close()
  await expect(waits).rejects.toMatchObject({ cancelled: true })
  const next = queue({ stateFile: recorder.options.stateFile }).recorder
  next.kick()
  expect([next.paused, next.running, next.jobs.length]).toEqual([true, null, 1])
  next.resume()
  expect(next.running).toMatchObject({ id: job.id })
  expect(queue({ stateFile: recorder.options.stateFile }).recorder.paused).toBe(false)
  expect(events).toEqual(['a queued', 'a running'])
})

test('neither a pause nor a restart counts as recording', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout'] })
  try {
    const { recorder, stored } = queue()
    const job = recorder.add(chapter('a'))
    const speak = (from: number, to: number) => {
      for (let done = from; done <= to; done++) {
        vi.advanceTimersByTime(2_000)
        recorder.progress(job, 'recording', done, 99)
      }
    }
    speak(1, 8)
    expect(recorder.secPerLine).toBeNull()
    speak(9, 9)
    expect(recorder.secPerLine).toBe(2)
    recorder.pause()
    const waits = recorder.waitIfPaused(job)
    await vi.advanceTimersByTimeAsync(3_600_000)
    recorder.resume()
    await vi.advanceTimersByTimeAsync(400)
    await waits
    speak(10, 20)
    expect(recorder.secPerLine).toBe(2)

    recorder.close()
    expect(stored().jobs).toMatchObject([{ state: 'running', r0: { done: 10 } }])
    vi.advanceTimersByTime(86_400_000)
    const next = queue({ stateFile: recorder.options.stateFile }).recorder
    expect(next.jobs).toMatchObject([{ id: job.id, state: 'queued' }])
    next.progress(next.jobs[0], 'recording', 30, 99)
    expect(next.secPerLine).toBeNull()
  } finally {
    vi.useRealTimers()
  }
})

test('a job that ends while the app quits waits for the next start', async () => {
  const { recorder, events, stored, end } = queue()
  recorder.add(chapter('a'))
  recorder.add(chapter('b'))
  recorder.close()
  await end('a', new Error('The voice engine stopped unexpectedly.'))
  recorder.kick()
  expect(events).toEqual(['a queued', 'a running', 'b queued'])
  expect(stored().jobs.map(({ cid, state, error }) => [cid, state, error])).toEqual([
    ['a', 'queued', undefined],
    ['b', 'queued', undefined],
  ])
})

test('a job that was stopped does not come back at the next start', async () => {
  const { recorder, stored, end } = queue()
  recorder.add(chapter('a'))
  recorder.add(chapter('b'))
  recorder.stop()
  // Also when the suite is ended by force, as when the voice hangs.
  expect(stored().jobs).toMatchObject([{ cid: 'b' }])
  recorder.close()
  expect(stored().jobs).toMatchObject([{ cid: 'b' }])
  await end('a', new Error('Stopped.'))
  expect(stored().jobs).toMatchObject([{ cid: 'b', state: 'queued' }])
})

test('a queue file that is broken or can’t be written does no harm', () => {
  const file = join(root, 'broken.json')
  for (const text of ['{"jobs":[{"id"', 'null', '{"jobs":{},"failed":[null,7,{"id":"j1"}]}']) {
    writeFileSync(file, text)
    const { recorder } = queue({ stateFile: file })
    expect([recorder.list(), recorder.failedList()]).toEqual([[], []])
  }
  const nowhere = join(file, 'queue.json')
  expect(queue({ stateFile: nowhere }).recorder.add(chapter('a')).state).toBe('running')
  expect(existsSync(nowhere)).toBe(false)
})
