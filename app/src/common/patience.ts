// Long work waits for what passes by itself: a connection that is gone, a service that is busy.

import type { ErrorFlags } from './errors.ts'

/** Before the second try, the third and so on; the last one stays. */
export const AGAIN_MS: readonly number[] = [5_000, 15_000, 30_000, 60_000]

/** A line may be down for a night; a service that stays busy for an hour has another reason. */
export const PATIENCE_MS = { offline: 6 * 3_600_000, busy: 3_600_000 }

/** What the same request may well succeed without in a while; null for any other failure. */
export function disturbance(error: unknown): keyof typeof PATIENCE_MS | null {
  const { code, retry } = (error ?? {}) as ErrorFlags & { code?: unknown }
  if (code === 'offline') return 'offline'
  return retry === true ? 'busy' : null
}
