// What the tests of this room share.

import { onTestFinished, vi } from 'vitest'
import { localAiForTest, type TestOptions } from './local-ai.fixture.ts'
import type { LocalAi, LocalAiEvents } from './types.ts'

/** A Local AI that ends with the test. */
export function start(options?: TestOptions) {
  const made = localAiForTest(options)
  onTestFinished(async () => {
    vi.useRealTimers()
    await made.end()
  })
  return made
}

/** The payloads of an event from now on. */
export function heard<Name extends keyof LocalAiEvents>(ai: LocalAi, name: Name) {
  const news: LocalAiEvents[Name][0][] = []
  ;(ai as NodeJS.EventEmitter).on(name, payload => news.push(payload))
  return news
}

/** The names of these events as they come. */
export function order(ai: LocalAi, ...names: (keyof LocalAiEvents)[]) {
  const told: string[] = []
  for (const name of names) ai.on(name, () => told.push(name))
  return told
}

/** Puts the calendar forward; timers and programs go on at their own pace. */
export function skip(ms: number) {
  const then = Date.now() + ms
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: then })
  vi.setSystemTime(then)
}

export const failureOf = (work: Promise<unknown>) =>
  work.then(
    () => null,
    (error: unknown) => error,
  )

export const STOPPED = { message: 'Stopped.', cancelled: true }
