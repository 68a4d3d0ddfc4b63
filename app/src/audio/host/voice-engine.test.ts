import { expect, test, vi } from 'vitest'
import { resumeQueue } from './voice-engine.ts'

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
  // A pause would outlast the voices' set-up.
  expect([recorder.kick, recorder.pause].map(({ mock }) => mock.calls.length)).toEqual([begins ? 1 : 0, 0])
})
