// What a stopped export takes away again. The folder is the person's: a file goes only when it carries a name that
// this export writes and is no longer as it was before.

import { existsSync, readdirSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { bookFileName, numbered, safeTitle } from '../../render/export/details.ts'
import type { ExportFormat } from '../types.ts'
import type { Part } from './parts.ts'
import { TIMINGS } from './timings.ts'

export const STORE_FOLDER = 'Store files'
export const STORE_CHECK = 'Store check.txt'

function isStoreFile(name: string, parts: readonly Part[]) {
  if (name === STORE_CHECK || name === 'Retail Sample.mp3') return true
  // A chapter that is cut into pieces shifts the numbers.
  const [, title] = /^\d{2,} - (.*)\.mp3$/.exec(name) ?? []
  const whole = title?.replace(/ \(Part \d+ of \d+\)$/, '')
  return parts.some(part => [title, whole].includes(safeTitle(part.title)))
}

function isOwn(name: string, format: ExportFormat, title: string, parts: readonly Part[]) {
  if (format === 'store') return isStoreFile(name, parts)
  if (format === 'm4b') return name === `${bookFileName(title)}.m4b` || name === TIMINGS
  return parts.some((part, n) => name === `${numbered(n + 1, parts.length, part.title)}.${format}`)
}

/** Notes a folder as it is before the files are written; gives the function that removes what was written since. */
export function watchFolder(folder: string, format: ExportFormat, title: string, parts: readonly Part[]) {
  const look = () => {
    const names = existsSync(folder) ? readdirSync(folder).filter(name => isOwn(name, format, title, parts)) : []
    return new Map(names.map(name => [join(folder, name), stampOf(join(folder, name))]))
  }
  const before = look()
  return () => {
    for (const [file, stamp] of look()) if (stamp !== before.get(file)) rmSync(file, { force: true })
  }
}

function stampOf(file: string) {
  const found = statSync(file, { throwIfNoEntry: false })
  return [found?.ino, found?.mtimeMs, found?.size].join()
}
