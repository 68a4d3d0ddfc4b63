import type { FileHandle } from 'node:fs/promises'
import { MIB } from '../units.ts'

/** Held in memory at most while the disk is busy. */
const LIMIT = 4 * MIB

/**
 * Appends to a file while the next pieces are on their way: each is written at once, and what comes in meanwhile goes
 * out together. A failure comes out of the next call, and nothing is written after it: the file never has a hole.
 */
export function appender(file: Pick<FileHandle, 'appendFile'>) {
  let held: Uint8Array[] = []
  let bytes = 0
  let writing: Promise<void> | null = null
  let failed: { error: unknown } | null = null

  async function write() {
    try {
      while (held.length) {
        const pieces = held
        held = []
        bytes = 0
        await file.appendFile(pieces.length > 1 ? Buffer.concat(pieces) : pieces[0])
      }
    } catch (error) {
      failed = { error }
    }
    writing = null
  }

  async function end() {
    await writing
    if (failed) throw failed.error
  }

  return {
    /** Waits only when the disk falls behind. */
    async add(piece: Uint8Array) {
      if (failed) throw failed.error
      held.push(piece)
      bytes += piece.length
      writing ??= write()
      if (bytes > LIMIT) await end()
    },
    /** Once everything is written. */
    end,
  }
}
