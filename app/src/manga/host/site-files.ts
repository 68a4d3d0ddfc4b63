// The frame's style sheet and the scene's two scripts belong to the site. The suite ships a copy of each and asks for
// newer ones once a day. The site signs none of them, so they come only over https from its one fixed origin, and a
// fetched script is never given more than the page has itself: see `frame.ts`.

import { mkdirSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { writeFileAtomic } from '../../common/files/atomic-file.ts'
import type { Fetch } from '../../desktop/types.ts'
import { OLD_SITE } from '../../main/core/config.ts'
import { readText, shipped } from './shipped.ts'

export const FILES = {
  'shell.css': { path: '/assets/css/xm-app-shell.css', mark: 'html.xt-app' },
  'gen-overlay.js': { path: '/assets/js/xm-gen-overlay.js', mark: '' },
  'gen-hook.js': { path: '/assets/js/xm-gen-hook.js', mark: '' },
}

export type SiteFile = keyof typeof FILES

const NAMES = Object.keys(FILES) as SiteFile[]
const SHORTEST = 200
const LONGEST = 3 * 2 ** 20
/** A character takes three bytes at most. */
const MOST_BYTES = 3 * LONGEST
const DAY = 86_400_000
const PATIENCE_MS = 60_000
const ERROR_PAGE = /^\s*<(!doctype|html)/i

export const plausible = (name: SiteFile, text: string) =>
  text.length >= SHORTEST && text.length <= LONGEST && !ERROR_PAGE.test(text) && text.includes(FILES[name].mark)

/** '' for an answer that is no success, which a redirect is not either, or too long. */
async function fetchText(fetch: Fetch, name: SiteFile) {
  // The changing query gets past the site's delivery network, which keeps these paths for a year.
  const address = `${OLD_SITE}${FILES[name].path}?app=${Date.now()}`
  const signal = AbortSignal.timeout(PATIENCE_MS)
  const answer = await fetch(address, { cache: 'no-store', redirect: 'error', signal })
  const reader = answer.body?.getReader()
  const pieces: Uint8Array[] = []
  let size = 0
  while (reader && answer.ok && size <= MOST_BYTES) {
    const { done, value } = await reader.read()
    if (done) return Buffer.concat(pieces).toString('utf8')
    pieces.push(value)
    size += value.length
  }
  await reader?.cancel()
  return ''
}

/** `version` marks the copies as fetched by this build; after an update the shipped ones are the newer. */
export function siteFiles(dir: string, version: string) {
  const stampFile = join(dir, 'app-version')
  const stampOk = () => !version || readText(stampFile).trim() === version

  /** '' while there is no usable copy from the site. */
  function fetched(name: SiteFile) {
    const text = dir && stampOk() ? readText(join(dir, name)) : ''
    return plausible(name, text) ? text : ''
  }

  function isFresh(name: SiteFile) {
    const found = statSync(join(dir, name), { throwIfNoEntry: false })
    return found !== undefined && Date.now() - found.mtimeMs < DAY
  }

  /** Answers the names whose copies changed. Never rejects: what fails leaves the copy that is here. */
  async function refresh(fetch: Fetch, force = false) {
    if (!dir) return []
    const wasStamped = stampOk()
    const changed: SiteFile[] = []
    let count = 0
    for (const name of NAMES) {
      try {
        if (!force && wasStamped && isFresh(name)) continue
        const text = await fetchText(fetch, name)
        if (!plausible(name, text)) continue
        mkdirSync(dir, { recursive: true })
        const before = readText(join(dir, name))
        writeFileAtomic(join(dir, name), text)
        count++
        if (text !== before || !wasStamped) changed.push(name)
      } catch {}
    }
    try {
      if (version && count === NAMES.length) writeFileSync(stampFile, version)
    } catch {}
    return changed
  }

  return { fetched, read: (name: SiteFile) => fetched(name) || shipped(name), refresh }
}
