// How work of the Local AI is stopped: by its caller, or by the shutdown.

import { throwIfStopped } from '../../common/errors.ts'
import type { State } from './service-parts.ts'

/** Runs work with one signal for both. `AbortSignal.any` would keep a note of every request until the suite quits. */
export async function stoppable<Made>(
  ai: State,
  signal: AbortSignal | undefined,
  work: (signal: AbortSignal) => Promise<Made>,
) {
  const sources = signal ? [signal, ai.closing.signal] : [ai.closing.signal]
  sources.forEach(throwIfStopped)
  const either = new AbortController()
  const stop = () => either.abort()
  for (const source of sources) source.addEventListener('abort', stop)
  try {
    return await work(either.signal)
  } finally {
    for (const source of sources) source.removeEventListener('abort', stop)
  }
}
