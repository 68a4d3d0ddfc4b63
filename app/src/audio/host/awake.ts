import type { Power } from '../../desktop/types.ts'

/** Keeps the computer from sleeping while a long job runs or a book records. */
export function keepAwake(power: Power) {
  const jobs = new Set<symbol>()
  let recording = false
  let paused = 0
  let blocker: number | null = null

  function follow() {
    if (jobs.size > paused || recording) {
      blocker ??= power.start('The audiobook studio is working')
      return
    }
    try {
      if (blocker !== null) power.stop(blocker)
    } catch {}
    blocker = null
  }

  return {
    async during<Made>(work: () => Made | Promise<Made>) {
      const job = Symbol()
      jobs.add(job)
      try {
        follow()
        return await work()
      } finally {
        jobs.delete(job)
        follow()
      }
    },
    /** How many of the long jobs wait for the person. */
    setPaused(count: number) {
      paused = count
      follow()
    },
    setRecording(on: boolean) {
      recording = on
      follow()
    },
    release() {
      jobs.clear()
      recording = false
      follow()
    },
  }
}

export type Awake = ReturnType<typeof keepAwake>
