import type { LibraryItem } from '../../../common/records/library-item.ts'
import type { Workspace } from '../../../common/records/route.ts'
import { QF } from '../../lib.ts'

/** So many `library.recent` answers at most. */
const RECENT = 30

/** All that the person has in a workspace, newest first. `recent` is what `library.recent` answered: often that is all. */
export async function allOf(ws: Workspace, recent: readonly LibraryItem[]): Promise<readonly LibraryItem[]> {
  if (recent.length < RECENT) return recent
  const all = await QF.call('library.every', ws).catch(() => recent)
  return all.length > recent.length ? all : recent
}
