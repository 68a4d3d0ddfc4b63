// Where an address may open: in a studio view, on one of the suite's own screens, as a sign-in or sign-out of the
// suite, in the system's browser, or nowhere. Every link, redirect and new window of a site page is judged here.

import type { Route } from '../../common/records/route.ts'
import { MANGA_SITE, OLD_SITE, SITE } from './config.ts'

export type SiteWorkspace = 'write' | 'manga'

export type Where =
  | { kind: 'view' | 'home'; ws: SiteWorkspace }
  | { kind: 'app'; go: Route }
  | { kind: 'auth' | 'logout' | 'browser' | 'block' }

/** Apple signs people in on its own pages, inside the window. */
export const IN_APP_HOSTS: readonly string[] = ['appleid.apple.com', 'idmsa.apple.com']

/** These providers refuse to sign in inside an app's window. */
const TO_BROWSER = [/^\/auth\/(google|microsoft|github|discord)/i, /^\/downloads?(\.php)?(\/|$)/i, /^\/(blog|news)\//i]

const APP_SCREENS: readonly (readonly [RegExp, Route])[] = [
  [/^\/dashboard\/media(\.php)?\/?$/i, { page: 'library' }],
  [/^\/manga-account(\.php)?\/?$/i, { page: 'settings', tab: 'account' }],
  [/^\/tools\/ai-book-cover-generator(\/|$)/i, { page: 'covers' }],
  [/^\/dashboard\/(connect-ai|keep-writing)(\.php)?\/?$/i, { page: 'ai' }],
]

/** The two pages where manga and comics are made. */
export const MANGA_STUDIO = /^\/tools\/ai-(comic-studio|manga-generator)\/?$/i

export const MANGA_PATHS: readonly RegExp[] = [
  MANGA_STUDIO,
  /^\/manga\/?$/i,
  /^\/manga-(dashboard|gallery)(\.php)?\/?$/i,
]

const AUTH_PATHS = [/^\/(login|register|forgot-password|reset-password)(\.php)?\/?$/i]
const LOGOUT_PATHS = [/^\/logout(\.php)?\/?$/i]

export const WRITE_PATHS: readonly RegExp[] = [/^\/(dashboard|write|book)(\/|$)/i, /^\/export/i]

/** Pages that stay in the workspace that opened them. */
const SHARED_PATHS = [
  /^\/(api|uploads|assets|desktop)\//i,
  /^\/auth\/apple/i,
  /^\/support(\.php)?$/i,
  /^\/(terms|privacy)\/?$/i,
  /^\/delete-account\.php$/i,
  /^\/account$/i,
  /^\/verify[a-z0-9-]*(\.php)?\/?$/i,
]

const MANGA_SITE_PATHS: readonly (readonly [RegExp, string])[] = [
  [/^\/create\/comic\/?$/i, '/tools/ai-comic-studio'],
  [/^\/create\/?$/i, '/tools/ai-manga-generator'],
  [/^\/dashboard\/?$/i, '/manga-dashboard.php'],
  [/^\/gallery\/?$/i, '/manga-gallery.php'],
]

export const parse = (address: unknown) => {
  const text = String(address)
  return URL.canParse(text) ? new URL(text) : null
}

const bare = (host: string) => host.toLowerCase().replace(/^www\./, '')
const hostOf = (address: string) => bare(new URL(address).hostname)
const matches = (table: readonly RegExp[], path: string) => table.some(entry => entry.test(path))

/** An address of one of the site's former origins, moved to the studio; any other text as it was. */
export function studioUrl(address: unknown) {
  const text = String(address)
  const url = parse(text)
  if (url?.protocol !== 'https:') return text
  const rest = url.search + url.hash
  const host = bare(url.hostname)
  if (host === hostOf(OLD_SITE)) return SITE + url.pathname + rest
  if (host !== hostOf(MANGA_SITE)) return text
  return SITE + (MANGA_SITE_PATHS.find(([path]) => path.test(url.pathname))?.[1] ?? url.pathname) + rest
}

/** Exactly the site's scheme, host and port: the only origin that the page bridges serve. */
export const isSiteOrigin = (address: unknown) => parse(address)?.origin === new URL(SITE).origin

/** The studio site's, whatever the port. */
export function isSite(address: unknown) {
  const url = parse(address)
  return !!url && (isSiteOrigin(address) || (url.protocol === 'https:' && url.hostname.toLowerCase() === hostOf(SITE)))
}

function whereOnSite(path: string, from: SiteWorkspace): Where {
  if (matches(TO_BROWSER, path)) return { kind: 'browser' }
  const screen = APP_SCREENS.find(([entry]) => entry.test(path))
  if (screen) return { kind: 'app', go: { ...screen[1] } }
  if (matches(MANGA_PATHS, path)) return { kind: 'view', ws: 'manga' }
  // The site tells these two from pages of the same name by their letter case.
  if (/^\/?$|^\/index(\.php)?$/.test(path)) return { kind: 'home', ws: from }
  if (/^\/dashboard(\/|\/index\.php)?$/i.test(path)) return { kind: 'home', ws: 'write' }
  if (matches(AUTH_PATHS, path)) return { kind: 'auth' }
  if (matches(LOGOUT_PATHS, path)) return { kind: 'logout' }
  if (matches(WRITE_PATHS, path)) return { kind: 'view', ws: 'write' }
  if (matches(SHARED_PATHS, path)) return { kind: 'view', ws: from }
  return { kind: 'browser' }
}

/** `from` is the workspace that the link was pressed in. */
export function where(address: unknown, from: SiteWorkspace | '' = ''): Where {
  const text = studioUrl(address)
  const url = parse(text)
  const ws = from || 'write'
  if (!url) return { kind: 'block' }
  if (text === 'about:blank') return { kind: 'view', ws }
  if (url.protocol === 'mailto:') return { kind: 'browser' }
  if (url.protocol !== 'https:' && url.protocol !== 'http:') return { kind: 'block' }
  if (isSite(text)) return whereOnSite(url.pathname, ws)
  if (url.protocol === 'https:' && IN_APP_HOSTS.includes(url.hostname.toLowerCase())) return { kind: 'view', ws }
  return { kind: 'browser' }
}
