import type { BridgeHost } from '../../bridge-types.ts'

type Handler = (...args: unknown[]) => void

/** What the main process says to any bridge. */
export type Reply =
  | { kind: 'answer'; id: number; value: unknown }
  | { kind: 'refusal'; id: number; message: string }
  | { kind: 'event'; channel: string; args: unknown[] }

/** A bridge's requests that wait for their answers, and its listeners. */
export function createRequests() {
  const asked = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>()
  const handlers = new Map<string, Handler[]>()
  const listenersOf = (channel: string) => handlers.get(channel) ?? []
  let last = 0

  const on: BridgeHost['on'] = (channel, handler) => {
    handlers.set(channel, [...listenersOf(channel), handler])
    return () => {
      const others = listenersOf(channel).filter(known => known !== handler)
      handlers.set(channel, others)
    }
  }

  return {
    on,
    /** `send` makes the request under the number it is given; when it throws, the request is rejected. */
    ask: (send: (id: number) => void) =>
      new Promise<unknown>((resolve, reject) => {
        send(++last)
        asked.set(last, { resolve, reject })
      }),
    hear(reply: Reply) {
      if (reply.kind === 'event') {
        for (const handler of listenersOf(reply.channel)) {
          try {
            handler(...reply.args)
          } catch (error) {
            reportError(error)
          }
        }
        return
      }
      if (reply.kind === 'answer') asked.get(reply.id)?.resolve(reply.value)
      else asked.get(reply.id)?.reject(new Error(reply.message))
      asked.delete(reply.id)
    },
  }
}
