// Hears, once, from the person's own browser that a sign-in there succeeded. It lives on this computer's loopback
// address for a few minutes and answers nothing but that one address.

import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

export type SignInEnd =
  | { ok: true; grant: string }
  | { ok: false; failed: true }
  | { ok: false; cancelled: true }
  | { ok: false; expired: true }

export interface ListenOptions {
  /** The site's id for this sign-in, when it is known at start. */
  rid?: string
  /** Trades the grant; true when the person is signed in. */
  redeem: (grant: string) => Promise<boolean>
  /** Where the browser is sent on to. */
  doneUrl: (ok: boolean) => string
  timeoutMs?: number
}

export interface Listener {
  port: number
  /** Settles once. */
  done: Promise<SignInEnd>
  setRid(rid: unknown): void
  close(): void
}

const LIFE = 10 * 60_000
/** Long enough for the last redirect to reach the browser. */
const LINGER = 200

const isRid = (value: unknown): value is string => typeof value === 'string' && /^[0-9a-f]{24}$/.test(value)

function readRequest({ method, url = '' }: IncomingMessage) {
  const base = 'http://127.0.0.1'
  if (method !== 'GET' || !URL.canParse(url, base)) return null
  const { pathname, searchParams } = new URL(url, base)
  const grant = (searchParams.get('grant') ?? '').toLowerCase()
  if (pathname !== '/xt-signin' || !/^[0-9a-f]{64}$/.test(grant)) return null
  return { rid: searchParams.get('r') ?? '', grant }
}

export async function listen({ rid, redeem, doneUrl, timeoutMs = LIFE }: ListenOptions): Promise<Listener> {
  let wanted = isRid(rid) ? rid : ''
  let isBusy = false
  let isEnded = false
  let settle: (end: SignInEnd) => void = () => {}
  const done = new Promise<SignInEnd>(resolve => {
    settle = resolve
  })

  async function answer(request: IncomingMessage, response: ServerResponse) {
    const asked = readRequest(request)
    if (!asked || !wanted || asked.rid !== wanted || isEnded || isBusy) {
      response.writeHead(404, { 'Content-Type': 'text/plain; charset=utf-8', 'Cache-Control': 'no-store' })
      response.end('Not found')
      return
    }
    isBusy = true
    const ok = await redeem(asked.grant).catch(() => false)
    response.writeHead(302, {
      Location: doneUrl(ok),
      'Cache-Control': 'no-store',
      'Referrer-Policy': 'no-referrer',
    })
    response.end()
    isBusy = false
    end(ok ? { ok: true, grant: asked.grant } : { ok: false, failed: true })
  }

  const server = createServer((request, response) => void answer(request, response))
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(0, '127.0.0.1', resolve)
  })
  server.on('error', () => {})

  function end(how: SignInEnd) {
    if (isEnded) return
    isEnded = true
    clearTimeout(timer)
    settle(how)
    setTimeout(() => {
      server.close()
      server.closeAllConnections()
    }, LINGER).unref()
  }
  const timer = setTimeout(() => end({ ok: false, expired: true }), timeoutMs)
  timer.unref()

  return {
    port: (server.address() as AddressInfo).port,
    done,
    setRid(value) {
      if (isRid(value)) wanted = value
    },
    close: () => end({ ok: false, cancelled: true }),
  }
}
