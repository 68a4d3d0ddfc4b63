import type { Worker } from 'node:worker_threads'
import { PersonError } from '../../common/errors.ts'
import { startWorker } from '../../common/worker.ts'
import { type LedgerJobs, ledgerJobs } from './jobs.ts'
import { type Log, NOT_READ, stampOf } from './ledger.ts'
import type { Answer, Ask, JobName } from './ledger.worker.ts'
import type { Tally } from './tally.ts'

/** The thread goes when nothing was asked for so long, and the ledger's lines with it. */
const REST_MS = 60_000

type Made<Job extends JobName> = Awaited<ReturnType<LedgerJobs[Job]>>

/** Bytes with a buffer of their own are handed over, for copying 30 MB would stop every window. */
const ownBuffer = (value: unknown) =>
  value instanceof Uint8Array && value.buffer instanceof ArrayBuffer && value.length === value.buffer.byteLength
    ? [value.buffer]
    : []

/** The ledger's lines live in a thread of their own; here stay the sums. */
export function ledgerThread(file: string, log: Log) {
  let worker: Worker | null = null
  let rest: NodeJS.Timeout | undefined
  let sums: { stamp: string; tally: Tally } | null = null
  let last = 0
  const waiting = new Map<number, { resolve: (made: unknown) => void; reject: (error: Error) => void }>()

  function start() {
    const started = startWorker('main/sales/ledger.worker.ts', { workerData: file })
    started.on('message', (answer: Answer) => {
      if ('log' in answer) return log(answer.log)
      if ('sums' in answer) {
        sums = answer.sums
        return
      }
      const asked = waiting.get(answer.id)
      settle(answer.id)
      if ('made' in answer) asked?.resolve(answer.made)
      else asked?.reject(answer.sentence ? new PersonError(answer.failed) : new Error(answer.failed))
    })
    const end = (error: Error) => {
      if (worker !== started) return
      worker = null
      for (const [id, { reject }] of [...waiting]) {
        settle(id)
        reject(error)
      }
    }
    started.on('error', end)
    started.on('exit', code => end(new Error(`The ledger's thread ended (${code}).`)))
    return started
  }

  function settle(id: number) {
    waiting.delete(id)
    if (waiting.size) return
    worker?.unref()
    clearTimeout(rest)
    rest = setTimeout(() => {
      const resting = worker
      worker = null
      void resting?.terminate()
    }, REST_MS)
    rest.unref()
  }

  function ask(job: JobName | null, args: unknown[]) {
    return new Promise<unknown>((resolve, reject) => {
      clearTimeout(rest)
      worker ??= start()
      worker.ref()
      const id = ++last
      waiting.set(id, { resolve, reject })
      worker.postMessage({ id, job, args } satisfies Ask, args.flatMap(ownBuffer))
    })
  }

  function isCurrent() {
    try {
      return sums?.stamp === stampOf(file)
    } catch (cause) {
      throw new PersonError(NOT_READ, { cause, retry: true })
    }
  }

  return {
    /** Bytes among the arguments are gone here afterwards. */
    run: <Job extends JobName>(job: Job, ...args: Parameters<LedgerJobs[Job]>) => ask(job, args) as Promise<Made<Job>>,

    /** Has the sums at hand before `tally` is asked. */
    async ready() {
      if (!isCurrent()) await ask(null, [])
    },

    /**
     * The sums' material, at once. When nobody waited for `ready`, the ledger is read here and now. While a job runs the
     * last sums hold: the file may already be the next one.
     */
    tally() {
      if (!sums || (!waiting.size && !isCurrent())) sums = ledgerJobs(file, log).tally()
      return sums.tally
    },
  }
}

export type LedgerThread = ReturnType<typeof ledgerThread>
