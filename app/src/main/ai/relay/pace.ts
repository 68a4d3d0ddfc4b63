// How long the relay waits between two check-ins.

export const FAST_MS = 2_000
export const IDLE_MS = 6_000
export const OTHER_ROUTE_MS = 30_000
export const NOTHING_MS = 3 * 60_000
export const FAST_FOR_MS = 3 * 60_000
export const POKE_FAST_MS = 45_000
const LONGEST_BACK_OFF_MS = 60_000

export interface Standing {
  /** Check-ins in a row that failed. */
  failures: number
  route: string
  /** A writer or a picture model to offer. */
  hasSomething: boolean
  /** Milliseconds since a request was taken, and since a press was accepted. */
  sinceRequest: number
  sincePress: number
}

export function nextDelay({ failures, route, hasSomething, sinceRequest, sincePress }: Standing) {
  if (failures) return Math.min(LONGEST_BACK_OFF_MS, FAST_MS * 2 ** Math.min(failures, 5))
  if (route !== 'local') return hasSomething ? OTHER_ROUTE_MS : NOTHING_MS
  return sinceRequest < FAST_FOR_MS || sincePress < POKE_FAST_MS ? FAST_MS : IDLE_MS
}
