import type { Sender } from '../types.ts'
import type { ChannelTable } from './desk.ts'

type Handler = (sender: Sender, ...args: unknown[]) => unknown

export function createChannels(log: (error: unknown) => void): ChannelTable {
  const handlers = new Map<string, Handler>()
  const listeners = new Map<string, Set<Handler>>()
  const running = new Set<Promise<unknown>>()
  return {
    handle(channel, handler) {
      handlers.set(channel, handler)
      return () => {
        if (handlers.get(channel) === handler) handlers.delete(channel)
      }
    },
    on(channel, handler) {
      const set = listeners.get(channel) ?? new Set()
      listeners.set(channel, set.add(handler))
      return () => set.delete(handler)
    },
    request(sender, channel, args) {
      const handler = handlers.get(channel)
      const work = (async () => {
        if (!handler) throw new Error(`Nothing answers “${channel}”.`)
        return handler(sender, ...args)
      })()
      running.add(work)
      const end = () => running.delete(work)
      work.then(end, end)
      return work
    },
    settled: async () => void (await Promise.allSettled(running)),
    message(sender, channel, args) {
      for (const listener of listeners.get(channel) ?? []) {
        try {
          listener(sender, ...args)
        } catch (error) {
          log(error)
        }
      }
    },
  }
}
