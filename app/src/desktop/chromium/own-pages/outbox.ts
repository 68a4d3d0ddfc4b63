import { setImmediate as nextTurn } from 'node:timers/promises'
import type { WebSocket } from 'ws'

type Parcel = string | Uint8Array

/** Characters: a few milliseconds to turn into bytes. */
const SLICE = 256 * 1024

const isLong = (parcel: Parcel): parcel is string => typeof parcel === 'string' && parcel.length > SLICE

/** Sends parcels in their order. A long text goes a slice a turn, so that the main thread never stands still for it. */
export function outbox(socket: Pick<WebSocket, 'send'>) {
  /** The first is on its way. */
  const waiting: Parcel[] = []

  async function sendInSlices(text: string) {
    // This first wait may end before timers and sockets have had their turn.
    await nextTurn()
    for (let from = 0; from < text.length; ) {
      await nextTurn()
      // Never between the two halves of one character.
      const to = from + SLICE + ((text.codePointAt(from + SLICE - 1) ?? 0) > 0xffff ? 1 : 0)
      socket.send(Buffer.from(text.slice(from, to)), { binary: false, fin: to >= text.length })
      from = to
    }
  }

  async function sendWaiting() {
    for (; waiting.length; waiting.shift()) {
      if (isLong(waiting[0])) await sendInSlices(waiting[0])
      else socket.send(waiting[0])
    }
  }

  return (parcel: Parcel) => {
    if (waiting.push(parcel) === 1) void sendWaiting()
  }
}
