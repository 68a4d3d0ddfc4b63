// The ledger's own thread: reading reports, and a file of up to 200,000 lines, would hold up every window.

import { workerData } from 'node:worker_threads'
import { type Job, serve } from '../../common/thread-jobs.ts'
import { type LedgerJobs, ledgerJobs } from './jobs.ts'
import type { Tally } from './tally.ts'

export type JobName = Exclude<keyof LedgerJobs, 'tally'>

/** The sums come before a job's result whenever the ledger is another than when it was last told. */
export type News = { log: string } | { sums: { stamp: string; tally: Tally } }

let running: Job<News>
let told: Tally | null = null
const ledger = ledgerJobs(String(workerData), log => running.progress({ log }))

function tellSums() {
  const sums = ledger.tally()
  if (sums.tally !== told) running.progress({ sums })
  told = sums.tally
}

const jobs = {
  sums(_: null, job: Job<News>) {
    running = job
    tellSums()
  },

  async work({ name, args }: { name: JobName; args: unknown[] }, job: Job<News>) {
    running = job
    const made = await (ledger[name] as (...args: unknown[]) => unknown)(...args)
    try {
      tellSums()
    } catch {
      // What was asked is done and written; the sums can be asked for again.
    }
    if (made instanceof Uint8Array && made.buffer instanceof ArrayBuffer) job.handOver(made.buffer)
    return made
  },
}

export type Jobs = typeof jobs
serve(jobs)
