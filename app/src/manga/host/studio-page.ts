// The manga view's page, and the two pages of the site on which comics are made.

import type { StudioTarget } from '../../common/records/route.ts'
import type { Context } from '../../main/context.ts'
import { PAGES } from '../../main/core/config.ts'
import { isSiteOrigin, MANGA_STUDIO, parse } from '../../main/core/link-policy.ts'

export type StudioKind = 'manga' | 'comic'

export const pathnameOf = (address: string) => parse(address)?.pathname ?? ''
export const isStudio = (address: string) => isSiteOrigin(address) && MANGA_STUDIO.test(pathnameOf(address))
export const kindOf = (address: string): StudioKind =>
  /ai-comic-studio/i.test(pathnameOf(address)) ? 'comic' : 'manga'

export const studioPath = (kind: string) => (kind === 'comic' ? PAGES.manga.comic : PAGES.manga.studio)

/** Null before the studio was first opened, and after a sign-out. */
export function mangaPage({ views }: Context) {
  const page = views.manga?.page
  return page && !page.isDestroyed() ? page : null
}

/** Without a target it comes to the front as it is. */
export const showStudio = (ctx: Context, target?: StudioTarget) =>
  ctx.send('go', { page: 'studio', ws: 'manga', ...(target && { target }) })

export const isInFront = ({ win, studio }: Context) =>
  !!win && !win.isDestroyed() && win.isFocused() && studio === 'manga'
