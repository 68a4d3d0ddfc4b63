import type { WebSocket } from 'ws'
import { messageOf } from '../../../common/errors.ts'
import { inTime } from '../../../common/time.ts'
import type { Sender } from '../../types.ts'
import type { Desk } from '../desk.ts'
import type { FromOwn, ToOwn } from './messages.ts'
import { outbox } from './outbox.ts'
import { fromParcel, toParcel } from './parcel.ts'
import { readFromOwn } from './read.ts'

/** How long a page that is about to go may take to save. */
const MOMENT_MS = 2000

export type News = Exclude<FromOwn, { kind: 'request' | 'send' | 'saved' }>

/** The main process's end of one document's connection. */
export interface Connection {
  send(message: ToOwn): void
  /** Tells the document that it may be about to go; settles when it has saved, is gone, or takes too long. */
  lastWords(): Promise<void>
  close(): void
}

export interface Listener {
  hear(news: News): void
  closed(): void
}

/** Whatever comes over the socket comes from `sender`: a message can't say otherwise. */
export function connectDocument(desk: Desk, socket: WebSocket, sender: Sender, listener: Listener): Connection {
  let saving: Promise<void> | null = null
  let saved = () => {}

  const post = outbox(socket)
  const put = (message: ToOwn) => post(toParcel(message))
  const refuse = (error: unknown) =>
    desk.log(new Error(`${sender.address} said something that can’t be used: ${messageOf(error)}`))

  async function answer({ id, channel, args }: Extract<FromOwn, { kind: 'request' }>) {
    try {
      put({ kind: 'answer', id, value: await desk.channels.request(sender, channel, args) })
    } catch (error) {
      put({ kind: 'refusal', id, message: messageOf(error) })
    }
  }

  function receive(message: FromOwn) {
    if (message.kind === 'request') void answer(message)
    else if (message.kind === 'send') desk.channels.message(sender, message.channel, message.args)
    else if (message.kind === 'saved') saved()
    else listener.hear(message)
  }

  socket.on('message', (data: Buffer, isBinary) => {
    try {
      receive(readFromOwn(fromParcel(isBinary ? data : data.toString())))
    } catch (error) {
      refuse(error)
    }
  })
  socket.on('error', refuse)
  socket.once('close', () => {
    saved()
    listener.closed()
  })

  return {
    send(message) {
      try {
        put(message)
      } catch (error) {
        desk.log(error)
      }
    },
    lastWords() {
      saving ??= inTime(
        new Promise<void>(resolve => {
          saved = resolve
          put({ kind: 'closing' })
        }),
        MOMENT_MS,
      ).then(() => {
        saving = null
      })
      return saving
    },
    close: () => socket.close(),
  }
}
