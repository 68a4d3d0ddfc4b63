// The one job that may be under way, and the threads that do the backup's work on the disk.

import { thread } from '../../common/thread.ts'
import type { Context } from '../context.ts'
import type { Jobs } from './backup.worker.ts'
import type { Running } from './types.ts'

/** Long enough for a run to follow the choice of its folder, and one book the last. */
const REST_MS = 15_000

export interface BackupJob {
  running: Running
  stop: AbortController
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
    async asJob<Made>(running: Running, work: (signal: AbortSignal) => Promise<Made>) {
      job = { running, stop: new AbortController() }
      try {
        tell({})
        return await work(job.stop.signal)
      } finally {
        job = null
        ctx.send('backup', { type: 'done' })
      }
    },
  }
}

export type Work = ReturnType<typeof backupWork>
