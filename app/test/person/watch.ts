import type { Page, WebSocket } from 'playwright-core'
import { recordOf } from '../../src/common/values.ts'
import { fromParcel } from '../../src/desktop/chromium/own-pages/parcel.ts'

export interface Troubles {
  /** What the window's page and the own pages threw or wrote to the console as an error, breaches of policy too. */
  errors: string[]
  /** Requests of own pages that were rejected, as "shell: covers.list: Unknown: covers.list". */
  refused: string[]
}

const HARMLESS = [
  // The browser leaves `autofocus` alone in a frame; the desktop does it in its place.
  /^Blocked autofocusing/,
  // The window of a suite that has ended, as in a restart.
  /^(?=.*qf\.localhost).*net::ERR_CONNECTION_/,
]

function watchRequests(socket: WebSocket, { refused }: Troubles) {
  const { hostname, pathname } = new URL(socket.url())
  if (!pathname.endsWith('/~live')) return
  const asked = new Map<unknown, string>()
  socket.on('framesent', ({ payload }) => {
    const { kind, id, channel, args } = recordOf(fromParcel(payload))
    if (kind === 'request')
      asked.set(id, String(String(channel).endsWith(':call') && Array.isArray(args) ? args[0] : channel))
  })
  socket.on('framereceived', ({ payload }) => {
    const { kind, id, message } = recordOf(fromParcel(payload))
    if (kind === 'refusal') refused.push(`${hostname.split('.')[0]}: ${asked.get(id)}: ${message}`)
    asked.delete(id)
  })
}

export function watchWindow(window: Page, troubles: Troubles) {
  window.on('pageerror', error => troubles.errors.push(error.stack ?? error.message))
  window.on('console', message => {
    const line = `${message.text()} (${message.location().url})`
    if (message.type() === 'error' && !HARMLESS.some(known => known.test(line))) troubles.errors.push(line)
  })
  window.on('websocket', socket => watchRequests(socket, troubles))
}
