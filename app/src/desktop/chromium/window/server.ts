import { randomBytes, timingSafeEqual } from 'node:crypto'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'

/** Who may look: every address holds a place of its own, a key that works once, and then a cookie of that place only. */
interface Entry {
  key: string | null
  cookie: string | null
}

export interface ServerParts {
  /** Answers a file of the page, named as the page names it; null when there is none. */
  file(name: string): Promise<{ type: string; body: Uint8Array } | null>
  socket(socket: WebSocket, place: string): void
  upload(request: IncomingMessage, about: URLSearchParams): Promise<{ status: number; text: string }>
}

export interface WindowServer {
  /** A fresh address whose key works once. */
  newAddress(): string
  /** Whether somebody already used the address's key. */
  isSpent(address: string): boolean
  close(): Promise<void>
}

const COOKIE = 'qf-window'
/** Pictures are pasted in one message. */
const LARGEST_MESSAGE = 128 * 1024 * 1024

const secret = () => randomBytes(24).toString('base64url')

function same(a: string, b: string) {
  const left = Buffer.from(a)
  const right = Buffer.from(b)
  return left.length === right.length && timingSafeEqual(left, right)
}

const cookiesOf = (request: IncomingMessage) =>
  (request.headers.cookie ?? '')
    .split(';')
    .map(part => part.trim())
    .filter(part => part.startsWith(`${COOKIE}=`))
    .map(part => part.slice(COOKIE.length + 1))

const SPENT = `<!doctype html><meta charset="utf-8"><title>Quillane Forge</title>
<body style="font:15px/1.5 system-ui;display:grid;place-content:center;height:90vh;margin:0 24px;text-align:center">
<p>This address does not open the window.<br>Each one works once, in one browser: take the newest that Quillane Forge printed.</p>`

/** Serves the window's page on the loopback address, at any free port, to whoever holds a key. */
export async function startWindowServer(parts: ServerParts): Promise<WindowServer> {
  const entries = new Map<string, Entry>()
  const sockets = new WebSocketServer({ noServer: true, perMessageDeflate: false, maxPayload: LARGEST_MESSAGE })
  let hosts: string[] = []

  /** A name of somebody else's that leads here (DNS rebinding) is refused, and so is a page of another origin. */
  function isOurs(request: IncomingMessage, needsOrigin: boolean) {
    const { host, origin } = request.headers
    if (!host || !hosts.includes(host)) return false
    return origin === undefined ? !needsOrigin : origin === `http://${host}`
  }

  function knows(request: IncomingMessage, entry: Entry | undefined): entry is Entry {
    const expected = entry?.cookie
    return !!expected && cookiesOf(request).some(value => same(value, expected))
  }

  function parse(request: IncomingMessage) {
    const url = new URL(request.url ?? '/', 'http://window')
    const [, place = '', name = ''] = /^\/([\w-]+)\/(.*)$/.exec(url.pathname) ?? []
    return { url, place, name, entry: entries.get(place) }
  }

  const refuse = (response: ServerResponse) => {
    response.writeHead(403, { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' })
    response.end(SPENT)
  }

  async function answer(request: IncomingMessage, response: ServerResponse) {
    if (!isOurs(request, request.method !== 'GET')) return refuse(response)
    const { url, place, name, entry } = parse(request)
    const key = url.searchParams.get('key')
    if (entry?.key && key !== null && name === '' && request.method === 'GET' && same(key, entry.key)) {
      entry.key = null
      entry.cookie = secret()
      const cookie = `${COOKIE}=${entry.cookie}; Path=/${place}/; HttpOnly; SameSite=Lax`
      response.writeHead(303, { location: `/${place}/`, 'set-cookie': cookie, 'cache-control': 'no-store' })
      return response.end()
    }
    if (!knows(request, entry)) return refuse(response)
    if (request.method === 'POST' && name === 'upload') {
      const { status, text } = await parts.upload(request, url.searchParams)
      // The rest of a refused upload is not read to its end.
      response.writeHead(status, { 'content-type': 'text/plain; charset=utf-8', connection: 'close' })
      return response.end(text)
    }
    const file = request.method === 'GET' ? await parts.file(name || 'index.html') : null
    if (!file) {
      response.writeHead(404)
      return response.end()
    }
    response.writeHead(200, {
      'content-type': file.type,
      'cache-control': 'no-cache',
      'x-content-type-options': 'nosniff',
      'referrer-policy': 'no-referrer',
      'cross-origin-opener-policy': 'same-origin',
      'cross-origin-resource-policy': 'same-origin',
      'content-security-policy': [
        "default-src 'none'",
        "script-src 'self'",
        "style-src 'self'",
        "font-src 'self'",
        "img-src 'self'",
        `connect-src 'self' ws://${request.headers.host}`,
        "base-uri 'none'",
        "form-action 'none'",
        "frame-ancestors 'none'",
      ].join('; '),
    })
    response.end(file.body)
  }

  const server = createServer((request, response) => {
    answer(request, response).catch(error => {
      console.error('The window could not answer its page:', error)
      if (!response.headersSent) response.writeHead(500)
      response.end()
    })
  })
  // Files of any size are dropped into the window.
  server.requestTimeout = 0
  server.on('upgrade', (request: IncomingMessage, socket: Duplex, head: Buffer) => {
    const { place, name, entry } = parse(request)
    if (!isOurs(request, true) || name !== 'live' || !knows(request, entry)) {
      return socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n')
    }
    sockets.handleUpgrade(request, socket, head, client => parts.socket(client, place))
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(0, '127.0.0.1', resolve)
  })
  const listening = server.address()
  const port = typeof listening === 'object' && listening ? listening.port : 0
  hosts = [`127.0.0.1:${port}`, `localhost:${port}`]

  const placeOf = (address: string) => new URL(address).pathname.split('/')[1]
  return {
    newAddress() {
      const place = randomBytes(12).toString('base64url')
      const key = secret()
      entries.set(place, { key, cookie: null })
      return `http://127.0.0.1:${port}/${place}/?key=${key}`
    },
    isSpent: address => entries.get(placeOf(address))?.key === null,
    async close() {
      for (const client of sockets.clients) client.terminate()
      server.closeAllConnections()
      await new Promise<void>(resolve => server.close(() => resolve()))
    },
  }
}
