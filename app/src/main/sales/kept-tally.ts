// The tally of a large ledger, kept beside it: reading all its lines takes seconds, and the list of titles would wait for
// that after every start. It holds nothing of its own: missing, broken or of another ledger, it is made again.

import { createHash } from 'node:crypto'
import { readFileSync, rmSync } from 'node:fs'
import { deserialize, serialize } from 'node:v8'
import { writeFileAtomic } from '../../common/files/atomic-file.ts'
import type { Tally } from './tally.ts'

/** Goes up with every change to what a tally holds. */
const VERSION = 1
const SEAL_BYTES = 20

/** A smaller ledger is read as fast. */
export const KEPT_FROM_LINES = 5000

/** Fits only these very bytes, written by this version for the ledger with this stamp. */
const sealOf = (stamp: string, body: Uint8Array) =>
  createHash('sha1').update(`${VERSION} ${stamp}\n`).update(body).digest()

export function keptTally(ledgerPath: string) {
  const file = `${ledgerPath}.sums`
  return {
    read(stamp: string): Tally | null {
      try {
        const bytes = readFileSync(file)
        const body = bytes.subarray(SEAL_BYTES)
        return sealOf(stamp, body).equals(bytes.subarray(0, SEAL_BYTES)) ? deserialize(body) : null
      } catch {
        return null
      }
    },

    keep(stamp: string, tally: Tally, lines: number) {
      try {
        if (lines < KEPT_FROM_LINES) return rmSync(file, { force: true })
        const body = serialize(tally)
        writeFileAtomic(file, Buffer.concat([sealOf(stamp, body), body]))
      } catch {
        // The next start reads the ledger instead.
      }
    },
  }
}
