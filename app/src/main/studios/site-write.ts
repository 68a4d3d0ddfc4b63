// What the site's writing pages may ask of the suite. Only the Write view is answered, and only while it shows the
// site itself: the account window has the same bridge, and a page of the site may hold frames from elsewhere.

import type { Route } from '../../common/records/route.ts'
import { recordOf } from '../../common/values.ts'
import type { Sender } from '../../desktop/types.ts'
import type { Context } from '../context.ts'
import { isSiteOrigin } from '../core/link-policy.ts'
import type { Json } from '../core/service-calls.ts'
import type {} from './studio.ts'

declare module '../context.ts' {
  interface Events {
    /** The site reports this book finished. */
    'book-done': { id: string }
  }
}

/** What the Write bridge is told before a page begins. */
export interface WriteStart {
  /** The page wears the suite's look. */
  dressed: boolean
  /** A colour of the person's own; '' is the look's. */
  accent: string
}

const MANGA_LINK = /^xandrelmanga:\/\/open\?project=(\d{1,10})(&studio=comic)?$/
export const AUDIO_LINK = /^xandrelaudio:\/\/open\?book=([\w%-]{1,120})$/

export function siteWrite(ctx: Context) {
  const { config } = ctx
  const { channels } = ctx.desktop
  const go = (route: Route) => ctx.send('go', route)

  const isWrite = ({ page, isMainFrame, address }: Sender) =>
    page === ctx.views.write?.page && isMainFrame && isSiteOrigin(address)

  function answer(channel: string, work: (given: unknown) => unknown) {
    channels.handle(channel, (sender, given) => {
      if (!isWrite(sender)) throw new Error('Not allowed.')
      return work(given)
    })
  }

  /** For requests that only have an effect. */
  const order = (channel: string, work: (given: unknown) => void) =>
    answer(channel, given => {
      work(given)
      return true
    })

  const comicPath = (project: string, isComic: boolean) =>
    `${isComic ? config.PAGES.manga.comic : config.PAGES.manga.studio}?manga_project_id=${project}`

  function suiteOpen({ app, link }: Json) {
    const manga = app === 'manga' && MANGA_LINK.exec(String(link))
    if (manga) {
      const path = comicPath(manga[1]!, !!manga[2])
      ctx.openStudio('manga', { path })
      go({ page: 'studio', ws: 'manga' })
      return { how: 'app' }
    }
    const audio = app === 'audio' && AUDIO_LINK.exec(String(link))
    if (!audio) return { how: 'none' }
    go({ page: 'studio', ws: 'audio', route: `book:${decodeURIComponent(audio[1]!)}` })
    return { how: 'app' }
  }

  function mangaOpen({ home, project, studio }: Json) {
    if (home) {
      go({ page: 'studio', ws: 'manga', target: { page: 'library' } })
      return { ok: true, how: 'app' }
    }
    const id = String(project ?? '')
    if (!/^\d{1,10}$/.test(id)) return { ok: false }
    go({ page: 'studio', ws: 'manga', target: { path: comicPath(id, studio === 'comic') } })
    return { ok: true, how: 'app' }
  }

  ctx.siteStart.write = (address): Record<string, unknown> & WriteStart => ({
    dressed: isSiteOrigin(address),
    accent: '',
  })

  answer('xt:site-info', () => ({
    version: config.COMPAT.write.version,
    build: ctx.BUILD,
    theme: 'system',
    route: ctx.prefs.get('routes').write ?? '',
    local: ctx.localAi?.activeSummary() ?? null,
  }))
  order('xt:site-open-settings', tab =>
    go(tab === 'ai' || tab === 'local' ? { page: 'ai', ws: 'write' } : { page: 'settings' }),
  )
  order('xt:site-back', () => ctx.send('cmd', 'back'))
  order('xt:site-ai-pressed', () => ctx.relay?.poke())
  order('xt:site-stop-local', () => ctx.relay?.stopCurrent())
  order('xt:site-open-memory', () => ctx.openMemory({ steal: true }))
  order('xt:site-book-done', given => {
    const id = String(recordOf(given).id ?? '')
    if (/^\d{1,12}$/.test(id)) ctx.send('book-done', { id })
  })
  answer('xt:site-suite-open', given => suiteOpen(recordOf(given)))
  answer('xt:site-manga-open', given => mangaOpen(recordOf(given)))
  // Manga files on this computer are opened from the Manga workspace.
  answer('xt:site-manga-files', () => ({ app: true, files: [], canLookDeeper: false }))
  for (const what of ['open', 'read', 'show']) answer(`xt:site-manga-file-${what}`, () => ({ ok: false }))
}
