// A book's last steps: joined, exported, and sent to the person's own audiobook server.

import { existsSync } from 'node:fs'
import { rmdir } from 'node:fs/promises'
import { recordOf, stringOf } from '../../../common/values.ts'
import type { ExportRequest, ExportResult } from '../../studio/types.ts'
import type { AbsConnection, AbsState } from '../abs/abs.ts'
import { exportFolder, lastM4b, noteOwner } from '../export-folder.ts'
import { insideRoots } from '../media.ts'
import type { WithMedia } from '../table.ts'
import type { Booted, Host } from '../types.ts'
import { type Group, longJobs, type Media, media, type Plain } from './forward.ts'

declare module '../table.ts' {
  interface AudioApi {
    'render.chapter': Media<'render'>
    /** While sentences are not recorded it fails, unless `allowGaps`, with the chapters as `notReady`. */
    'export.book': (pid: string, request?: Omit<ExportRequest, 'outDir'>) => WithMedia<ExportResult>
    'export.cancel': Plain<'cancelExport'>
    'abs.state': () => AbsState
    /** An empty token keeps the saved one. */
    'abs.connect': (address: string, token: string) => AbsConnection
    'abs.choose': (library: string, libraryName: string, folder: string, folderPath: string) => AbsState
    'abs.forget': () => AbsState
    /** Sends the book's last export, when that is an M4B. */
    'abs.send': (pid: string, options?: { overwrite?: boolean }) => { url: string; folder: string }
  }
}

export function exportRequests(host: Host, booted: Booted) {
  const { studio, abs } = booted
  const { keptAwake } = longJobs(host, booted)

  async function exportBook(pid: unknown, request: unknown) {
    const book = studio.project(pid)
    const outDir = await exportFolder(book, studio.paths.projects, host.folders.exports())
    const isNew = !existsSync(outDir)
    try {
      return await studio.exportBook(pid, { ...recordOf(request), outDir })
    } catch (error) {
      // Only an empty folder can be removed this way.
      if (isNew) await rmdir(outDir).catch(() => {})
      throw error
    } finally {
      await noteOwner(outDir, book.id)
    }
  }

  async function send(pid: unknown, options: unknown) {
    const book = studio.project(pid)
    const { title, author, series, seriesNumber, description, narratorCredit, lastExport } = book.data
    const roots = host.folders.mediaRoots()
    const sent = await abs.upload({
      file: (await lastM4b(book.data, roots))?.file ?? null,
      cover: (await insideRoots(book.coverFile, roots)) ? book.coverFile : null,
      title,
      author,
      series,
      seriesNumber,
      description,
      narrator: narratorCredit || studio.narratorCredit(pid),
      overwrite: recordOf(options).overwrite === true,
    })
    book.data.abs = { at: Date.now(), export: lastExport?.at, folder: sent.folder }
    book.save()
    return sent
  }

  return {
    'render.chapter': (pid, cid) => media(studio.render(pid, cid)),
    'export.book': (pid, request) => media(keptAwake('export', pid, () => exportBook(pid, request))),
    'export.cancel': () => studio.cancelExport(),
    'abs.state': () => abs.state(),
    'abs.connect': (address, token) => abs.connect(stringOf(address), stringOf(token)),
    'abs.choose': (library, name, folder, path) =>
      abs.choose(stringOf(library), stringOf(name), stringOf(folder), stringOf(path)),
    'abs.forget': () => abs.forget(),
    'abs.send': (pid, options) => keptAwake('share', pid, () => send(pid, options)),
  } satisfies Group
}
