import { type Dir, opendirSync, readdirSync, realpathSync, type Stats, statSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { available, isInside } from '../store/models-folder.ts'
import type { CachedInfo, OwnRecord } from '../store/own-record.ts'
import { type Classification, inspect, isClassification, splitSet, UNSAFE_EXTS } from './model-inspect.ts'
import type { FolderReport, OwnItem, Place } from './own-entries.ts'

export { clean } from '../store/own-record.ts'
export { inspect, REASONS, readGguf, readSafetensors, realName, splitSet } from './model-inspect.ts'
export type { FolderReport, OwnItem } from './own-entries.ts'
export { adoptKnown, dropInstalled, entries, idFor, textMemory } from './own-entries.ts'

export const EXTS = /\.(gguf|safetensors)$/i
const MAX_DEPTH = 4
const MAX_ENTRIES = 20_000
/** Raise it when files are classified in another way: every file is then looked at again. */
export const INFO_VERSION = 2

const NOT_ENTERED = /^(node_modules|\$recycle\.bin|system volume information)$/i

export interface SkippedFile extends Place {
  reason: string
}

/** The path with every link resolved, or as it is. */
export function real(path: string) {
  try {
    return realpathSync.native(path)
  } catch {
    return resolve(path)
  }
}

/** Whether a path is one of the folders, lies inside one or holds one, wherever links lead. */
export function clashes(path: string, dirs: readonly string[]) {
  const place = real(path)
  return dirs.map(real).some(dir => isInside(place, dir) || isInside(dir, place))
}

function quietly<T>(read: () => T) {
  try {
    return read()
  } catch {
    return null
  }
}

/** The model files in a folder and a few levels below it; a whole drive stays quick. */
export function listFiles(folder: string) {
  const files: string[] = []
  const folders = [{ dir: resolve(folder), depth: 0 }]
  let seen = 0
  // Level by level: what lies near the top is found even when a deep folder uses up the count.
  for (const { dir, depth } of folders) {
    const handle: Dir | null = quietly(() => opendirSync(dir))
    try {
      for (let entry = handle?.readSync(); entry; entry = handle?.readSync()) {
        if (++seen > MAX_ENTRIES) return files
        if (entry.name.startsWith('.')) continue
        const path = join(dir, entry.name)
        if (entry.isDirectory()) {
          if (depth < MAX_DEPTH && !NOT_ENTERED.test(entry.name)) folders.push({ dir: path, depth: depth + 1 })
        } else if (entry.isFile() && (EXTS.test(entry.name) || UNSAFE_EXTS.test(entry.name))) files.push(path)
      }
    } catch {
      // A folder that can't be read to its end gives what it gave.
    } finally {
      handle?.closeSync()
    }
  }
  return files
}

/** Whether a file's classification holds as long as the file: other pieces of a set and permissions change without it. */
const lasts = (file: string, info: Classification) =>
  !splitSet(file)?.first && (info.kind !== undefined || info.skip !== 'unreadable')

/** The file itself, whatever leads to it; '' where the file system gives no numbers. */
function identity(file: string) {
  const found = quietly(() => statSync(file, { bigint: true }))
  return found?.ino ? `${found.dev}:${found.ino}` : ''
}

/** Looks at everything the person added. `cache` is brought up to date in place. */
export function collect(
  own: Pick<OwnRecord, 'files' | 'dirs' | 'hidden'>,
  cache: Record<string, CachedInfo>,
  options: {
    /** The suite's own download folders. */
    skipDirs?: readonly string[]
    /** Files of the suite's installed models. */
    appFiles?: readonly string[]
  } = {},
) {
  const items: OwnItem[] = []
  const skipped: SkippedFile[] = []
  const skipDirs = (options.skipDirs ?? []).map(real)
  const hidden = new Set(own.hidden.map(path => resolve(path)))
  const appFiles = new Set((options.appFiles ?? []).map(identity))
  const looked = new Set<string>()
  const reached = new Set<string>()

  function classify(file: string, found: Stats): Classification {
    const known = Object.hasOwn(cache, file) ? cache[file] : undefined
    const fresh = known?.v === INFO_VERSION && known.size === found.size && known.mtimeMs === found.mtimeMs
    if (fresh && isClassification(known.info) && lasts(file, known.info)) return known.info
    const info = inspect(file, found)
    cache[file] = { v: INFO_VERSION, size: found.size, mtimeMs: found.mtimeMs, info: { ...info } }
    return info
  }

  function look(path: string, source: Place['source'], report?: FolderReport) {
    const place: Place = { file: resolve(path), source, dir: report?.dir ?? '' }
    const { file } = place
    if (looked.has(file) || hidden.has(file)) return
    looked.add(file)
    const found = quietly(() => statSync(file))
    if (!found) {
      if (source === 'file') items.push({ ...place, info: null, missing: true })
      return
    }
    const self = identity(file)
    if (self && reached.has(self)) return
    reached.add(self)
    if (self && appFiles.has(self)) {
      if (report) report.installedCopies++
      return
    }
    const where = real(file)
    if (skipDirs.some(dir => isInside(where, dir))) return
    const info = classify(file, found)
    if (info.kind === undefined) {
      if (info.reason) skipped.push({ ...place, reason: info.reason })
      return
    }
    items.push({ ...place, info })
    if (report && info.kind !== 'vision') report.found++
  }

  for (const file of own.files) look(file, 'file')
  const folders = own.dirs.map(dir => {
    const appFolder = clashes(dir, skipDirs)
    const report: FolderReport = { dir, available: available(dir), appFolder, installedCopies: 0, found: 0 }
    for (const file of listFiles(dir)) look(file, 'folder', report)
    return report
  })
  // A picked writer brings the picture readers beside it along.
  for (const item of items.filter(({ source, info }) => source === 'file' && info?.kind === 'text')) {
    const dir = dirname(item.file)
    for (const name of quietly(() => readdirSync(dir)) ?? [])
      if (/mmproj.*\.gguf$/i.test(name)) look(join(dir, name), 'file')
  }
  for (const file of Object.keys(cache)) if (!looked.has(file)) delete cache[file]
  return { items, skipped, folders }
}
