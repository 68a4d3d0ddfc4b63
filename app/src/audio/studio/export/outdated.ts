// A chapter that was renamed, moved or removed since the last export has its old file beside the new ones, and would be
// uploaded with them. It is taken away while it is just as the export left it: under the same name may lie by now what
// another book exported, or what the person made of it.

import { lstat, rm } from 'node:fs/promises'
import { basename, dirname, extname, resolve } from 'node:path'
import { recordOf } from '../../../common/values.ts'
import { type ExportFormat, FORMAT_IDS, isPerPart } from '../../render/export/formats.ts'
import type { Book } from '../projects/book.ts'

const ENDINGS = FORMAT_IDS.filter(isPerPart).map(format => `.${format}`)
const isChapters = (file: string) => /^\d{2,} - /.test(basename(file)) && ENDINGS.includes(extname(file))

async function stampOf(file: string) {
  const found = await lstat(file).catch(() => null)
  return found?.isFile() ? `${found.mtimeMs} ${found.size}` : ''
}

/** Notes the files, one a chapter, that an export of the whole book made. */
export async function noteChapters({ data }: Book, format: ExportFormat, files: readonly string[]) {
  const { lastExport } = data
  if (!lastExport) return
  const stamps: [string, string][] = []
  for (const file of files) if (isChapters(file)) stamps.push([file, await stampOf(file)])
  // Those in another folder are still there when that one is chosen again.
  const elsewhere = Object.entries(lastExport.chapters?.[format] ?? {}).filter(
    ([file]) => dirname(resolve(file)) !== resolve(lastExport.outDir),
  )
  lastExport.chapters = { ...lastExport.chapters, [format]: Object.fromEntries([...elsewhere, ...stamps]) }
}

/** Takes away what the last export in this format left in the folder and this one did not make again. */
export async function removeOutdated({ data }: Book, format: ExportFormat, outDir: string, made: readonly string[]) {
  const now = new Set(made.map(file => resolve(file)))
  for (const [file, stamp] of Object.entries(recordOf(data.lastExport?.chapters?.[format]))) {
    if (now.has(resolve(file)) || dirname(resolve(file)) !== resolve(outDir) || !isChapters(file)) continue
    // One that another program holds open stays.
    if (stamp && stamp === (await stampOf(file))) await rm(file, { force: true }).catch(() => {})
  }
}
