// Where the site's pages may go. A page never decides it by itself: each link, redirect and new window is judged, and
// what does not belong into the view is carried out elsewhere in the suite or in the browser.

import { pathToFileURL } from 'node:url'
import { ownFile } from '../../common/places.ts'
import type { LoadOptions, Page, WindowRequest } from '../../desktop/types.ts'
import type { Context } from '../context.ts'
import { isSite, isSiteOrigin, type SiteWorkspace, where } from '../core/link-policy.ts'
import { contextMenu } from '../window/context-menu.ts'

const RELOAD_AFTER = 800
const MINUTE = 60_000
const TRIES = 3

const OFFLINE = ownFile('main/studios/offline/index.html')
const OFFLINE_ADDRESS = pathToFileURL(OFFLINE).href
/** The page that stands in for one that did not load. */
export const isOffline = (address: string) => address.replace(/[?#].*$/, '') === OFFLINE_ADDRESS

export interface SiteGuard {
  /** True when the workspace's view may load the address itself; else it was dealt with. */
  route(address: string, ws: SiteWorkspace): boolean
  guard(page: Page, ws: SiteWorkspace): void
}

/** Says of each thing that happens whether it is one of the first three within a minute. */
function atMostThree() {
  let times: number[] = []
  return () => {
    const now = Date.now()
    times = [...times.filter(time => now - time < MINUTE), now]
    return times.length <= TRIES
  }
}

/**
 * A page of the site may hold frames from elsewhere. Such a frame gets a window only for a press of the person's, and
 * never for a form: sent on by the suite, that would carry the person's cookies.
 */
export const isHeard = ({ address, origin, pressed, post }: WindowRequest) =>
  address !== '' && address !== 'about:blank' && (isSiteOrigin(origin) || (pressed && !post))

/** How to send on the form that a page posted into a new window; null without one. */
export function postedForm({ post, referrer }: WindowRequest): LoadOptions | null {
  if (!post?.body.length) return null
  return {
    post: post.body,
    headers: { 'Content-Type': post.contentType || 'application/x-www-form-urlencoded' },
    ...(referrer && { referrer }),
  }
}

export function siteGuard(ctx: Context, lastAddress: (ws: SiteWorkspace) => string): SiteGuard {
  const { logger } = ctx
  const mayReopen = { write: atMostThree(), manga: atMostThree() }
  let isReopening = false

  /** The site sent a page to its sign-in while the person is still signed in to the suite. */
  async function sessionEnded(ws: SiteWorkspace) {
    // Signed out, the suite shows its sign-in screen already, and somebody may be typing there.
    if (isReopening || !ctx.account!.token.get()) return
    const back = lastAddress(ws)
    function signIn(reason: 'ended' | '2fa') {
      const page = ctx.views[ws]?.page
      // The page that was on its way comes after the sign-in, as after a lost connection, and an idea waits for it.
      if (page && !page.isDestroyed() && isSite(back) && page.address() !== back)
        page.loadFile(OFFLINE, { back }).catch(() => {})
      ctx.send('go', { page: 'signin', reason })
    }
    // The site keeps refusing what the hand-off gave: the person has to look.
    if (!mayReopen[ws]()) return signIn('ended')
    isReopening = true
    try {
      const entered = await ctx.account!.reenter()
      if (!entered.ok) signIn('ended')
      else if (entered.need2fa) signIn('2fa')
      else {
        const page = ctx.views[ws]?.page
        if (page && !page.isDestroyed()) page.load(isSite(back) ? back : firstPage(ctx, ws)).catch(() => {})
      }
    } catch {
    } finally {
      isReopening = false
    }
  }

  function route(address: string, ws: SiteWorkspace) {
    const to = where(address, ws)
    switch (to.kind) {
      case 'view':
        if (to.ws === ws) return true
        ctx.openStudio(to.ws, { url: address })
        return false
      case 'home':
        ctx.send('go', { page: 'home', ws: to.ws })
        return false
      case 'app':
        ctx.send('go', { ws, ...to.go, ...(to.go.page === 'ai' && { tab: ws }) })
        return false
      case 'auth':
        sessionEnded(ws)
        return false
      case 'logout':
        ctx.send('cmd', 'signout')
        return false
      case 'browser':
        ctx.openExternal(address)
        return false
      case 'block':
        logger.log('info', 'window', `Blocked: ${address.slice(0, 120)}`)
        return false
    }
  }

  function guard(page: Page, ws: SiteWorkspace) {
    const mayReload = atMostThree()
    const load = (address: string, options?: LoadOptions) => page.load(address, options).catch(() => {})

    page.on('window-request', request => {
      const { address } = request
      if (!isHeard(request)) return
      const form = postedForm(request)
      const to = where(address, ws)
      if (form && to.kind === 'view' && to.ws === ws) load(address, form)
      else if (route(address, ws)) load(address)
    })
    page.on('will-navigate', (event, address, isMainFrame) => {
      if (isMainFrame && !isOffline(address) && !route(address, ws)) event.preventDefault()
    })
    page.on('will-redirect', (event, address) => {
      if (!isOffline(address) && !route(address, ws)) event.preventDefault()
    })
    page.on('attach-embedded-view', event => event.preventDefault())

    page.on('process-gone', reason => {
      logger.log('error', 'window', `A page stopped (${reason})`)
      if (reason === 'clean-exit' || !mayReload()) return
      setTimeout(() => {
        if (!page.isDestroyed()) page.reload()
      }, RELOAD_AFTER).unref()
    })
    page.on('fail-load', ({ code, text, address, isMainFrame }) => {
      if (!isMainFrame || code === -3) return
      logger.log('warn', 'window', `A page did not load: ${text} (${code})`)
      if (!isOffline(address)) page.loadFile(OFFLINE, { back: address }).catch(() => {})
    })
    page.on('context-menu', info => contextMenu(ctx.desktop, page, info))
  }

  return { route, guard }
}

/** Where a workspace begins that shows nothing yet. The suite's own Home is Write's home, so Write begins with its books. */
export const firstPage = ({ config }: Context, ws: SiteWorkspace) =>
  config.SITE + (ws === 'manga' ? config.PAGES.manga.studio : config.PAGES.write.books)
