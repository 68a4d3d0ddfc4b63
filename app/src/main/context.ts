// The one object that every feature module of the main process is handed, the requests that the shell page may send,
// and the events it hears. A module adds its members, requests, events and hooks to these types from its own file:
//
//   declare module './context.ts' {
//     interface Context { covers: Covers }
//     interface Api { 'covers.list': () => Promise<CoverRow[]> }
//     interface Events { covers: { type: 'change' } }
//   }
//
// Members of other modules are read when they are used, never at load: their module may load after this one.

import { stackOf } from '../common/errors.ts'
import type { NavState, Route, Workspace } from '../common/records/route.ts'
import type { App, Desktop, Page, View, Window } from '../desktop/types.ts'
import type { Account } from './account/account.ts'
import * as config from './core/config.ts'
import * as policy from './core/link-policy.ts'
import * as logger from './core/logger.ts'
import type { Prefs } from './core/prefs.ts'
import type { Secrets } from './core/secrets.ts'

/** Requests by name, as the page calls them. */
// biome-ignore lint/suspicious/noEmptyInterface: every module adds its own
export interface Api {}

/** What the main process tells the shell page, by channel. */
export interface Events {
  go: Route
  cmd: 'sidebar' | 'signout' | 'back'
  nav: NavState
  toast: { text: string; ms?: number }
}

type Answer<F> = F extends (...args: never[]) => infer R ? Awaited<R> : never
type Sent<F> = F extends (...args: infer A) => unknown ? { [I in keyof A]?: unknown } : never

/** What a request is answered with. What a page sends is not checked before: a handler does it itself. */
export type Handler<M extends keyof Api> = (...args: Sent<Api[M]>) => Answer<Api[M]> | Promise<Answer<Api[M]>>
export type Handlers = { [M in keyof Api]?: Handler<M> }

export interface Base {
  readonly VERSION: string
  readonly BUILD: config.Build
  /** Folder of the suite's own sources. */
  readonly SRC: string
  readonly USER_DATA: string
  readonly UA: Readonly<Record<'shell' | Workspace, string>>
  readonly app: App
  readonly desktop: Desktop
  readonly prefs: Prefs
  readonly secrets: Secrets
  /** Opens an https or mailto address in the system's browser; false when it is neither. */
  readonly openExternal: (address: unknown) => boolean
}

/**
 * The hooks (`onSignOut` and those after it) chain: a module keeps the one in place, puts its
 * own in its stead and calls the kept one, catching its failure. In `onSignOut` the own work comes first.
 */
export interface Core extends Base {
  readonly config: typeof config
  readonly policy: typeof policy
  readonly logger: typeof logger
  readonly api: Handlers
  /** Null until the desktop is ready; there before any module loads. */
  account: Account | null
  win: Window | null
  readonly views: Record<'shell' | Workspace, View | null>
  /** The workspace whose studio view is in front; null while the shell's own page shows. */
  studio: Workspace | null
  /** The shell lies over the front studio view. */
  covered: boolean
  /** An update is about to be installed: every quit goes ahead unasked. */
  quitting: boolean
  /** One event to the shell page; nothing while there is none. */
  send<C extends keyof Events>(channel: C, payload: Events[C]): void
  siteUrl(path?: string): string

  // Each hook is there once a module has added its part.
  onSignOut?: () => Promise<void> | void
  /** Another account has signed in, perhaps without a sign-out before. The tokens are already the new person's. */
  onNewPerson?: () => void
  onPaired?: () => void
  onQuit?: () => void
  onSiteView?: (ws: 'write' | 'manga', view: View) => void
  onTheme?: () => void
}

export interface Context extends Core {
  rebuildMenu: () => void
}

/** Made once, at process start; the modules add their members as they load. */
export function createContext(base: Base) {
  const ctx: Core = {
    ...base,
    config,
    policy,
    logger,
    api: {},
    account: null,
    win: null,
    views: { shell: null, write: null, manga: null, audio: null },
    studio: null,
    covered: false,
    quitting: false,
    send(channel, payload) {
      const page = ctx.views.shell?.page
      if (page && !page.isDestroyed()) page.send('qf:event', { channel, payload })
    },
    siteUrl: path => config.SITE + (path || '/'),
  }
  return ctx as Context
}

/**
 * Tells a place's own page, such as the shell's, from all others. It stays known when its window has closed: one that was busy
 * has its last words only then.
 */
export function knownPage(current: () => Page | null | undefined) {
  const known = new WeakSet<Page>()
  return (page: Page | null) => {
    const now = current()
    if (now) known.add(now)
    return page !== null && known.has(page)
  }
}

/** Answers the shell page's requests, and no other page's. */
export function answerRequests(ctx: Context) {
  const isShell = knownPage(() => ctx.views.shell?.page)
  return ctx.desktop.channels.handle('qf:call', async (sender, method, args) => {
    const own = isShell(sender.page) && sender.isMainFrame && sender.address.startsWith('file:')
    if (!own) throw new Error('Not allowed.')
    const name = String(method)
    const handlers: Record<string, unknown> = ctx.api
    const handler = Object.hasOwn(handlers, name) ? handlers[name] : null
    if (typeof handler !== 'function') throw new Error(`Unknown: ${name}`)
    try {
      return await handler(...(Array.isArray(args) ? args : []))
    } catch (error) {
      ctx.logger.log('error', 'api', `${name}: ${stackOf(error)}`)
      throw error
    }
  })
}
