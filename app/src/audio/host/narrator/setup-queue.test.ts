import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { EnginesView } from '../../studio/types.ts'
import { setupQueue } from './setup-queue.ts'

const GB = 1024 ** 3
const KOKORO = 'hexgrad/Kokoro-82M'

/** A queue whose set-ups end when the test says; `begun` is what an earlier run of the suite has left. */
function scripted(begun = new Map<string, number>()) {
  const runs: { id: string; end(error?: Error): void }[] = []
  const state = { recording: false, quitting: false, chosen: '', cleared: [] as string[] }
  const voices = { cancel: vi.fn(), stop: vi.fn(() => runs.at(-1)?.end(new Error('The voice engine stopped.'))) }
  const tell = vi.fn()
  const queue = setupQueue({
    install: id =>
      new Promise((resolve, reject) => {
        runs.push({ id, end: error => (error ? reject(error) : resolve({} as EnginesView)) })
      }),
    checkRepo: async () => 'check',
    pack: { cancel() {} },
    voices: () => voices,
    models: { clearPartial: async ({ id }) => void state.cleared.push(id) },
    narrator: {
      chosenEngine: () => state.chosen,
      engineUsable: id => id !== '',
      setEngine: id => {
        state.chosen = id
      },
    },
    begun: { get: id => begun.get(id) ?? 0, set: (id, pct) => void begun.set(id, pct) },
    isRecording: () => state.recording,
    isQuitting: () => state.quitting,
    tell,
    aiChanged() {},
  })
  /** How it ended, in words. */
  async function ask(id: string) {
    const ended = queue.installEngine(id).then(
      () => 'done',
      error => error.message,
    )
    await settle()
    return { ended }
  }
  return { queue, runs, state, voices, tell, ask }
}

const settle = () => vi.advanceTimersByTimeAsync(0)
beforeEach(() => void vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test('set-ups run one after another, also after a failure, and the first that works is chosen', async () => {
  const { queue, runs, state, tell, ask } = scripted()
  const [first, second, again, third] = [
    await ask('storyteller'),
    await ask('kokoro'),
    await ask('kokoro'),
    await ask('edge'),
  ]
  expect(queue.jobView('kokoro')).toMatchObject({ state: 'queued', text: 'Waiting for another download to finish…' })
  for (const error of [new Error('The download stopped.'), undefined, undefined]) {
    runs.at(-1)?.end(error)
    await settle()
  }
  expect(await Promise.all([first, second, again, third].map(({ ended }) => ended))).toEqual([
    'The download stopped.',
    'done',
    'done',
    'done',
  ])
  expect(runs.map(({ id }) => id)).toEqual(['storyteller', 'kokoro', 'edge'])
  expect(queue.jobView('storyteller')).toMatchObject({ state: 'error', error: 'The download stopped.' })
  expect(tell).toHaveBeenLastCalledWith('edge', { state: 'installed', pct: 100, text: '', error: '' })
  expect([state.chosen, queue.running(), queue.coming()]).toEqual(['kokoro', '', null])
  expect(await (await ask('nothing')).ended).toBe('Unknown voice engine.')
})

test('the bar gives the pack 60 and the models the rest, never goes back, and resumes where it was paused', async () => {
  const { queue, tell, ask } = scripted()
  const { ended } = await ask('kokoro')
  queue.packProgress({ step: 'torch', text: 'PyTorch…', fraction: 0.5 })
  expect(queue.jobView('kokoro')).toMatchObject({ pct: 30, text: 'PyTorch…' })
  queue.modelProgress({ repo: 'check', state: 'progress', got: 0.5 * GB, total: GB })
  expect(queue.jobView('kokoro')).toMatchObject({ pct: 90, text: 'Downloading the listening check · 0.5 of 1.0 GB' })
  expect(tell).toHaveBeenCalledTimes(2)
  vi.advanceTimersByTime(400)
  queue.modelProgress({ repo: KOKORO, state: 'start' })
  expect(tell).toHaveBeenLastCalledWith('kokoro', expect.objectContaining({ pct: 90, text: 'Downloading the voice…' }))

  await queue.stopInstall('kokoro', 'pause')
  expect([await ended, queue.jobView('kokoro')?.state]).toEqual(['Stopped.', 'paused'])
  await ask('kokoro')
  queue.packProgress({ step: 'uv', text: 'Getting the installer…', fraction: 0.02 })
  expect(queue.jobView('kokoro')).toMatchObject({ state: 'downloading', pct: 90 })
})

test('a cancel throws half models away, whether it ran, waited or was paused', async () => {
  const { queue, runs, state, ask } = scripted()
  const asked = [await ask('kokoro'), await ask('storyteller'), await ask('qwen-0.6b')]
  await queue.stopInstall('storyteller', 'cancel')
  await queue.stopInstall('qwen-0.6b', 'pause')
  // Those that wait end at once.
  expect([await asked[1].ended, await asked[2].ended, queue.running()]).toEqual(['Stopped.', 'Stopped.', 'kokoro'])
  // Too early to end anything: it is carried out with the next step.
  await queue.stopInstall('kokoro', 'cancel')
  queue.modelProgress({ repo: KOKORO, state: 'progress', got: 1, total: 9 })
  expect(await Promise.all(asked.map(({ ended }) => ended))).toEqual(Array(3).fill('Stopped.'))
  await queue.stopInstall('qwen-0.6b', 'cancel')
  expect(state.cleared).toEqual(['storyteller', 'kokoro', 'qwen-0.6b'])
  expect([runs.length, ...state.cleared.map(queue.jobView)]).toEqual([1, null, null, null])
})

test('a stop never reaches the engine of a chapter that records', async () => {
  const { queue, runs, state, voices, ask } = scripted()
  const { ended } = await ask('kokoro')
  state.recording = true
  queue.modelProgress({ repo: KOKORO, state: 'start' })
  expect(await queue.stopInstall('kokoro', 'pause')).toMatchObject({
    ok: false,
    error: expect.stringMatching(/finish by itself\.$/),
  })
  runs[0].end()
  expect(await ended).toBe('done')
  expect([voices.cancel.mock.calls, voices.stop.mock.calls]).toEqual([[], []])
})

test('nothing starts while the suite quits', async () => {
  const { runs, state, ask } = scripted()
  state.quitting = true
  expect([await (await ask('kokoro')).ended, runs]).toEqual(['Stopped.', []])
})

test('after a restart a set-up goes on from where it was, and one that ended begins anew', async () => {
  const begun = new Map<string, number>()
  const before = scripted(begun)
  await before.ask('kokoro')
  before.queue.packProgress({ step: 'torch', text: 'The voice engine…', fraction: 1 })
  before.queue.modelProgress({ repo: KOKORO, state: 'progress', got: 1, total: 2 })
  expect(before.queue.jobView('kokoro')).toMatchObject({ pct: 70 })
  vi.advanceTimersByTime(400)
  before.queue.modelProgress({ repo: KOKORO, state: 'progress', got: 1, total: 2 })

  const { queue, runs, ask } = scripted(begun)
  const { ended } = await ask('kokoro')
  // The pack is there: what counts is the models alone.
  queue.modelProgress({ repo: KOKORO, state: 'progress', got: 1.2, total: 2 })
  expect(queue.jobView('kokoro')).toMatchObject({ pct: 70 })
  runs[0].end()
  await ended
  expect(begun.get('kokoro')).toBe(0)
})
