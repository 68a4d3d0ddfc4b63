// A chapter that was renamed, moved or removed since the last export has its old file beside the new ones, and would be
// uploaded with them. Only what the book's record names is taken away.

import { rm } from 'node:fs/promises'
import { basename, dirname, resolve } from 'node:path'
import { textsOf } from '../checks.ts'
import type { Book } from '../projects/book.ts'
import type { ExportFormat } from '../types.ts'

/** The files, one a chapter, that the last export in this format left in this folder. */
export function chaptersLeft({ book, format, outDir }: { book: Book; format: ExportFormat; outDir: string }) {
  const { lastExport } = book.data
  const files = lastExport?.format === format ? lastExport.files : lastExport?.earlier?.[format]
  return textsOf(files).filter(
    file => dirname(resolve(file)) === resolve(outDir) && /^\d{2,} - .*\.(?:mp3|flac|wav)$/.test(basename(file)),
  )
}

/** One that another program holds open stays. */
export async function removeOutdated(before: readonly string[], made: readonly string[]) {
  const now = new Set(made.map(file => resolve(file).toLowerCase()))
  // Where letter case makes no difference, a title that only changed its own is the new file.
  for (const file of before) if (!now.has(resolve(file).toLowerCase())) await rm(file, { force: true }).catch(() => {})
}
