import { expect } from 'vitest'

/** `expect.poll` with the patience that a busy machine needs. */
export const eventually = <Value>(read: () => Value) => expect.poll(read, { timeout: 20_000, interval: 30 })
