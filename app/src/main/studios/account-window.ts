// The site's account page in a window over the suite's. It keeps to that one page: whatever leads on closes it.

import { ownFile } from '../../common/places.ts'
import type { Window } from '../../desktop/types.ts'
import type { Context } from '../context.ts'
import { isSite, parse, where } from '../core/link-policy.ts'
import { OFFLINE } from '../core/service-calls.ts'
import { pageColor } from '../window/look.ts'
import { isHeard, type SiteGuard } from './site-guard.ts'
import type { SiteSession } from './site-session.ts'
import { siteArgs } from './site-views.ts'

/** Another page took its place. */
const ABORTED = -3

const SIGN_AFTER_MS = 1000
const PATIENCE_MS = 30_000

export function accountWindow(ctx: Context, { route }: SiteGuard, session: SiteSession, closed: () => void) {
  const { config, desktop } = ctx
  const path = config.PAGES.write.account
  const stays = (address: string) => isSite(address) && parse(address)?.pathname.toLowerCase() === path
  let open: Window | null = null

  function make() {
    const window = desktop.createWindow({
      width: 900,
      height: 780,
      minWidth: 560,
      minHeight: 520,
      title: 'Your account',
      background: pageColor(ctx),
      parent: ctx.win,
      modal: ctx.app.platform !== 'linux',
      autoHideMenu: true,
      page: {
        partition: desktop.partition(config.PARTITION),
        bridge: ownFile('write/bridge.js'),
        args: siteArgs(ctx, 'write'),
        spellcheck: true,
        background: pageColor(ctx),
      },
    })
    const page = window.page!
    page.setUserAgent(ctx.UA.write)

    /** The site wants a new sign-in first: the window waits for it, and shows its own page then. */
    async function signIn() {
      const how = await session.renew('account')
      if (how === 'away') return giveUp()
      if (how !== 'renewed') return window.close()
      if (!window.isDestroyed()) page.load(config.SITE + path).catch(() => {})
    }

    const leave = (address: string) => {
      if (session.isWanted() && where(address, 'write').kind === 'auth') return void signIn()
      if (route(address, 'write')) ctx.send('go', { page: 'studio', ws: 'write', target: { url: address } })
      window.close()
    }
    page.on('will-navigate', (event, address, isMainFrame) => {
      if (!isMainFrame || stays(address)) return
      event.preventDefault()
      leave(address)
    })
    page.on('will-redirect', (event, address) => {
      if (stays(address)) return
      event.preventDefault()
      leave(address)
    })
    page.on('window-request', request => {
      const { address } = request
      if (!isHeard(request)) return
      if (stays(address)) page.load(address).catch(() => {})
      else leave(address)
    })
    const giveUp = () => {
      window.close()
      ctx.send('toast', { text: String(OFFLINE.error) })
    }
    page.on('fail-load', ({ code, isMainFrame }) => {
      if (isMainFrame && code !== ABORTED) giveUp()
    })
    // The window is not seen before its page: a slow connection must not look like a button that does nothing.
    const waits = [
      setTimeout(() => ctx.send('toast', { text: 'Opening your account…' }), SIGN_AFTER_MS),
      setTimeout(giveUp, PATIENCE_MS),
    ]
    const seen = () => waits.forEach(clearTimeout)
    page.on('attach-embedded-view', event => event.preventDefault())
    window.on('title-change', event => event.preventDefault())
    window.once('ready-to-show', () => {
      seen()
      window.show()
    })
    window.on('closed', () => {
      seen()
      open = null
      closed()
    })
    return window
  }

  return {
    open() {
      const isNew = !open
      open ??= make()
      open.page!.load(config.SITE + path).catch(() => {})
      if (!isNew) open.focus()
      return true as const
    },
    close: () => open?.close(),
  }
}
