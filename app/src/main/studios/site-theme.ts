// The site's light or dark follows the suite's one appearance: by a cookie for the pages to come, by a message and the
// site's own switch for those that are open.

import type { Context } from '../context.ts'
import { addHook } from '../hooks.ts'
import { pageColor } from '../window/look.ts'
import type {} from './studio.ts'

const COOKIE_DAYS = 400

export function siteTheme(ctx: Context) {
  const { config, desktop, prefs, views } = ctx
  /** Until then nobody reads the cookie, and setting it would start the engine of the site's pages for nothing. */
  let isSiteOpened = false

  function remember() {
    desktop
      .partition(config.PARTITION)
      .setCookie({
        address: config.SITE,
        name: 'xt_theme',
        value: prefs.get('appearance'),
        path: '/',
        secure: config.SITE.startsWith('https:'),
        sameSite: 'lax',
        expires: Math.floor(Date.now() / 1000) + COOKIE_DAYS * 86_400,
      })
      .catch(() => {})
  }

  function apply() {
    const theme = prefs.get('appearance')
    const dark = desktop.theme.isDark()
    if (isSiteOpened) remember()
    for (const page of ctx.siteWcs()) {
      page.send('xt:theme', { theme, dark })
      // A page that never loaded anything would hold the script; the cookie is there for it.
      if (page.address()) page.runScript(`window.XTTheme?.set?.(${JSON.stringify(theme)})`).catch(() => {})
    }
    for (const ws of config.WORKSPACES) views[ws]?.setBackground(pageColor(ctx))
    const audio = views.audio?.page
    if (audio && !audio.isDestroyed())
      audio.send('xa:event', { channel: 'theme', payload: { appearance: theme, dark } })
  }

  addHook(ctx, 'onTheme', apply)
  // For every page anew: a sign-out took the cookie with the others.
  ctx.app.on('page-created', page => {
    if (page.partition.name !== config.PARTITION) return
    isSiteOpened = true
    remember()
  })
  apply()
}
