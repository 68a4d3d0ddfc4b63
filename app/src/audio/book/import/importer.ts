import { closeSync, fstatSync, openSync, readSync } from 'node:fs'
import { basename } from 'node:path'
import { PersonError } from '../../../common/errors.ts'
import { thread } from '../../../common/thread.ts'
import { MAX_BYTES, tooLarge } from './failures.ts'
import { endingOf } from './kinds.ts'
import type { Jobs } from './reader.worker.ts'
import type { ImportOptions, ImportResult } from './result.ts'

/** A broken or hostile file may keep its reader busy for ever; the longest real ones take a fraction of this. */
const LONGEST_MS = 5 * 60_000
/** A few lines of a PDF can ask for work without end, so it gets its time by its size. */
const PDF_MS = 6000
const PDF_MS_PER_MB = 120_000
const MB = 1024 * 1024

/** A file whole, in memory of its own that can be handed to a thread. */
function readWhole(path: string) {
  let file: number
  try {
    file = openSync(path, 'r')
  } catch (cause) {
    throw new PersonError('This file can’t be opened. It may have been moved, or another program may be using it.', {
      code: 'no_file',
      cause,
    })
  }
  try {
    const stat = fstatSync(file)
    if (!stat.isFile()) throw new PersonError('That is not a file. Choose the book’s file itself.', { code: 'no_file' })
    if (stat.size > MAX_BYTES) throw tooLarge()
    endingOf(path)
    const bytes = new Uint8Array(stat.size)
    let filled = 0
    for (let read = -1; read !== 0 && filled < bytes.length; filled += read)
      read = readSync(file, bytes, filled, bytes.length - filled, null)
    return bytes.subarray(0, filled)
  } finally {
    closeSync(file)
  }
}

async function readApart(bytes: Uint8Array<ArrayBuffer>, name: string, { signal, ...options }: FileOptions) {
  const size = bytes.length / MB
  const reader = thread<Jobs>('audio/book/import/reader.worker.ts', {
    // Long enough for a second job to find what the first has loaded.
    restMs: 100,
    limits: { maxOldGenerationSizeMb: 1024 + 16 * Math.ceil(size), maxYoungGenerationSizeMb: 64 },
  })
  const file = { bytes, name, options }
  const how = { signal, transfer: [bytes.buffer] }
  if (endingOf(name) !== '.pdf') return reader.run('read', file, { ...how, limitMs: LONGEST_MS })
  await reader.run('loadPdfReader', null, { signal })
  return reader.run('readPdf', file, { ...how, limitMs: Math.min(LONGEST_MS, PDF_MS + PDF_MS_PER_MB * size) })
}

export interface FileOptions extends ImportOptions {
  signal?: AbortSignal
}

/** Reads one book file. The file is taken in before the first wait; finding its chapters runs in a thread. */
export async function importFile(path: string, options: FileOptions = {}): Promise<ImportResult> {
  return readApart(readWhole(path), basename(path), options).catch(cause => {
    if (cause instanceof PersonError) throw cause
    throw new PersonError('This file can’t be read. It may be damaged. Try another copy of the book.', {
      code: 'damaged',
      cause,
    })
  })
}
