// One export, from the press to its files. It goes on when the person leaves the tab, and shows again when they return.

import { isCancelled, messageOf } from '../../../../common/errors.ts'
import type { ExportFormat } from '../../../render/export/formats.ts'
import { RequestError } from '../../kit/failure.ts'
import { A } from '../../kit/lib.ts'
import { saveDetails } from './details.ts'
import { gapsQuestion } from './export-words.ts'
import { showExportFailure } from './results.ts'

export interface Running {
  /** Without the figure: they are read out at each change. */
  words: string
  /** Of the file being written; null while there is no figure. */
  pct: number | null
  stopping: boolean
}

/** By book. The studio makes one at a time, and refuses the others itself. */
export const running = new Map<string, Running>()

export function stopExport(pid: string) {
  const run = running.get(pid)
  if (!run || run.stopping) return
  Object.assign(run, { stopping: true, words: 'Stopping…' })
  A.call('export.cancel').catch(() => {})
}

async function exportAsking(pid: string, format: ExportFormat, run: Running) {
  const exportNow = (allowGaps?: true) =>
    run.stopping ? null : A.call('export.book', pid, allowGaps ? { format, allowGaps } : { format })
  // The files must carry what was typed a moment ago.
  await saveDetails(pid)
  try {
    return await exportNow()
  } catch (error) {
    if (!(error instanceof RequestError && error.notReady)) throw error
    // Only the export may have found sound that is gone: the book's buttons then offer to record it.
    A.project.reload()
    const { title, text } = gapsQuestion(error.notReady)
    return (await A.confirm(title, text, 'Export anyway')) ? exportNow(true) : null
  }
}

function tellEnd(error: unknown) {
  if (isCancelled(error))
    A.toast('Export stopped. The unfinished file was taken away; your recordings are kept.', '', 6000)
  else showExportFailure(messageOf(error))
  return null
}

/** `moved` hears every change of `running`. Null when nothing was made; the person has been told why. */
export async function runExport(pid: string, format: ExportFormat, moved: () => void) {
  if (running.has(pid)) return null
  const run: Running = { words: '', pct: null, stopping: false }
  running.set(pid, run)
  moved()
  const stopHearing = A.on('export', ({ phase, fraction }) => {
    if (run.stopping || (!phase && fraction === undefined)) return
    run.pct = phase ? null : Math.round((fraction ?? 0) * 100)
    run.words = phase ? `${phase}…` : 'Writing the file…'
    moved()
  })
  // Before a window opens, so that it has the Export button to give the keyboard back to.
  const end = () => {
    stopHearing()
    running.delete(pid)
    moved()
  }
  return exportAsking(pid, format, run).finally(end).catch(tellEnd)
}
