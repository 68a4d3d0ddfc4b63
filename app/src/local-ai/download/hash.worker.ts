import { createHash } from 'node:crypto'
import { open } from 'node:fs/promises'
import { serve } from '../../common/thread-jobs.ts'
import { MIB } from '../units.ts'

async function sha256(path: string) {
  const hash = createHash('sha256')
  const file = await open(path, 'r')
  try {
    // The next piece is read while this one is reckoned.
    const read = (buffer: Buffer<ArrayBuffer>) => file.read(buffer, 0, buffer.length, null)
    let next = read(Buffer.allocUnsafeSlow(MIB))
    let spare = Buffer.allocUnsafeSlow(MIB)
    for (;;) {
      const { bytesRead, buffer } = await next
      if (!bytesRead) break
      next = read(spare)
      hash.update(buffer.subarray(0, bytesRead))
      spare = buffer
    }
  } finally {
    await file.close()
  }
  return hash.digest('hex')
}

const jobs = { sha256 }

export type Jobs = typeof jobs
serve(jobs)
