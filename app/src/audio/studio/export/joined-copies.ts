// The copies of takes, at another pace or reshaped, that a chapter was joined from. Each pace gives a set of them as large
// as the recording itself, so a chapter keeps the set of its last join and the one before, for who compares two paces.

import { existsSync, mkdirSync, rmSync } from 'node:fs'
import { readdir, rm, stat } from 'node:fs/promises'
import { dirname, join, relative, sep } from 'node:path'
import { writeFileAtomic } from '../../../common/files/atomic-file.ts'
import { ANY } from '../../../common/files/form-version.ts'
import { readJson } from '../../../common/files/json-file.ts'
import { listOf } from '../../../common/values.ts'
import { textsOf } from '../checks.ts'

const SETS_KEPT = 2
const UNUSED_MS = 30 * 24 * 3_600_000

const isCopy = (name: string) => /^(?:paced|shaped)\/[\da-f]+\.wav$/.test(name)

const listFile = (cache: string, cid: string) => join(cache, 'joined', `${cid}.json`)

const setsIn = (file: string) => listOf(readJson(file)).map(set => textsOf(set).filter(isCopy))

const removeCopies = (cache: string, names: Iterable<string>) => {
  for (const name of names) rmSync(join(cache, name), { force: true })
}

/** Notes what a chapter was joined from, and deletes what it no longer needs. */
export function noteCopies(cache: string, cid: string, files: Iterable<string>) {
  const list = listFile(cache, cid)
  const used = Array.from(files, file => relative(cache, file).split(sep).join('/'))
    .filter(isCopy)
    .sort()
  if (!used.length && !existsSync(list)) return
  const earlier = setsIn(list).filter(set => set.join() !== used.join())
  const kept = [used, ...earlier].slice(0, SETS_KEPT)
  const stays = new Set(kept.flat())
  removeCopies(
    cache,
    earlier.flat().filter(name => !stays.has(name)),
  )
  mkdirSync(dirname(list), { recursive: true })
  writeFileAtomic(list, JSON.stringify(kept), { known: ANY })
}

/** For a book that is removed. */
export function dropCopies(cache: string, cids: readonly string[]) {
  for (const cid of cids) {
    const list = listFile(cache, cid)
    if (!existsSync(list)) continue
    removeCopies(cache, setsIn(list).flat())
    rmSync(list, { force: true })
  }
}

/** Deletes whatever in the cache was neither made nor read for a month. */
export async function clearUnused(cache: string, now = Date.now()) {
  for (const name of await readdir(cache, { recursive: true })) {
    const file = join(cache, name)
    const found = await stat(file).catch(() => null)
    if (!found?.isFile()) continue
    if (now - Math.max(found.atimeMs, found.mtimeMs, found.ctimeMs) > UNUSED_MS) await rm(file, { force: true })
  }
}

/**
 * Does so after `ms`, and no sooner than nothing is at work: a voice may be reading a sample that was made long ago, and
 * not every disk notes that.
 */
export function clearWhenIdle(cache: string, isBusy: () => boolean, ms: number) {
  const look = () => (isBusy() ? clearWhenIdle(cache, isBusy, ms) : void clearUnused(cache).catch(() => {}))
  setTimeout(look, ms).unref()
}
