// The bridge's three ways to the main process, checked against its channels.

import type { Asked, Heard, Told } from '../host/channels.ts'

/** A page that the main process does not answer gets null. */
export const ask = <Channel extends keyof Asked>(channel: Channel, ...args: Parameters<Asked[Channel]>) =>
  desktop.request(channel, ...args)

/** A failure counts as no answer. */
export const askQuietly: typeof ask = (channel, ...args) => ask(channel, ...args).catch(() => null)

/** Dropped while the view closes. */
export function tell<Channel extends keyof Told>(channel: Channel, ...args: Told[Channel]) {
  try {
    desktop.send(channel, ...args)
  } catch {}
}

/** A listener that fails, the page's own too, still hears the next one. Answers the way to stop hearing. */
export const hear = (channel: keyof Heard, listener: (payload: unknown) => unknown) =>
  desktop.on(channel, payload => {
    try {
      listener(payload)
    } catch {}
  })
