import { parentPort, workerData } from 'node:worker_threads'
import { PersonError } from '../../../common/errors.ts'
import { readBook } from './read-file.ts'
import type { ImportOptions, ImportResult } from './result.ts'

export interface ReadJob {
  bytes: Uint8Array
  name: string
  options: ImportOptions
}
/** An error loses its class on the way between threads: its sentence and code go alone. */
export type ReadReport = { book: ImportResult } | { sentence: string; code?: string } | { fault: unknown }

// The PDF reader leaves some failures of damaged files unheard; what it could read still counts.
process.on('unhandledRejection', () => {})

const { bytes, name, options } = workerData as ReadJob
const report: ReadReport = await readBook(bytes, name, options).then(
  book => ({ book }),
  error => (error instanceof PersonError ? { sentence: error.message, code: error.code } : { fault: error }),
)
parentPort?.postMessage(report)
