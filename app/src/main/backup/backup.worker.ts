// All that the backup does on the disk: an audiobook alone is tens of thousands of files.

import { serve } from '../../common/thread-jobs.ts'
import { bringBack, compare, look } from './bring-back.ts'
import { bytesIn, readManifest } from './manifest.ts'
import { codeOf } from './names.ts'
import { tree } from './tree.ts'
import type { Source, Survey } from './types.ts'
import { keepBook, updateCopy } from './update-copy.ts'
import { isFolder, walk } from './walk.ts'

/** What a newer suite keeps is there, though it can't be counted: the next run says so. */
function manifestIn(root: string) {
  try {
    return readManifest(tree(root))
  } catch (error) {
    return codeOf(error) === 'newer' ? { at: 0, entries: new Map() } : null
  }
}

/** `root` is '' when no folder is chosen. */
function survey({ root, sources }: { root: string; sources: Source[] }): Survey {
  const what: Survey['what'] = {}
  for (const { kind, folder } of sources) {
    if (!isFolder(folder)) continue
    const files = walk(folder)
    what[kind] = { files: files.length, bytes: bytesIn(files) }
  }
  const manifest = root && manifestIn(root)
  if (!manifest) return { what, inCopy: null }
  return { what, inCopy: { at: manifest.at, files: manifest.entries.size, bytes: bytesIn(manifest.entries.values()) } }
}

const jobs = { survey, updateCopy, keepBook, compare, look, bringBack }

export type Jobs = typeof jobs
serve(jobs)
