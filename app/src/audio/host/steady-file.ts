// A new export of a book takes the place of its M4B. An upload under way must not become half of each.

import { open, stat } from 'node:fs/promises'
import { PersonError } from '../../common/errors.ts'

export const UPLOAD_STOPPED = 'The upload stopped. Try again.'

/** The file as it is now, to be sent piece by piece; null when it is not there. */
export async function steadyFile(path: string) {
  const look = () => stat(path).catch(() => null)
  const first = await look()
  if (!first?.isFile()) return null
  const { size, mtimeMs } = first

  /** Fails once the file is another one. */
  async function check() {
    const now = await look()
    if (now?.size !== size || now.mtimeMs !== mtimeMs) throw new PersonError(UPLOAD_STOPPED)
  }

  /** One piece is in memory at a time. */
  async function* pieces(length: number) {
    const file = await open(path)
    try {
      for (let from = 0; from < size; from += length) {
        const piece = Buffer.alloc(Math.min(length, size - from))
        const { bytesRead } = await file.read(piece, 0, piece.length, from)
        await check()
        if (bytesRead < piece.length) throw new PersonError(UPLOAD_STOPPED)
        yield piece
      }
    } finally {
      await file.close()
    }
  }

  return { size, check, pieces }
}

export type SteadyFile = NonNullable<Awaited<ReturnType<typeof steadyFile>>>
