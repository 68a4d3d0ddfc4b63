import { mkdtempSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { removeFolder } from '../../../test/remove-folder.ts'
import type { Page, PageEvents, PageOptions, View } from '../page-types.ts'
import type { Desktop } from '../types.ts'
import { assemble, type HostOptions } from './host.ts'
import type { WindowHost, Windows } from './window-host.ts'

// For tests of the half that runs pages: the real host with windows that nobody sees.

export interface Unseen {
  desktop: Desktop
  host: WindowHost
  folder: string
  errors: unknown[]
  /** What the save question answers, and what it was asked. */
  save: { answer: string | null; asked: unknown[] }
  page(options?: PageOptions): Page
  stop(): Promise<void>
}

export function unseenWindows(
  save: Unseen['save'] = { answer: null, asked: [] },
  seen: (host: WindowHost) => void = () => {},
) {
  return (host: WindowHost): Windows => {
    seen(host)
    const missing = () => {
      throw new Error('There are no windows here.')
    }
    return {
      createWindow: missing,
      createView(options): View {
        const page = host.makePage(options)
        let bounds = { x: 0, y: 0, width: 0, height: 0 }
        return {
          page,
          setBounds: rect => {
            bounds = rect
          },
          bounds: () => bounds,
          setVisible: () => {},
          keepZoomKeys: () => {},
          isVisible: () => true,
          setBackground: () => {},
          close: () => host.closePage(page),
        }
      },
      all: () => [],
      windowOf: () => null,
      focusPage: () => {},
      hasFocus: () => false,
      isWatched: () => false,
      processIds: () => [],
      readClipboard: async () => null,
      dialogs: {
        open: async () => null,
        async save(_parent, options) {
          save.asked.push(options)
          return save.answer
        },
        message: async (_parent, { buttons }) => buttons.length - 1,
        error: async () => {},
      },
      menu: { setApplicationMenu: () => {}, popUp: () => {}, share: () => false },
      notices: { supported: () => false, show: () => {} },
      clipboard: { write: async () => {}, writeText: async () => {}, writePicture: async () => {} },
      screen: { primary: missing, nearest: missing },
      open: async () => 'http://127.0.0.1/',
      close: async () => {},
    }
  }
}

/** A running desktop in a folder of its own; `prepare` has its turn before the app is ready. */
export async function startUnseen(
  prepare: (desktop: Desktop) => void = () => {},
  options: HostOptions = {},
  at?: string,
) {
  const folder = at ?? mkdtempSync(join(tmpdir(), 'pages-'))
  const errors: unknown[] = []
  const save: Unseen['save'] = { answer: null, asked: [] }
  let host!: WindowHost
  let ended = () => {}
  const exited = new Promise<void>(resolve => {
    ended = resolve
  })
  const desktop = assemble(
    unseenWindows(save, made => {
      host = made
    }),
    { argv: [], log: error => errors.push(error), exit: () => ended(), ...options },
  )
  desktop.app.setPath('userData', folder)
  prepare(desktop)
  if (!(await desktop.app.lock())) throw new Error('The folder is in use.')
  await desktop.app.whenReady()
  const made: Unseen = {
    desktop,
    host,
    folder,
    errors,
    save,
    page: (pageOptions = {}) => desktop.createView(pageOptions).page,
    async stop() {
      desktop.app.quit()
      await exited
      if (!at) await removeFolder(folder)
    },
  }
  return made
}

export const next = <Name extends keyof PageEvents>(page: Page, name: Name) =>
  new Promise<PageEvents[Name]>(resolve => page.once(name, (...args) => resolve(args)))

type Answer = (request: IncomingMessage, response: ServerResponse, body: Buffer) => void

/** A small web site: each path answers with its own function, or with a page of HTML. */
export async function site(paths: Record<string, string | Answer>) {
  const seen: { path: string; method: string; headers: IncomingMessage['headers']; body: Buffer }[] = []
  const server = createServer((request, response) => {
    const chunks: Buffer[] = []
    request.on('data', chunk => chunks.push(chunk))
    request.on('end', () => {
      const path = (request.url ?? '').split('?')[0]
      const body = Buffer.concat(chunks)
      seen.push({ path, method: request.method ?? '', headers: request.headers, body })
      const answer = paths[path]
      if (typeof answer === 'function') return answer(request, response, body)
      response.writeHead(answer === undefined ? 404 : 200, { 'content-type': 'text/html; charset=utf-8' })
      response.end(answer ?? 'Nothing here')
    })
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  return {
    at: (path: string, host = '127.0.0.1') => `http://${host}:${(server.address() as AddressInfo).port}${path}`,
    seen,
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}
