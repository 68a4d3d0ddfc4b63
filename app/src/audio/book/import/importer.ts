import { closeSync, fstatSync, openSync, readSync } from 'node:fs'
import { basename } from 'node:path'
import { PersonError } from '../../../common/errors.ts'
import { startWorker } from '../../../common/worker.ts'
import { MAX_BYTES, tooLarge } from './failures.ts'
import { endingOf } from './kinds.ts'
import type { ReadJob, ReadReport } from './reader.worker.ts'
import type { ImportOptions, ImportResult } from './result.ts'

/** A broken or hostile file may keep its reader busy for ever; the longest real ones take a fraction of this. */
const LONGEST_MS = 5 * 60_000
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

/** Reads one book file. The file is taken in before the first wait; finding its chapters runs in a thread. */
export async function importFile(path: string, options: ImportOptions = {}): Promise<ImportResult> {
  const bytes = readWhole(path)
  const job: ReadJob = { bytes, name: basename(path), options: { keepShort: options.keepShort } }
  const worker = startWorker('audio/book/import/reader.worker.ts', {
    workerData: job,
    transferList: [bytes.buffer],
    resourceLimits: {
      maxOldGenerationSizeMb: 1024 + 16 * Math.ceil(bytes.length / MB),
      maxYoungGenerationSizeMb: 64,
    },
  })
  const unreadable = (cause: unknown) =>
    new PersonError('This file can’t be read. It may be damaged. Try another copy of the book.', {
      code: 'damaged',
      cause,
    })
  let timer: NodeJS.Timeout | undefined
  try {
    return await new Promise<ImportResult>((resolve, reject) => {
      timer = setTimeout(() => reject(unreadable('It took too long')), LONGEST_MS)
      worker.on('message', (report: ReadReport) => {
        if ('book' in report) resolve(report.book)
        else if ('sentence' in report) reject(new PersonError(report.sentence, { code: report.code }))
        else reject(unreadable(report.fault))
      })
      worker.on('error', error => reject(unreadable(error)))
      worker.on('exit', code => reject(unreadable(`The reader stopped (${code})`)))
    })
  } finally {
    clearTimeout(timer)
    await worker.terminate()
  }
}
