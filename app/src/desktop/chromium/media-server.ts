import { randomBytes } from 'node:crypto'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { Page, SchemeHandler } from '../page-types.ts'
import { answerScheme } from './scheme-answer.ts'

export interface MediaServer {
  /** The origin that a page's content policy has to know. */
  origin(): Promise<string>
  /** Where the engine's player reads a scheme's address piece by piece. */
  place(address: string, handler: SchemeHandler, page: Page | null): Promise<string>
  /** The page is gone, and with it every address it was given. */
  forget(page: Page): void
  close(): void
}

/**
 * The engine's player only seeks in what comes over HTTP, so sound of the suite's own schemes reaches it from the
 * loopback address. Every file has a name of its own that can't be guessed.
 */
export function createMediaServer(log: (error: unknown) => void): MediaServer {
  const files = new Map<string, { address: string; handler: SchemeHandler; page: Page | null }>()
  const names = new Map<string, string>()
  let started: Promise<string> | null = null

  async function answer(request: IncomingMessage, response: ServerResponse) {
    const file = files.get(request.url ?? '')
    if (!file || (request.method !== 'GET' && request.method !== 'HEAD')) {
      response.writeHead(404).end()
      return
    }
    const headers = Object.fromEntries(Object.entries(request.headers).map(([name, value]) => [name, String(value)]))
    const {
      status,
      headers: answered,
      body,
    } = await answerScheme(file.handler, {
      method: request.method,
      address: file.address,
      headers,
      page: file.page,
    })
    response.writeHead(status, { ...answered, 'cross-origin-resource-policy': 'cross-origin' })
    if (!body || request.method === 'HEAD') response.end()
    else if (body instanceof Uint8Array) response.end(body)
    // The player breaks off whenever it has enough.
    else await pipeline(body instanceof Readable ? body : Readable.fromWeb(body as never), response).catch(() => {})
  }

  const server = createServer((request, response) => {
    answer(request, response).catch(error => {
      log(error)
      if (!response.headersSent) response.writeHead(500)
      response.end()
    })
  })
  server.unref()

  const origin = () =>
    (started ??= new Promise((resolve, reject) => {
      server.once('error', reject)
      server.listen(0, '127.0.0.1', () => resolve(`http://127.0.0.1:${(server.address() as AddressInfo).port}`))
    }))

  return {
    origin,
    async place(address, handler, page) {
      const key = `${page?.id ?? ''} ${address}`
      const name = names.get(key) ?? `/${randomBytes(24).toString('hex')}`
      names.set(key, name)
      files.set(name, { address, handler, page })
      return (await origin()) + name
    },
    forget(page) {
      for (const [key, name] of names) {
        if (files.get(name)?.page !== page) continue
        names.delete(key)
        files.delete(name)
      }
    },
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}
