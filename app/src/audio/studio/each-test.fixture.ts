import { onTestFinished } from 'vitest'
import { makeStudio } from './studio.fixture.ts'

/** A studio that goes when the running test ends. */
export function testStudio(...options: Parameters<typeof makeStudio>) {
  const made = makeStudio(...options)
  onTestFinished(made.remove)
  return made
}

/** Sentences that stay a line each, a paragraph each. */
export const sentences = (count: number, about = 'boat') =>
  Array.from(
    { length: count },
    (_, n) => `The ${about} came in ${'very '.repeat(n % 4)}late on evening ${n + 1} again.`,
  ).join('\n\n')

/** Settings with which a test's recording and joining take the least time. */
export const PLAIN = { pace: 'off', autoFix: false } as const

/** What a scripted AI waits on until the test lets it go, or its question is taken back. */
export function gate() {
  let open = () => {}
  const opened = new Promise<void>(resolve => {
    open = resolve
  })
  const pass = (signal?: AbortSignal) =>
    new Promise<void>((resolve, reject) => {
      signal?.addEventListener('abort', () => reject(signal.reason))
      opened.then(resolve)
    })
  return { open, pass }
}
