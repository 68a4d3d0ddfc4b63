import { availableParallelism } from 'node:os'
import { throwIfStopped } from '../../../common/errors.ts'

/** One core stays free for whatever else the person does. */
const MOST = Math.max(1, availableParallelism() - 1)

export interface Cores {
  signal: AbortSignal
  /** Whether something else needs the cores now; asked again before each piece of work. */
  isBusy?: () => boolean
}

/**
 * Works on a list, as many at a time as there are free cores, and gives what was made in the list's order. The first
 * failure ends the others, and is told once none of them is at work any more.
 */
export async function sideBySide<Item, Made>(
  items: readonly Item[],
  { signal, isBusy }: Cores,
  work: (item: Item, signal: AbortSignal, n: number) => Promise<Made>,
) {
  const failed = new AbortController()
  const ending = AbortSignal.any([signal, failed.signal])
  const all: Promise<Made>[] = []
  const running = new Set<Promise<Made>>()
  try {
    for (const [n, item] of items.entries()) {
      while (running.size >= (isBusy?.() ? 1 : MOST)) await Promise.race(running)
      throwIfStopped(signal)
      const one = work(item, ending, n).then(made => {
        running.delete(one)
        return made
      })
      all.push(one)
      running.add(one)
    }
    return await Promise.all(all)
  } catch (error) {
    failed.abort()
    await Promise.allSettled(all)
    throw error
  }
}
