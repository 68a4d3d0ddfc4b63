// A killed export leaves its working files, many times the size of the audiobook, under names that no file manager shows.
// So each export is noted until it ends, and the next start tidies up after one that did not.

import { lstatSync, mkdirSync, rmSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { writeFileAtomic } from '../../../common/files/atomic-file.ts'
import { readJson } from '../../../common/files/json-file.ts'
import { recordOf, stringOf } from '../../../common/values.ts'
import { isId } from '../../book/project/project-files.ts'
import type { StudioCore } from '../core.ts'
import { clearWork, isWorkFolder } from './work-folder.ts'

type Noted = Pick<StudioCore, 'paths'>

/** Between this computer and the one that keeps a shared folder. */
const CLOCKS_DIFFER_MS = 60_000

const noteIn = ({ paths }: Noted) => join(paths.userData, 'exporting.json')

/** Where an export keeps the chapters it joined: to play one meanwhile joins it anew, under the usual name. */
export const ownJoins = ({ dir }: { dir: string }) => join(dir, 'render', 'export')

/** Goes on without the note where that can't be written. */
export function noteBegun(studio: Noted, { dir }: { dir: string }, outDir: string) {
  try {
    mkdirSync(studio.paths.userData, { recursive: true })
    writeFileAtomic(noteIn(studio), JSON.stringify({ dir, outDir }))
  } catch {}
}

export function noteEnded(studio: Noted) {
  try {
    rmSync(noteIn(studio), { force: true })
  } catch {}
}

/** On a disk that is away they wait for a later start. */
export async function clearKilled(studio: Noted & Pick<StudioCore, 'exporting'>) {
  const noted = recordOf(readJson(noteIn(studio)))
  const [dir, outDir] = [stringOf(noted.dir), stringOf(noted.outDir)]
  if (!outDir) return
  try {
    const begun = lstatSync(noteIn(studio)).mtimeMs - CLOCKS_DIFFER_MS
    // A network drive that is away may take minutes to say so: the start doesn't wait for it.
    const names = await readdir(outDir)
    // From here on at once, before another export can write there.
    if (studio.exporting) return
    // An older one is no work of that export.
    for (const work of names.filter(isWorkFolder).map(name => join(outDir, name)))
      if (lstatSync(work).mtimeMs > begun) clearWork(work, outDir)
    // Only ever in a book of this studio's.
    if (isId(basename(dir)))
      rmSync(ownJoins({ dir: join(studio.paths.projects, basename(dir)) }), { recursive: true, force: true })
    noteEnded(studio)
  } catch {}
}
