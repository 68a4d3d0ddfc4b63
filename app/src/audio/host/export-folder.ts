// Where a book's export goes: a folder named after its title, which holds nothing but what this very book made. And what
// of it may leave the computer.

import { readdir, readFile } from 'node:fs/promises'
import { dirname, extname, join, relative, sep } from 'node:path'
import { wholeName } from '../../common/files/file-name.ts'
import { writeHidden } from '../../common/files/hidden-file.ts'
import { parseJson } from '../../common/files/json.ts'
import { recordOf, stringOf } from '../../common/values.ts'
import { TIMINGS } from '../studio/export/timings.ts'
import type { BookRecord } from '../studio/types.ts'
import { insideRoots } from './media.ts'

/** A title comes from a file or a web page: it must never lead out of the exports folder, as ".." would. */
export const safeName = (title: string) => wholeName(title, 'Audiobook', { sign: '' })

/** Some systems tell neither letter case nor a closing dot apart. */
const folded = (name: string) => name.toLowerCase().replace(/[. ]+$/, '')

/** The folder of the exports folder that a book's last export lies in: '..' or '' when there is none. */
function folderUsedBy(record: unknown, exports: string) {
  const outDir = stringOf(recordOf(recordOf(record).lastExport).outDir)
  return outDir && relative(exports, outDir).split(sep)[0]
}

/** Holds the id of the book that an export folder belongs to: it outlasts a new title, an older record and a move. */
const OWNER = '.audiobook'

const ownerOf = (folder: string) => readFile(join(folder, OWNER), 'utf8').catch(() => '')

/** Or not there, or out of reach: the export itself finds that out. */
const isEmpty = (folder: string) =>
  readdir(folder).then(
    names => !names.length,
    () => true,
  )

/** Once the folder holds an export. One that was never made stays away. */
export async function noteOwner(folder: string, id: string) {
  if ((await isEmpty(folder)) || (await ownerOf(folder)) === id) return
  // The book's own record says it too.
  await writeHidden(join(folder, OWNER), id).catch(() => {})
}

interface Exporting {
  id: string
  data: { title: string }
}

export async function exportFolder(book: Exporting, projects: string, exports: string) {
  const taken = new Set<string>()
  for (const id of await readdir(projects)) {
    const text = id === book.id ? '' : await readFile(join(projects, id, 'project.json'), 'utf8').catch(() => '')
    const used = text.includes('"lastExport"') && folderUsedBy(parseJson(text), exports)
    if (used) taken.add(folded(used))
  }
  const title = safeName(book.data.title ?? '')
  const own = folderUsedBy(book.data, exports)
  async function isOwn(name: string) {
    const folder = join(exports, name)
    const owner = await ownerOf(folder)
    if (owner) return owner === book.id
    return !taken.has(folded(name)) && (folded(name) === folded(own) || isEmpty(folder))
  }
  let name = own.replace(/ \(\d+\)$/, '') === title ? own : title
  for (let n = 2; !(await isOwn(name)); n++) name = `${title} (${n})`
  return join(exports, name)
}

/**
 * The M4B of a book's last export, and its timings; null when there is none where the studio puts its files. A book may
 * come from somebody else, whose record could name any file of this computer.
 */
export async function lastM4b({ lastExport }: Pick<BookRecord, 'lastExport'>, roots: readonly string[]) {
  const file = lastExport?.format === 'm4b' ? stringOf(lastExport.files?.[0]) : ''
  if (extname(file).toLowerCase() !== '.m4b' || !(await insideRoots(file, roots))) return null
  const timings = join(dirname(file), TIMINGS)
  return { file, timings: lastExport?.timings && (await insideRoots(timings, roots)) ? timings : null }
}
