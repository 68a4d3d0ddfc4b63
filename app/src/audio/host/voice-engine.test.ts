import { expect, test, vi } from 'vitest'
import { afterFailure, resumeQueue } from './voice-engine.ts'

test('the last run’s queue begins also without a voice engine or its books, so that the recorder tells what is missing', () => {
  const recorder = { jobs: [{ pid: 'p1' }], kick: vi.fn() }
  const project = () => {
    throw new Error('This audiobook project could not be read.')
  }
  const studio = { recorder, project }
  const host = {
    booted: { studio },
    engine: null,
    pack: { status: () => ({ python: null }) },
    ctx: { logger: console },
  }
  expect(resumeQueue(host as never)).toBe(true)
  expect(recorder.kick).toHaveBeenCalledOnce()
})

test.each([
  ['kokoro', false],
  ['service:openai', true],
])('with no voices set up, a queue for %s begins: %s', (engine, begins) => {
  const recorder = { jobs: [{ pid: 'p1' }], kick: vi.fn(), pause: vi.fn() }
  const studio = { recorder, project: () => ({ data: { settings: { engine } } }) }
  const pack = { status: () => ({ python: null }) }
  const host = { booted: { studio }, engine: null, pack, ctx: { logger: { log() {} } } }
  expect(resumeQueue(host as never)).toBe(begins)
  expect([recorder.kick, recorder.pause].map(({ mock }) => mock.calls)).toEqual(begins ? [[[]], []] : [[], [[true]]])
})

test.each([
  ['kokoro', true, [[true]]],
  // Paused for what the company refused.
  ['service:openai', true, []],
  ['kokoro', false, []],
])(
  'after a failure without voices, a queue for %s that is paused (%s) goes on once they are set up',
  (engine, paused, calls) => {
    const recorder = { jobs: [{ pid: 'p1' }], paused, pause: vi.fn() }
    const studio = { recorder, project: () => ({ data: { settings: { engine } } }) }
    const host = { booted: { studio }, engine: null, pack: { status: () => ({ python: null }) } }
    afterFailure(host as never)
    expect(recorder.pause.mock.calls).toEqual(calls)
  },
)
