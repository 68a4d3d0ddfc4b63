// Which words of a sentence a change touches: one new word among forty must not have to be searched for.

import { sharedAfter } from '../../../common/records/shared-words.ts'

export interface Run {
  text: string
  changed: boolean
}

/** Past this, the comparison would cost more than it shows. */
const MOST_PIECES = 400

const piecesOf = (text: string): string[] => text.match(/[\p{L}\p{M}\p{N}'’]+|\s+|./gsu) ?? []

function runsOf(pieces: string[], kept: Set<number>) {
  const runs: Run[] = []
  for (const [at, text] of pieces.entries()) {
    // A blank between two changed words belongs to the change.
    const bridges = !text.trim() && at > 0 && at + 1 < pieces.length && !kept.has(at - 1) && !kept.has(at + 1)
    const changed = bridges || !kept.has(at)
    const last = runs.at(-1)
    if (last?.changed === changed) last.text += text
    else runs.push({ text, changed })
  }
  return runs
}

/** Both texts in runs of what they share and what they don't. */
export function wordChanges(old: string, now: string): [old: Run[], now: Run[]] {
  const [a, b] = [old, now].map(piecesOf)
  if (Math.max(a.length, b.length) > MOST_PIECES)
    return [[{ text: old, changed: true }], [{ text: now, changed: true }]]
  const shared = sharedAfter(a, b, piece => (piece.trim() ? 3 : 1))

  const [keptOld, keptNow] = [new Set<number>(), new Set<number>()]
  for (let i = 0, j = 0; i < a.length && j < b.length; ) {
    if (a[i] === b[j]) {
      keptOld.add(i++)
      keptNow.add(j++)
    } else if (shared(i + 1, j) >= shared(i, j + 1)) i++
    else j++
  }
  return [runsOf(a, keptOld), runsOf(b, keptNow)]
}
