// A worker's side of thread.ts.

import { parentPort, type TransferListItem } from 'node:worker_threads'
import { messageOf, PersonError } from './errors.ts'

/** Every job's second argument. */
export interface Job<Progress = never> {
  /** Reaches the caller's `onProgress`, in order and before the result. */
  progress(progress: Progress): void
  /** Buffers of the result that go to the caller without a copy. */
  handOver(...buffers: TransferListItem[]): void
}

export interface Ask {
  name: string
  input: unknown
}

/** An error loses its class and its fields on the way between threads, so they go apart. */
export interface Failure {
  /** The message is a sentence for the person. */
  told: boolean
  name: string
  message: string
  stack?: string
  fields: Record<string, string | number | boolean>
}

export type Report = { progress: unknown } | { made: unknown } | { failed: Failure }

const isPlain = ([, value]: [string, unknown]) => ['string', 'number', 'boolean'].includes(typeof value)

function failureOf(thrown: unknown): Failure {
  const error = thrown instanceof Error ? thrown : new Error(messageOf(thrown))
  const { name, message, stack } = error
  const fields = Object.fromEntries(Object.entries(error).filter(isPlain))
  return { told: error instanceof PersonError, name, message, stack, fields }
}

/** Answers the jobs of this worker, one at a time. */
export function serve(jobs: Record<string, (input: never, job: Job<unknown>) => unknown>) {
  const tell = (report: Report, transfer?: TransferListItem[]) => parentPort?.postMessage(report, transfer)
  parentPort?.on('message', async ({ name, input }: Ask) => {
    const handed: TransferListItem[] = []
    const job: Job<unknown> = {
      progress: progress => tell({ progress }),
      handOver: (...buffers) => void handed.push(...buffers),
    }
    try {
      tell({ made: await jobs[name](input as never, job) }, handed)
    } catch (error) {
      tell({ failed: failureOf(error) })
    }
  })
}
