import { threadId } from 'node:worker_threads'
import { PersonError } from './errors.ts'
import { type Job, serve } from './thread-jobs.ts'

const jobs = {
  count(to: number, job: Job<number>) {
    for (let n = 1; n <= to; n++) job.progress(n)
    return threadId
  },
  refuse() {
    throw new PersonError('There is no room.', { code: 'full', retry: true })
  },
  spin(_: null, job: Job<'begun'>) {
    job.progress('begun')
    for (;;);
  },
  leave: () => process.exit(3),
}

export type Jobs = typeof jobs
serve(jobs)
