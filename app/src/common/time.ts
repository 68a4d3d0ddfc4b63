import { stopped } from './errors.ts'

/** Rejects with `stopped()` as soon as the signal fires. */
export function sleep(ms: number, signal?: AbortSignal) {
  return new Promise<void>((resolve, reject) => {
    if (signal?.aborted) return reject(stopped())
    const stop = () => {
      clearTimeout(timer)
      reject(stopped())
    }
    const timer = setTimeout(() => {
      signal?.removeEventListener('abort', stop)
      resolve()
    }, ms)
    signal?.addEventListener('abort', stop, { once: true })
  })
}

/**
 * What the work ends in, or after `ms` what `late` answers or throws (without it, undefined). The work itself goes on,
 * and a failure of it that comes late is dropped.
 */
export function inTime<Made, Late = undefined>(work: Made | Promise<Made>, ms: number, late?: () => Late) {
  let timer: ReturnType<typeof setTimeout>
  const limit = new Promise<void>(resolve => {
    timer = setTimeout(resolve, ms)
  }).then(() => late?.() as Late)
  return Promise.race([work, limit]).finally(() => clearTimeout(timer))
}

/** Waits for work that takes no signal, but not beyond a Stop. The work goes on; a late failure of it is dropped. */
export function unlessStopped<Made>(work: Promise<Made>, signal: AbortSignal) {
  return new Promise<Made>((resolve, reject) => {
    const stop = () => reject(stopped())
    if (signal.aborted) stop()
    signal.addEventListener('abort', stop)
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', stop))
  })
}
