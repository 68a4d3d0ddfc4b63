// The files that the person brings in and the one that their sales are saved to.

import { readFileSync } from 'node:fs'
import { readFile, stat, writeFile } from 'node:fs/promises'
import { basename, delimiter, join } from 'node:path'
import { PersonError } from '../../common/errors.ts'
import type { Context } from '../context.ts'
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

/** What a test says in place of the person, in a copy run from source; a value ending in .pick names a file with it. */
function told(ctx: Context, ...switches: string[]) {
  const value = ctx.app.isPackaged ? undefined : switches.map(name => process.env[name]).find(Boolean)
  return value?.endsWith('.pick') ? readFileSync(value, 'utf8').trim() : value
}

/** The paths chosen; null when the person thought better of it. */
async function choose(ctx: Context) {
  const said = told(ctx, 'QF_QA_PICK_REPORT', 'QF_QA_PICK_FILE')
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

export type Saved = { ok: true; path: string; name: string; bytes: number } | { ok: false; cancelled: true }

/** Asks where, and saves the sales there as a spreadsheet. */
export async function saveSheet(ctx: Context, bytes: Uint8Array): Promise<Saved> {
  const name = 'Sales.csv'
  const folder = told(ctx, 'QF_QA_SAVE_DIR')
  const path = folder
    ? join(folder, name)
    : await ctx.desktop.dialogs.save(ctx.win, {
        title: 'Save',
        startAt: inDownloads(ctx, name),
        filters: [{ name: 'Spreadsheet (CSV)', extensions: ['csv'] }],
      })
  if (!path) return { ok: false, cancelled: true }
  try {
    await writeFile(path, bytes)
  } catch (cause) {
    throw new PersonError('That couldn’t be saved there. Choose another place.', { cause })
  }
  return { ok: true, path, name: basename(path), bytes: bytes.length }
}

function inDownloads(ctx: Context, name: string) {
  try {
    return join(ctx.app.getPath('downloads'), name)
  } catch {
    return name
  }
}
