import { Worker, type WorkerOptions } from 'node:worker_threads'
import { workerScript } from './places.ts'

/** Starts one of the suite's `*.worker.ts` files, named from `app/src`, in a thread of its own. */
export function startWorker(name: string, options: WorkerOptions = {}) {
  const { file, execArgv } = workerScript(name)
  return new Worker(file, { ...options, execArgv })
}
