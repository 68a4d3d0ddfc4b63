import { PersonError } from '../../common/errors.ts'
import { thread } from '../../common/thread.ts'
import { type LedgerJobs, ledgerJobs } from './jobs.ts'
import { keptTally } from './kept-tally.ts'
import { type Log, NOT_READ, stampOf } from './ledger.ts'
import type { JobName, Jobs, News } from './ledger.worker.ts'
import type { Tally } from './tally.ts'

/** The thread goes when nothing was asked for so long, and the ledger's lines with it. */
const REST_MS = 60_000
/** The largest honest report takes seconds. All changes wait for the one that is being read. */
const READING_MS = 120_000

type Made<Job extends JobName> = Awaited<ReturnType<LedgerJobs[Job]>>

/** Bytes with a buffer of their own are handed over, for copying 30 MB would stop every window. */
const ownBuffer = (value: unknown) =>
  value instanceof Uint8Array && value.buffer instanceof ArrayBuffer && value.length === value.buffer.byteLength
    ? [value.buffer]
    : []

/** The ledger's lines live in a thread of their own; here stay the sums. */
export function ledgerThread(file: string, log: Log) {
  const jobs = thread<Jobs>('main/sales/ledger.worker.ts', { data: file, restMs: REST_MS })
  let sums: { stamp: string; tally: Tally } | null = null
  let waiting = 0

  function onProgress(news: News) {
    if ('log' in news) log(news.log)
    else sums = news.sums
  }

  function counted<Made>(job: Promise<Made>) {
    waiting++
    return job.finally(() => waiting--)
  }

  /** Whether the sums at hand, or failing those the ones kept on disk, are of the ledger as it is. */
  function isCurrent() {
    try {
      const stamp = stampOf(file)
      if (sums?.stamp === stamp) return true
      const tally = keptTally(file).read(stamp)
      if (tally) sums = { stamp, tally }
      return !!tally
    } catch (cause) {
      throw new PersonError(NOT_READ, { cause, retry: true })
    }
  }

  return {
    /** Bytes among the arguments are gone here afterwards. */
    run: <Job extends JobName>(name: Job, ...args: Parameters<LedgerJobs[Job]>) =>
      counted(
        jobs.run(
          'work',
          { name, args },
          {
            onProgress,
            transfer: args.flatMap(ownBuffer),
            limitMs: name === 'bringIn' ? READING_MS : undefined,
          },
        ),
      ) as Promise<Made<Job>>,

    /** Has the sums at hand before `tally` is asked. */
    async ready() {
      if (!isCurrent()) await counted(jobs.run('sums', null, { onProgress }))
    },

    /**
     * The sums' material, at once. When nobody waited for `ready`, the ledger is read here and now. While a job runs the
     * last sums hold: the file may already be the next one.
     */
    tally() {
      const holds = (sums && waiting) || isCurrent()
      if (!holds || !sums) sums = ledgerJobs(file, log).tally()
      return sums.tally
    },
  }
}
