// The files that the person brings in.

import { readFile, stat } from 'node:fs/promises'
import { delimiter } from 'node:path'
import type { Context } from '../context.ts'
import { qaPath } from '../core/qa-switches.ts'
import { line } from './ledger.ts'

/** In one report. */
export const MAX_BYTES = 30 * 1024 * 1024
/** In one choosing. */
const MAX_FILES = 60
export const TOO_LARGE = 'This file is too large (30 MB at most).'
export const UNREADABLE = 'This file couldn’t be read.'

/** A report to bring in, read only when its turn comes, or why it is refused. */
export type Offered = { name: string } & ({ bytes: () => Promise<unknown> } | { error: string })

/** The report's name without any folder, as the ledger keeps it. */
export const reportName = (path: string) => line(path.replace(/^.*[\\/]/s, ''), 200) || 'Report'

/** The paths chosen; null when the person thought better of it. */
async function choose(ctx: Context) {
  const said = qaPath(ctx.app, 'QF_QA_PICK_REPORT', 'QF_QA_PICK_FILE')
  if (said) return said.split(delimiter).filter(Boolean)
  const paths = await ctx.desktop.dialogs.open(ctx.win, {
    title: 'Bring in sales reports',
    kind: 'file',
    several: true,
    filters: [
      { name: 'Sales reports', extensions: ['xlsx', 'csv', 'txt', 'tsv', 'xls', 'gz'] },
      { name: 'All files', extensions: ['*'] },
    ],
  })
  return paths?.length ? paths : null
}

async function offer(path: string, place: number): Promise<Offered> {
  const name = reportName(path)
  if (place >= MAX_FILES) return { name, error: 'Only 60 files are read at a time. Bring this one in again.' }
  const found = await stat(path).catch(() => null)
  if (!found?.isFile()) return { name, error: 'This file couldn’t be opened.' }
  return found.size > MAX_BYTES ? { name, error: TOO_LARGE } : { name, bytes: () => readFile(path) }
}

/** The reports that the person chooses, in their order; null when they choose none. */
export async function chooseReports(ctx: Context) {
  const paths = await choose(ctx)
  return paths && Promise.all(paths.map(offer))
}
