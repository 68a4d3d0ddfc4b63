// What the suite lays over the site's manga pages: two style sheets on each, and the scene on the studio pages.

import { join } from 'node:path'
import type { Page } from '../../desktop/types.ts'
import type { Context } from '../../main/context.ts'
import { COMPAT, SITE } from '../../main/core/config.ts'
import { ownSheet } from './shipped.ts'
import { siteFiles } from './site-files.ts'

const GEN_WORLD = 1001
const REFRESH_AFTER_MS = 8_000
const SCENE = ['gen-overlay.js', 'gen-hook.js'] as const

export function mangaFrame({ desktop, logger, USER_DATA, VERSION }: Context) {
  const files = siteFiles(join(USER_DATA, 'manga-site-files'), `${COMPAT.manga.version}+${VERSION}`)

  function readAll() {
    const scripts = SCENE.map(files.read)
    return {
      sheets: { css: files.read('shell.css'), own: ownSheet() },
      scene: scripts.every(Boolean) ? scripts.join('\n;\n') : '',
      isFetched: SCENE.some(files.fetched),
    }
  }

  /** Read when the first manga page asks: the suite's start does not wait for a megabyte of pictures. */
  let held: ReturnType<typeof readAll> | null = null
  const current = () => (held ??= readAll())

  async function refresh() {
    const changed = await files.refresh(desktop.fetch)
    if (!changed.length) return
    held = null
    logger.log('info', 'manga', `Newer studio frame files from the website: ${changed.join(', ')}`)
  }
  setTimeout(refresh, REFRESH_AFTER_MS).unref()

  return {
    sheets: () => current().sheets,
    /** The suite's own scripts get a world apart. What was fetched runs as the page's own, with no more rights. */
    playScene(page: Page) {
      const { scene, isFetched } = current()
      if (!scene) return
      // By the time it arrives, the view may show another site.
      const here = `if (location.origin !== ${JSON.stringify(new URL(SITE).origin)}) throw new Error('Not the studio.');`
      const text = `${here}\n${scene}\n;undefined`
      const played = isFetched ? page.runScript(text) : page.runScriptApart(GEN_WORLD, text)
      played.catch(() => {})
    },
  }
}

export type MangaFrame = ReturnType<typeof mangaFrame>
