// The disk's side of a run: what changed goes into the copy. For the worker.

import { mkdirSync, readFileSync } from 'node:fs'
import { messageOf } from '../../common/errors.ts'
import type { Job } from '../../common/thread-jobs.ts'
import { isCutShort } from './cut-short.ts'
import { keepLedger, LEDGER } from './ledgers.ts'
import { type Entries, readManifest, writeManifest } from './manifest.ts'
import { codeOf, isDiskFull } from './names.ts'
import { fromFile, fromText, type Tree, tree } from './tree.ts'
import type { Kind, Source } from './types.ts'
import { lookAt, type Stamp, walk } from './walk.ts'

export interface Update {
  /** The copy's own folder; the one that holds it must exist. */
  root: string
  sources: Source[]
  /** Not 0 once it is to end after the file in hand. */
  stop: Int32Array
}

export type CopyNews = { kind: Kind; done: number; total: number } | { warning: string }

const NEWS_MS = 250
/** A drive that refuses every file must not fill the log. */
export const MOST_WARNINGS = 100

const READ_ME = [
  'This folder is a backup made by Quillane Forge.',
  '',
  'covers, titles, audiobooks, voices, sales: what the app keeps on your computer.',
  'books: the words of each book you wrote, one file a book.',
  '',
  'To bring it back: in Quillane Forge open Settings, Backup, and choose "Bring back from a backup".',
  'Nothing here is ever deleted by the app.',
]

export const reasonOf = (error: unknown) => codeOf(error) ?? messageOf(error)

const isThere = (root: string) => !!lookAt(root)?.isDirectory()

function changedFiles(copy: Tree, entries: Entries, sources: Source[], job: Job<CopyNews>) {
  const changed: (Stamp & { kind: Kind; key: string; from: string })[] = []
  for (const { kind, folder } of sources)
    for (const { path, size, mtime } of walk(folder)) {
      const key = `${kind}/${path}`
      const known = entries.get(key)
      const copied = copy.file(key)?.size ?? 0
      if (known?.size === size && known.mtime === mtime && copied === size) continue
      const from = `${folder}/${path}`
      // The copy may be all that is left of the rest.
      if (size < copied && isCutShort(from, copy.at(key)))
        job.progress({ warning: `A file here was cut short; its copy stays whole (${key}).` })
      else changed.push({ kind, key, from, size, mtime })
    }
  return changed
}

function writeReadMe(copy: Tree) {
  try {
    copy.put('Read me.txt', fromText(READ_ME.map(line => `${line}\r\n`).join('')))
  } catch {}
}

/** Throws when the copy itself can't be made or kept; a single file that fails is counted. */
export function updateCopy({ root, sources, stop }: Update, job: Job<CopyNews>) {
  // Also fails on a link of that name.
  if (!isThere(root)) mkdirSync(root)
  const copy = tree(root)
  const entries: Entries = readManifest(copy)?.entries ?? new Map()
  const changed = changedFiles(copy, entries, sources, job)
  const made = { copied: 0, bytes: 0, failed: 0, done: 0, total: changed.length, full: false }

  let toldAt = Number.NEGATIVE_INFINITY
  for (const { kind, key, from, size, mtime } of changed) {
    if (made.full || Atomics.load(stop, 0)) break
    try {
      if (key === LEDGER) keepLedger(copy, from)
      copy.put(key, fromFile(from))
      entries.set(key, { size, mtime })
      made.copied++
      made.bytes += size
    } catch (error) {
      if (!isThere(root)) throw error
      made.full = isDiskFull(error)
      if (++made.failed <= MOST_WARNINGS)
        job.progress({ warning: `A file couldn’t be copied (${key}): ${reasonOf(error)}` })
    }
    made.done++
    if (performance.now() - toldAt <= NEWS_MS) continue
    toldAt = performance.now()
    job.progress({ kind, done: made.done, total: made.total })
  }

  try {
    writeManifest(copy, entries)
  } catch (error) {
    if (!isDiskFull(error)) throw error
    made.full = true
  }
  writeReadMe(copy)
  return made
}

/** False when the book's file says just this already. */
export function keepBook({ root, name, text }: { root: string; name: string; text: string }) {
  const copy = tree(root)
  const path = `books/${name}`
  if (copy.file(path) && readFileSync(copy.at(path), 'utf8') === text) return false
  copy.put(path, fromText(text))
  return true
}
