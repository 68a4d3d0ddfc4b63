// A thing that is only known by its name, as every list of the Library holds it: with its picture, and the book that it
// was made from. What is shared or published needs all of that.

import type { KeyedItem, LibraryKind } from '../../../common/records/library-item.ts'
import type { BookRef } from '../../../common/records/route.ts'
import { inTime } from '../../../common/time.ts'
import { QF } from '../../lib.ts'

const PATIENCE_MS = 4000
export const KIND = { write: 'book', manga: 'manga', audio: 'audiobook', cover: 'cover' } as const

/** `title` and `kind` are the screen's own, which may be newer than the lists. */
interface Named extends Pick<BookRef, 'id' | 'title'> {
  ws: KeyedItem['ws']
  kind?: LibraryKind
}

export async function wholeThing({ ws, id, title, kind = KIND[ws] }: Named): Promise<KeyedItem> {
  const key = `${ws}:${id}`
  const all = await QF.call('library.all', false).catch(() => null)
  const known = all?.items.find(item => item.key === key)
  const named = { key, ws, id, kind: known?.kind ?? kind, title: title || known?.title || 'Untitled' }
  if (known && (known.cover || ws !== 'manga')) return { ...known, ...named }
  // It was made, or drawn, since the lists were read.
  const lists = ws === 'cover' ? null : QF.call('library.recent', ws, true).catch(() => null)
  const newest = await inTime(Promise.resolve(lists), PATIENCE_MS, () => null)
  const found = newest?.find(item => item.id === id) ?? known
  return { sub: '', updated: 0, cover: '', fromBook: '', listenUrl: '', ...found, ...named }
}
