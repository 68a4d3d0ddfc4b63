import type { Engines } from '../frame/page-state.ts'
import { A } from '../kit/lib.ts'

let reading: Promise<Engines | null> | null = null

/** The voice engines as they are now: whoever changes them empties the page's copy. Null when they can't be read. */
export async function enginesNow() {
  if (A.state.engines) return A.state.engines
  reading ??= A.call('voice.engines')
    .catch(() => null)
    .finally(() => (reading = null))
  A.state.engines = await reading
  return A.state.engines
}
