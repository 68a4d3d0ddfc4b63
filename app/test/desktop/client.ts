// An HTTP client with a cookie jar, as a partition has one. It reaches this computer only.

import { readFileSync } from 'node:fs'
import { Agent, fetch, type RequestInit } from 'undici'
import type { Cookie, FetchOptions } from '../../src/desktop/types.ts'

export interface Jar {
  all(): Cookie[]
  for(address: string): Cookie[]
  put(cookie: Cookie): void
  remove(address: string, name: string): void
  clear(): void
}

const covers = (cookie: Cookie, url: URL) =>
  cookie.domain === url.hostname &&
  (!cookie.secure || url.protocol === 'https:') &&
  (cookie.path === '/' || url.pathname === cookie.path || url.pathname.startsWith(`${cookie.path}/`))

export function cookieJar(changed: (cookie: Cookie, removed: boolean) => void = () => {}): Jar {
  let held: Cookie[] = []
  const drop = (which: (cookie: Cookie) => boolean) => {
    const gone = held.filter(which)
    held = held.filter(cookie => !which(cookie))
    for (const cookie of gone) changed(cookie, true)
  }
  const live = () => held.filter(cookie => cookie.expires === undefined || cookie.expires > Date.now() / 1000)
  return {
    all: live,
    for: address => live().filter(cookie => covers(cookie, new URL(address))),
    put(cookie) {
      drop(old => old.name === cookie.name && old.domain === cookie.domain && old.path === cookie.path)
      if (cookie.expires !== undefined && cookie.expires <= Date.now() / 1000) return
      held.push(cookie)
      changed(cookie, false)
    },
    remove: (address, name) => drop(cookie => cookie.name === name && covers(cookie, new URL(address))),
    clear: () => drop(() => true),
  }
}

function readCookie(line: string, url: URL): Cookie {
  const [pair = '', ...rest] = line.split(';').map(part => part.trim())
  const at = pair.indexOf('=')
  const attributes = new Map(
    rest.map(part => {
      const [name = '', ...value] = part.split('=')
      return [name.toLowerCase(), value.join('=')]
    }),
  )
  const age = attributes.get('max-age')
  const date = attributes.get('expires')
  const expires = age !== undefined ? Date.now() / 1000 + Number(age) : date ? Date.parse(date) / 1000 : undefined
  return {
    name: pair.slice(0, at),
    value: pair.slice(at + 1),
    domain: url.hostname,
    path: attributes.get('path') || '/',
    secure: attributes.has('secure'),
    ...(expires === undefined ? {} : { expires }),
  }
}

let agent: Agent | null = null

/** Trusts the certificate of the local services, when a run has one. */
function localAgent() {
  const file = process.env.QF_TEST_CERT
  agent ??= new Agent({ connect: file ? { ca: readFileSync(file) } : {} })
  return agent
}

const LOCAL = new Set(['localhost', '127.0.0.1', '[::1]'])

/** Follows redirects itself, so that every answer's cookies are kept and the next request sends them. */
export async function request(jar: Jar | null, agentName: string, address: string, options: FetchOptions = {}) {
  let url = new URL(address)
  let { method = 'GET', body, redirect = 'follow' } = options
  for (let hop = 0; hop < 20; hop++) {
    if (!LOCAL.has(url.hostname)) throw new TypeError(`fetch failed: ${url.hostname} is not on this computer`)
    const headers = new Headers(options.headers)
    if (!headers.has('user-agent')) headers.set('user-agent', agentName)
    const cookies = (options.credentials !== 'omit' && jar?.for(url.href)) || []
    if (cookies.length) headers.set('cookie', cookies.map(({ name, value }) => `${name}=${value}`).join('; '))
    const init = { method, body, headers, signal: options.signal, redirect: 'manual', dispatcher: localAgent() }
    const answer = await fetch(url.href, { ...init, duplex: 'half' } as unknown as RequestInit)
    for (const line of answer.headers.getSetCookie()) jar?.put(readCookie(line, url))
    const next = answer.status >= 300 && answer.status < 400 ? answer.headers.get('location') : null
    if (!next || redirect === 'manual') return answer as unknown as Response
    if (redirect === 'error') throw new TypeError('fetch failed: unexpected redirect')
    await answer.body?.cancel()
    url = new URL(next, url)
    if (answer.status === 303 || (method === 'POST' && answer.status < 303)) {
      method = 'GET'
      body = undefined
    }
  }
  throw new TypeError('fetch failed: redirect count exceeded')
}
