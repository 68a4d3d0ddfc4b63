// The site app token: what the suite's own background work shows the studio site. Only a page of the signed-in site
// can ask for one, so a hidden page does. It is sent from a jar that never holds a cookie, since the site ignores a
// token that comes together with its own cookies.

import { messageOf } from '../../common/errors.ts'
import { isRecord, stringOf } from '../../common/values.ts'
import type { Desktop, Partition, Window } from '../../desktop/types.ts'
import { PAGES, SITE, SITE_TOKEN } from '../core/config.ts'
import { isSiteOrigin } from '../core/link-policy.ts'
import type { log } from '../core/logger.ts'
import type { Secrets, Slot } from '../core/secrets.ts'
import { answerOrPage, type Json } from '../core/service-calls.ts'

export interface AccountOptions {
  desktop: Desktop
  secrets: Secrets
  /** This install's id. */
  appId: string
  logger?: { log: typeof log }
  /** Name of the partition whose pages are the site's. */
  partition: string
  ua: { shell: string; write: string; audio: string }
  device?: string
}

export interface SiteReply {
  /** 0: nothing answered. */
  status: number
  /** Null when the body is not JSON. */
  json: Json | null
  /** A page came instead, as while the site is looked after: with a good status, too, it has taken nothing. */
  isPage?: boolean
}

export interface SiteCall {
  /** An object goes as JSON, form fields as a form. */
  body?: Json | URLSearchParams | FormData
  /** Sent unchanged; the caller names its content type. */
  raw?: string | Uint8Array | ReadableStream<Uint8Array>
  headers?: Record<string, string>
  method?: string
  timeoutMs?: number
  /** Ends the request; it is then answered like one that nobody took. */
  signal?: AbortSignal
  userAgent?: string
  /** Without the app token: the site is not told whose suite asks. */
  nameless?: true
}

const AI = '/api/desktop-ai.php'
const PAIRING_LIMIT = 30_000
/** After a failed pairing a refused token stays refused this long. */
const PAIRING_PAUSE = 120_000
const NO_LIBRARY = 'Can’t reach the Quillane Forge library. Check your connection, then try again.'

export const tokenForm = (prefix: string) => new RegExp(`^${prefix}[A-Za-z0-9_-]{20,}$`)

/** A partition of its own that drops each cookie as it comes, and sends none: another call may start before it is dropped. */
export function cookielessJar(desktop: Desktop, name: string, userAgent: string, address: string): Partition {
  const jar = desktop.partition(name)
  jar.setUserAgent(userAgent)
  jar.on('cookie-changed', (cookie, removed) => {
    if (!removed) jar.removeCookie(address, cookie.name).catch(() => {})
  })
  return { ...jar, fetch: (to, options) => jar.fetch(to, { ...options, credentials: 'omit' }) }
}

const end = (window: Window | null) => {
  if (window && !window.isDestroyed()) window.destroy()
}

/** Runs in the site's own page: the request needs the page's cookies and its anti-forgery token. */
const pairingScript = (appId: string) => `(async () => {
  const csrf = document.body.getAttribute('data-xt-csrf') || ''
  if (!csrf) return { ok: false, why: 'no csrf' }
  const answer = await fetch('${AI}?action=pair', {
    method: 'POST',
    credentials: 'same-origin',
    headers: { 'Content-Type': 'application/json', Accept: 'application/json' },
    body: JSON.stringify({ app_id: ${JSON.stringify(appId)}, csrf_token: csrf }),
  })
  const body = await answer.json().catch(() => null) || {}
  return { ok: answer.ok && !!body.success, status: answer.status, token: body.token, error: body.error }
})()`

export class SiteAccount {
  readonly desktop: Desktop
  readonly secrets: Secrets
  readonly appId: string
  readonly logger: { log: typeof log }
  readonly partition: string
  readonly ua: AccountOptions['ua']
  readonly siteToken: Slot
  readonly apiSession: Partition
  pairing: Promise<boolean> | null = null
  pairFailedAt = 0
  #pairingWindow: Window | null = null

  constructor({ desktop, secrets, appId, logger = { log() {} }, partition, ua }: AccountOptions) {
    this.desktop = desktop
    this.secrets = secrets
    this.appId = appId
    this.logger = logger
    this.partition = partition
    this.ua = ua
    this.siteToken = secrets.slot('site', tokenForm(SITE_TOKEN))
    this.apiSession = cookielessJar(desktop, 'qf-site-api', ua.write, SITE)
  }

  hasSiteToken() {
    return this.siteToken.get() !== ''
  }

