import { serve } from '../../../common/thread-jobs.ts'
import { withinMemory } from './memory-limit.ts'
import { readBook } from './read-file.ts'
import type { ImportOptions } from './result.ts'

// The PDF reader leaves some failures of damaged files unheard; what it could read still counts.
process.on('unhandledRejection', () => {})

interface BookFile {
  bytes: Uint8Array
  name: string
  options: ImportOptions
}

const jobs = {
  read: ({ bytes, name, options }: BookFile) => readBook(bytes, name, options),
  /** A job of its own, as the time it takes is not the file's. */
  loadPdfReader: async (_: null) => void (await (await import('./pdf/pdf.ts')).loadPdfReader()),
  readPdf: ({ bytes, name, options }: BookFile) => withinMemory(bytes.length, () => readBook(bytes, name, options)),
}

export type Jobs = typeof jobs
serve(jobs)
