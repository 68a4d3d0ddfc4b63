import { expect, vi } from 'vitest'

/** Everything waits for what it needs to see; this is only how long a very busy machine may take. */
export const soon = { timeout: 60_000, interval: 30 }

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 })

/** `expect.poll` with that patience. */
export const eventually = <Value>(read: () => Value) => expect.poll(read, soon)
