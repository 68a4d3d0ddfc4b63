// The ledger's own thread: reading reports, and a file of up to 200,000 lines, would hold up every window.

import { parentPort, workerData } from 'node:worker_threads'
import { PersonError } from '../../common/errors.ts'
import { type LedgerJobs, ledgerJobs } from './jobs.ts'
import type { Tally } from './tally.ts'

export type JobName = Exclude<keyof LedgerJobs, 'tally'>

/** One job; without a name, the sums alone. */
export interface Ask {
  id: number
  job: JobName | null
  args: unknown[]
}

export type Answer =
  | { log: string }
  /** Comes before the reply whenever the ledger is another than when it was last told. */
  | { sums: { stamp: string; tally: Tally } }
  | { id: number; made: unknown }
  /** `sentence` is for the person; any other failure comes with its stack. */
  | { id: number; failed: string; sentence: boolean }

const port = parentPort!
const tell = (answer: Answer, handed: ArrayBuffer[] = []) => port.postMessage(answer, handed)
const jobs = ledgerJobs(String(workerData), message => tell({ log: message }))
let told: Tally | null = null

function tellSums() {
  const sums = jobs.tally()
  if (sums.tally !== told) tell({ sums })
  told = sums.tally
}

port.on('message', async ({ id, job, args }: Ask) => {
  try {
    const run = job && (jobs[job] as (...args: unknown[]) => unknown)
    const made = await run?.(...args)
    try {
      tellSums()
    } catch (error) {
      // What was asked is done and written; the sums can be asked for again.
      if (!job) throw error
    }
    tell({ id, made }, made instanceof Uint8Array ? [made.buffer as ArrayBuffer] : [])
  } catch (error) {
    const sentence = error instanceof PersonError
    tell({ id, failed: sentence ? error.message : String((error instanceof Error && error.stack) || error), sentence })
  }
})
