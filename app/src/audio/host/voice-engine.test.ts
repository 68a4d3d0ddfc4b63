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
