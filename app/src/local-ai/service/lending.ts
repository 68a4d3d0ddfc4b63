// Who has the writer. Every piece of work gets it here, in the order of asking: whoever asks for another writer, or for
// one that reads pictures, waits until those before are done, and nobody asks past them. So nothing ends another's
// loading or answer.

import { unlessStopped } from '../../common/time.ts'
import type { ServeOptions } from '../writing/serve.ts'
import type { Writer } from '../writing/text-launch.ts'
import { isReady } from './in-use.ts'
import type { Borrower, State } from './service-parts.ts'

/** A shorter load is no load to speak of. */
const LOAD_COUNTS_MS = 1_500

/** A piece of work that needs the writer, over all its tries. */
export interface Errand {
  readonly signal: AbortSignal
  /** The order of asking. */
  readonly turn: number
  /** Told when it has to wait for the writer. */
  readonly onLoading: () => void
  /** Spent on loading so far. */
  loadMs: number
}

let turns = 0

export const errand = (signal: AbortSignal, onLoading: () => void): Errand => ({
  signal,
  turn: ++turns,
  onLoading,
  loadMs: 0,
})

const holdersOf = ({ borrowers }: Pick<State, 'borrowers'>) => borrowers.filter(({ lend }) => !lend)

/** Whether somebody has the writer: it loads, or answers. */
export const isLent = (ai: Pick<State, 'borrowers' | 'text'>) => ai.text.busy > 0 || holdersOf(ai).length > 0

/** Whether this one can share the writer with those who have it. */
function fitsIn(ai: State, { writer }: Borrower) {
  const holders = holdersOf(ai)
  if (!holders.length) return true
  if (holders.some(holder => holder.writer.id !== writer.id)) return false
  const { _mmproj: reader } = writer
  return !reader || ai.text.mmproj === reader || holders.some(holder => holder.writer._mmproj === reader)
}

/** The writer as all who have it need it: loading it for one must not take the picture reader from another. */
function forAll(ai: State, writer: Writer): Writer {
  const reader = holdersOf(ai).find(holder => holder.writer._mmproj)?.writer._mmproj
  return reader ? { ...writer, _mmproj: reader } : writer
}

function lendOut(ai: State) {
  for (const borrower of ai.borrowers) {
    if (!borrower.lend) continue
    if (!fitsIn(ai, borrower)) return
    const { lend } = borrower
    borrower.lend = null
    lend()
  }
}

/** Gives the function that gives the writer back. */
async function borrow(ai: State, { turn, signal }: Errand, writer: Writer) {
  let lend = () => {}
  const lent = new Promise<void>(resolve => {
    lend = resolve
  })
  const borrower: Borrower = { turn, writer, lend }
  // One that comes back, as after a shortage of memory, has its old place.
  const later = ai.borrowers.findIndex(other => other.turn > turn)
  ai.borrowers.splice(later < 0 ? ai.borrowers.length : later, 0, borrower)
  const giveBack = () => {
    ai.borrowers.splice(ai.borrowers.indexOf(borrower), 1)
    lendOut(ai)
  }
  lendOut(ai)
  try {
    await unlessStopped(lent, signal)
  } catch (error) {
    giveBack()
    throw error
  }
  return giveBack
}

/**
 * Lends the writer to an errand: loaded, and with its picture reader when `_mmproj` names one. Null when the person took
 * it off this computer meanwhile. A shortage of memory rejects with the code 'memory'.
 */
export async function withWriter<Made>(
  ai: State,
  errand: Errand,
  writer: Writer,
  work: (options: ServeOptions) => Promise<Made>,
): Promise<Made | null> {
  const { signal, onLoading } = errand
  async function counted(load: Promise<void>, since = performance.now()) {
    // A Stop leaves the load to the next errand.
    await unlessStopped(load, signal)
    const ms = performance.now() - since
    if (ms >= LOAD_COUNTS_MS) errand.loadMs += ms
  }
  onLoading()
  if (!ai.text.proc && ai.beforeTextLoad)
    await counted(Promise.allSettled([Promise.resolve().then(ai.beforeTextLoad)]).then(() => {}))
  const giveBack = await borrow(ai, errand, writer)
  try {
    if (!isReady(ai, writer.id)) return null
    await counted(ai.text.ensure(forAll(ai, writer)))
    const reloading = (load: Promise<void>) => {
      onLoading()
      return counted(load)
    }
    return await work({ signal, reloading })
  } finally {
    giveBack()
  }
}
