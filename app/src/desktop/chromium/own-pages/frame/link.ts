import { type FromOwn, LIVE, type ToOwn } from '../messages.ts'
import { fromParcel, toParcel } from '../parcel.ts'

/** Throws at once on data that can't cross. */
export type Send = (message: FromOwn) => void

/** The page's end of its connection. There is one for each document: when it ends, the document is past. */
export function connect(base: string, receive: (message: ToOwn) => void, ended: () => void) {
  const socket = new WebSocket(`ws://${location.host}${base}${LIVE}`)
  const early: ReturnType<typeof toParcel>[] = []
  const isOpen = () => socket.readyState === WebSocket.OPEN
  socket.binaryType = 'arraybuffer'
  socket.onopen = () => {
    for (const parcel of early.splice(0)) socket.send(parcel)
  }
  socket.onmessage = ({ data }) => receive(fromParcel(typeof data === 'string' ? data : new Uint8Array(data)) as ToOwn)
  socket.onclose = ended

  const send: Send = message => {
    const parcel = toParcel(message)
    if (isOpen()) socket.send(parcel)
    else if (socket.readyState === WebSocket.CONNECTING) early.push(parcel)
  }
  return { send, isOpen }
}