  /** The one door for site calls with the token. */
  async api(pathname: string, call: SiteCall = {}): Promise<SiteReply> {
    const { body, raw, method, timeoutMs = 30_000, signal, userAgent } = call
    const form = body instanceof URLSearchParams || body instanceof FormData
    const token = !call.nameless && this.siteToken.get()
    const limit = AbortSignal.timeout(timeoutMs)
    // Node 20 forgets a limit that nobody but `AbortSignal.any` listens to.
    limit.addEventListener('abort', () => {})
    try {
      // A second try may find the next person's token.
      signal?.throwIfAborted()
      const answer = await this.apiSession.fetch(SITE + pathname, {
        method: method ?? (body || raw !== undefined ? 'POST' : 'GET'),
        headers: {
          Accept: 'application/json',
          ...(body && !form && raw === undefined && { 'Content-Type': 'application/json' }),
          ...(userAgent && { 'User-Agent': userAgent }),
          ...call.headers,
          ...(token && { Authorization: `Bearer ${token}` }),
        },
        body: raw ?? (form ? body : body && JSON.stringify(body)),
        cache: 'no-store',
        signal: signal ? AbortSignal.any([signal, limit]) : limit,
      })
      return { status: answer.status, ...(await answerOrPage(answer)) }
    } catch {
      return { status: 0, json: { success: false, error: NO_LIBRARY, offline: true } }
    }
  }

  /** The site's AI standing. A refused token is renewed once. */
  async status() {
    const ask = () => this.api(`${AI}?action=status`)
    const answer = await ask()
    const refused = answer.status === 401 || (answer.status === 403 && answer.json?.success === false)
    if (!refused || Date.now() - this.pairFailedAt < PAIRING_PAUSE) return answer
    const paired = await this.ensurePaired(true)
    this.pairFailedAt = paired ? 0 : Date.now()
    return paired ? ask() : answer
  }

  setRoute(route: string, extra: Json = {}) {
    return this.api(`${AI}?action=route`, { body: { route, ...extra } })
  }

  follow() {
    return this.api(`${AI}?action=follow`, { body: {} })
  }

  providers() {
    return this.api(`${AI}?action=providers`)
  }

  testKey(provider: string, apiKey: string, model = '') {
    return this.api('/api/test-api-key.php', { body: { provider, api_key: apiKey, model } })
  }

  saveKey(provider: string, apiKey: string) {
    return this.api('/api/manage-api-keys.php', { body: { action: 'save_key', provider, api_key: apiKey } })
  }

  unpair() {
    return this.api(`${AI}?action=unpair`, { body: {}, timeoutMs: 5_000 })
  }

  /** Whether a token is held at the end; `force` asks for a new one. */
  async ensurePaired(force = false) {
    if (!force && this.hasSiteToken()) return true
    if (force && !this.pairing) this.siteToken.clear()
    return this.pair()
  }

  /** One pairing at a time: whoever asks meanwhile shares its result. */
  pair() {
    if (this.pairing) return this.pairing
    const pairing = this.pairOnce().finally(() => {
      if (this.pairing === pairing) this.pairing = null
    })
    this.pairing = pairing
    return pairing
  }

  async pairOnce() {
    let window: Window | null = null
    let timer: NodeJS.Timeout | undefined
    const limit = new Promise<false>(resolve => {
      timer = setTimeout(() => {
        this.logger.log('warn', 'account', 'Pairing took too long; giving up for now.')
        end(window)
        resolve(false)
      }, PAIRING_LIMIT)
      timer.unref()
    })
    const paired = this.pairInWindow(made => {
      window = made
      this.#pairingWindow = made
    })
    try {
      return await Promise.race([paired, limit])
    } finally {
      clearTimeout(timer)
    }
  }

  async pairInWindow(onWindow: (window: Window) => void) {
    let window: Window | null = null
    try {
      window = this.desktop.createWindow({
        width: 800,
        height: 600,
        title: '',
        background: '#ffffff',
        show: false,
        page: { partition: this.desktop.partition(this.partition) },
      })
      onWindow(window)
      const page = window.page!
      page.setUserAgent(this.ua.write)
      await page.load(SITE + PAGES.write.account)
      // Anywhere else a page could hand over a token of its own, and the person's keys would be saved under it.
      const address = page.address()
      if (!isSiteOrigin(address) || new URL(address).pathname.endsWith('/login')) return false
      const answer = await page.runScript(pairingScript(this.appId))
      // Signed out meanwhile, or given up: the token is nobody's.
      if (window.isDestroyed()) return false
      return this.#takeToken(isRecord(answer) ? answer : {})
    } catch (error) {
      if (!window?.isDestroyed()) this.logger.log('warn', 'account', `Pairing failed: ${messageOf(error)}`)
      return false
    } finally {
      end(window)
    }
  }

  /** A pairing under way was the last person's: its token must not reach the next one. */
  protected dropPairing() {
    this.pairing = null
    end(this.#pairingWindow)
    this.#pairingWindow = null
  }

  #takeToken({ ok, token, status, why, error }: Json) {
    if (ok !== true || !stringOf(token)) {
      this.logger.log('warn', 'account', `Pairing failed: ${JSON.stringify({ status, why: why || error })}`)
      return false
    }
    this.siteToken.set(stringOf(token))
    this.pairFailedAt = 0
    this.logger.log('info', 'account', 'Paired with the site.')
    return true
  }
}
