// The page never reads the disk: every file it is handed carries an `xa-media:` address, which is answered only for
// files inside the studio's own folders.

import { statSync } from 'node:fs'
import { realpath, stat } from 'node:fs/promises'
import { resolve, sep } from 'node:path'
import { isRecord } from '../../common/values.ts'
import type { SchemeAnswer } from '../../desktop/types.ts'
import { studioUrl } from '../../main/core/link-policy.ts'
import type { WithMedia } from './table.ts'

const ADDRESS_BESIDE = new Map([
  ['file', 'url'],
  ['coverFile', 'coverUrl'],
])
const LISTENING_LINKS = new Set(['shareUrl', 'listenUrl', 'share_url'])

/** In whole milliseconds; 0 when the file can't be read. */
export function changedAt(file: string) {
  try {
    return Math.round(statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0)
  } catch {
    return 0
  }
}

/** Changes whenever the file is written again, so nothing plays an older take from a cache. */
export const mediaUrl = (file: string) =>
  file ? `xa-media://f/${encodeURIComponent(resolve(file))}?t=${changedAt(file)}` : null

/** `known` holds the addresses made for this answer: a chapter names each of its many takes twice. */
function addressed(value: unknown, known: Map<string, string | null>): unknown {
  if (Array.isArray(value)) return value.map(item => addressed(item, known))
  if (!isRecord(value)) return value
  const copy: Record<string, unknown> = { ...value }
  for (const key of Object.keys(value)) {
    const field = value[key]
    if (typeof field === 'object') copy[key] = addressed(field, known)
    else if (field && typeof field === 'string' && LISTENING_LINKS.has(key)) copy[key] = studioUrl(field)
  }
  for (const [key, beside] of ADDRESS_BESIDE) {
    const file = value[key]
    if (!file || typeof file !== 'string') continue
    if (!known.has(file)) known.set(file, mediaUrl(file))
    copy[beside] = known.get(file)
  }
  return copy
}

/** A copy with an address beside each file, and listening links of the site's former address moved to the studio's. */
export const withMedia = <Value>(value: Value) => addressed(value, new Map()) as WithMedia<Value>

/** Both are absolute. A folder lies in itself. */
export const liesIn = (path: string, folder: string) =>
  path === folder || path.startsWith(folder.endsWith(sep) ? folder : folder + sep)

const realPlace = (path: string) => realpath(path).catch(() => '')

/** Whether a path is there and lies inside one of the roots, both as it is written and with its links followed. */
export async function insideRoots(given: unknown, roots: readonly string[]) {
  if (typeof given !== 'string' || !given) return false
  const path = resolve(given)
  // Before the disk is asked: merely looking at a network path signs in to that computer.
  if (!roots.some(root => liesIn(path, root))) return false
  const [real, ...realRoots] = await Promise.all([path, ...roots].map(realPlace))
  return real !== '' && realRoots.some(root => root !== '' && liesIn(real, root))
}

/** The file that an address names; null when it can't be read as one. */
export function fileOf(address: string, platform: string) {
  try {
    const path = decodeURIComponent(new URL(address).pathname.replace(/^\/+/, ''))
    return platform === 'win32' || path.startsWith('/') ? path : `/${path}`
  } catch {
    return null
  }
}

const refused = (status: number, words: string): SchemeAnswer => ({
  status,
  headers: { 'Content-Type': 'text/plain' },
  body: Buffer.from(words),
})

export async function answerMedia(address: string, roots: readonly string[]): Promise<SchemeAnswer> {
  const file = fileOf(address, process.platform)
  if (file === null) return refused(400, 'Bad request')
  const found = (await insideRoots(file, roots)) && (await stat(resolve(file)).catch(() => null))
  return found && found.isFile() ? { status: 200, body: { file: resolve(file) } } : refused(404, 'Not found')
}
