import type { BridgeHost } from '../../bridge-types.ts'
import { replaceChoosers } from './choosers.ts'
import { createMembrane, sayHello } from './membrane.ts'
import type { DiskFile, FromWorld, Setup } from './messages.ts'
import { reportPage } from './reports.ts'
import { keepStyles, stillCaret } from './styles.ts'
import { showTitles } from './tooltips.ts'
import { openTransport } from './transport.ts'

// Runs first in every document, in the suite's own world: makes the `desktop` that bridges see, and tells the main
// process what the window that shows this page has to know.

declare const desktopSetup: Setup

interface SchemeAnswer {
  status: number
  headers: Record<string, string>
  body: Uint8Array<ArrayBuffer> | null
}

const isMain = window === window.top
const asked = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>()
const handlers = new Map<string, ((...args: unknown[]) => void)[]>()
const files = new Map<string, string>()
const fileKey = (file: { name: string; size: number }, modified: number) =>
  `${file.size}:${Math.floor(modified)}:${file.name}`

const send = openTransport(desktopSetup.carrier, message => {
  switch (message.kind) {
    case 'answer':
      asked.get(message.id)?.resolve(message.value)
      asked.delete(message.id)
      return
    case 'refusal':
      asked.get(message.id)?.reject(new Error(message.message))
      asked.delete(message.id)
      return
    case 'event':
      for (const handler of handlers.get(message.channel) ?? []) {
        try {
          handler(...message.args)
        } catch (error) {
          reportError(error)
        }
      }
      return
    case 'files':
      for (const file of message.files as DiskFile[]) files.set(fileKey(file, file.modified), file.path)
  }
})

let last = 0
const ask = (make: (id: number) => FromWorld) =>
  new Promise<unknown>((resolve, reject) => {
    const id = ++last
    asked.set(id, { resolve, reject })
    try {
      send(make(id))
    } catch (error) {
      asked.delete(id)
      reject(error as Error)
    }
  })

const node = document.implementation.createHTMLDocument('').createElement('a')
const membrane = createMembrane(node, 'bridge', () => {})
sayHello(node)
membrane.expose('', {
  schemes: desktopSetup.schemes,
  fetch: (address: string, method: string, headers: Record<string, string>) =>
    ask(id => ({ kind: 'scheme', id, address, method, headers })) as Promise<SchemeAnswer>,
  copied: (text: string, html: string) => send({ kind: 'copy', text: String(text), html: String(html) }),
})

const { bridge } = desktopSetup
if (isMain && bridge) {
  const here = location.href.split('#')[0]
  const host: BridgeHost = {
    platform: desktopSetup.platform,
    args: bridge.args,
    // What was worked out for another document is nothing for this one.
    start: bridge.address === here ? bridge.start : {},
    expose: (name, members) => membrane.expose(name, members),
    request: (channel, ...args) => ask(id => ({ kind: 'request', id, channel, args, address: location.href })),
    send: (channel, ...args) => {
      try {
        send({ kind: 'send', channel, args, address: location.href })
      } catch (error) {
        reportError(error)
      }
    },
    on(channel, handler) {
      handlers.set(channel, [...(handlers.get(channel) ?? []), handler])
      return () =>
        void handlers.set(
          channel,
          (handlers.get(channel) ?? []).filter(known => known !== handler),
        )
    },
    pathFor: file => files.get(fileKey(file, file.lastModified)) ?? '',
  }
  Object.defineProperty(globalThis, 'desktop', { value: Object.freeze(host) })
  keepStyles()
}
Object.assign(globalThis, {
  desktopFailed: (error: unknown) =>
    send({ kind: 'error', message: error instanceof Error ? `${error.stack}` : `${error}` }),
})
send({ kind: 'hello', address: location.href, main: isMain })
reportPage(send, isMain)
replaceChoosers()
showTitles()
stillCaret()
