import { setImmediate as nextTurn } from 'node:timers/promises'

const SLICE_MS = 10

let lastTurn = Promise.resolve()

/** A turn of the main thread that no other caller shares: side by side, their slices would add up. */
export function ownTurn() {
  lastTurn = lastTurn.then(() => nextTurn())
  return lastTurn
}

/** Goes through a list as it is now, letting the windows and the recording have their turn every few milliseconds. */
export async function* inSlices<Item>(items: Iterable<Item>) {
  let since = performance.now()
  for (const item of [...items]) {
    if (performance.now() - since > SLICE_MS) {
      await ownTurn()
      since = performance.now()
    }
    yield item
  }
}
