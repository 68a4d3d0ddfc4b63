/*
 * Reads and writes the cookies of one engine jar, and tells listeners what changed. Reading goes
 * through `all`, and `isFor` picks the cookies that fit an address. After each write the jar is
 * read again and compared with the previous look, which is kept in `known`. Cookies from answers
 * are first checked against the host that sent them, as the engine itself would not.
 */
import { isIP } from 'node:net'
import type { Cookie, CookieToSet, PartitionEvents } from '../../page-types.ts'
import type { Answer } from '../connection.ts'
import type { Events } from '../events.ts'
import type { Engine, Jar } from './engine.ts'

type Stored = Answer<'Storage.getCookies'>['cookies'][number]

const SAME_SITE = { lax: 'Lax', strict: 'Strict', none: 'None' } as const

/**
 * `expires` is left out for a cookie that lasts only for the session, also where the engine marks
 * that by a negative time.
 */
const publicCookie = ({ name, value, domain, path, secure, expires, session }: Stored): Cookie => ({
  name,
  value,
  domain,
  path,
  secure,
  ...(session || expires < 0 ? {} : { expires }),
})

function isFor({ domain, path, secure }: Stored, { hostname, pathname, protocol }: URL) {
  // A URL keeps the brackets around an IPv6 host; they are taken off before comparing.
  const host = hostname.replace(/^\[|\]$/g, '')
  // A leading dot takes in hosts below: '.example.com' fits example.com and a.example.com, while
  // 'example.com' fits that host alone.
  const fits = domain.startsWith('.') ? host === domain.slice(1) || host.endsWith(domain) : host === domain
  if (!fits) return false
  if (secure && protocol !== 'https:' && host !== 'localhost' && !host.startsWith('127.')) return false
  // A path matches whole segments: '/a' fits '/a' and '/a/b', but not '/ab'.
  return pathname === path || pathname.startsWith(path.endsWith('/') ? path : `${path}/`)
}

/**
 * For a.example.com, 'example.com' will do, but 'com' has no dot and is refused. An IP address
 * speaks only for itself.
 */
const speaksFor = (host: string, domain: string) =>
  host === domain || (domain.includes('.') && !isIP(host) && host.endsWith(`.${domain}`))

/**
 * Domain, path and name together make a cookie the same one; a new value under the same key is a
 * change, not a second cookie.
 */
const keyOf = (cookie: Stored) => `${cookie.domain}\n${cookie.path}\n${cookie.name}`

/** The cookies of one jar of the engine: its pages and the suite's own requests share them. */
export function createCookies({ engine, isUnused }: Jar, events: Events<PartitionEvents>) {
  // Null until the first look, which therefore tells of every cookie it finds as new.
  let known: Map<string, Stored> | null = null

  async function all() {
    // Not worth a browser: most calls to the services go through jars that never hold a cookie.
    if (isUnused()) return []
    const { browser, contextId } = await engine()
    const { cookies } = await browser.browser.send('Storage.getCookies', { browserContextId: contextId })
    return cookies
  }

  /** The engine doesn't tell of changes: what differs from the last look is told now. */
  async function tellChanges() {
    // With nobody listening the jar is not read and `known` stays as it was, so the next look with
    // a listener tells all differences since then.
    if (!events.has('cookie-changed')) return
    const before = known ?? new Map<string, Stored>()
    const now = new Map((await all()).map(cookie => [keyOf(cookie), cookie]))
    // Set before the events go out, so a listener that brings about another look is compared with
    // the new state.
    known = now
    // The last argument says whether the cookie is gone. Only a different value or expiry counts
    // as a change to one that stays.
    for (const [key, cookie] of before) if (!now.has(key)) events.emit('cookie-changed', publicCookie(cookie), true)
    for (const [key, cookie] of now) {
      const old = before.get(key)
      if (!old || old.value !== cookie.value || old.expires !== cookie.expires)
        events.emit('cookie-changed', publicCookie(cookie), false)
    }
  }

  // Results come back in the order of the cookies, and a refused one does not throw here: `set`
  // throws its reason on, `keep` lets it pass.
  async function put(cookies: Parameters<Engine['browser']['browser']['send']>[1][]) {
    const { browser, contextId } = await engine()
    // One by one: a single bad cookie would make the engine refuse them all.
    const results = await Promise.allSettled(
      cookies.map(cookie =>
        browser.browser.send('Storage.setCookies', { cookies: [cookie as never], browserContextId: contextId }),
      ),
    )
    // Waits until all of them are settled, so that one look covers the whole batch.
    await tellChanges()
    return results
  }

  return {
    tellChanges,

    async get(address?: string): Promise<Cookie[]> {
      const cookies = await all()
      if (address === undefined) return cookies.map(publicCookie)
      const url = new URL(address)
      return cookies.filter(cookie => isFor(cookie, url)).map(publicCookie)
    },

    async set({ address, name, value, path, secure, sameSite, expires }: CookieToSet) {
      const cookie = { url: address, name, value, path, secure, expires, sameSite: sameSite && SAME_SITE[sameSite] }
      const [result] = await put([cookie])
      if (result.status === 'rejected') throw result.reason
    },

    async remove(address: string, name: string) {
      const url = new URL(address)
      const { browser, contextId } = await engine()
      const gone = (await all()).filter(cookie => cookie.name === name && isFor(cookie, url))
      // Cookies are removed by overwriting them with one that expired a second into 1970. Domain
      // and path must be those of the stored cookie, or another one would be written beside it.
      await browser.browser.send('Storage.setCookies', {
        browserContextId: contextId,
        cookies: gone.map(({ domain, path, secure }) => ({ name, value: '', domain, path, secure, expires: 1 })),
      })
      await tellChanges()
    },

    async clear() {
      const { browser, contextId } = await engine()
      await browser.browser.send('Storage.clearCookies', { browserContextId: contextId })
      await tellChanges()
    },

    /** What a request to an address carries. */
    async header(url: URL) {
      const cookies = (await all()).filter(cookie => isFor(cookie, url))
      // Longer paths go first: '/a/b' before '/a' before '/'. The sort is stable, so equal lengths
      // keep the engine's order.
      cookies.sort((a, b) => b.path.length - a.path.length)
      // A cookie without a name is sent as its bare value, with no equals sign.
      return cookies.map(({ name, value }) => (name ? `${name}=${value}` : value)).join('; ')
    },

    /** Keeps what an answer sets. */
    async keep(url: URL, lines: string[]) {
      if (!lines.length) return
      const { getSetCookies, Headers } = await import('undici')
      // In seconds, as the engine counts expiry.
      const now = Date.now() / 1000
      // The engine takes any domain it is told: a site may only speak for itself and the domains above it.
      const parsed = lines
        .flatMap(line => getSetCookies(new Headers([['set-cookie', line]])))
        .filter(({ domain }) => !domain || speaksFor(url.hostname, domain.replace(/^\./, '').toLowerCase()))
      // `maxAge` wins over `expires`: at 1000 seconds a `maxAge` of 60 gives 1060, and 0 expires
      // at once. With neither, the expiry stays undefined and the cookie lasts for the session.
      await put(
        parsed.map(({ name, value, domain, path, secure, httpOnly, sameSite, expires, maxAge }) => ({
          url: url.href,
          name,
          value,
          domain,
          path: path ?? undefined,
          secure: secure ?? false,
          httpOnly: httpOnly ?? false,
          sameSite,
          expires: maxAge != null ? now + maxAge : expires ? new Date(expires).getTime() / 1000 : undefined,
        })),
      )
    },
  }
}

export type Cookies = ReturnType<typeof createCookies>
