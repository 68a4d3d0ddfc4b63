// The one job that may be under way, and the threads that do the backup's work on the disk.

import { thread } from '../../common/thread.ts'
import type { Context } from '../context.ts'
import type { Jobs } from './backup.worker.ts'
import type { Running } from './types.ts'

/** Long enough for a run to follow the choice of its folder, and one book the last. */
const REST_MS = 15_000

export interface BackupJob {
  running: Running
  /** Ends it after the file in hand: when the suite quits, and a run also when the person says so. */
  stop: AbortController
  isRun: boolean
  ended: Promise<void>
}

/** For a worker. One that was ended instead would write no manifest and leave half a file. */
export function sharedStop(signal: AbortSignal) {
  const stop = new Int32Array(new SharedArrayBuffer(4))
  const end = () => Atomics.store(stop, 0, 1)
  if (signal.aborted) end()
  signal.addEventListener('abort', end)
  return stop
}

export function backupWork(ctx: Context) {
  let job: BackupJob | null = null

  function tell(news: Partial<Running>) {
    if (job) ctx.send('backup', { type: 'progress', ...Object.assign(job.running, news) })
  }

  return {
    /** One lane for the job, one for those who look meanwhile. */
    disk: thread<Jobs>('main/backup/backup.worker.ts', { lanes: 2, restMs: REST_MS }),
    job: () => job,
    tell,
    warn: (words: string) => ctx.logger.log('warn', 'backup', words),

    /** The caller has seen, with no wait since, that no job is under way. */
    async asJob<Made>(running: Running, isRun: boolean, work: (signal: AbortSignal) => Promise<Made>) {
      let end = () => {}
      const ended = new Promise<void>(resolve => {
        end = resolve
      })
      job = { running, isRun, stop: new AbortController(), ended }
      try {
        tell({})
        return await work(job.stop.signal)
      } finally {
        job = null
        end()
        ctx.send('backup', { type: 'done' })
      }
    },
  }
}

export type Work = ReturnType<typeof backupWork>
