/*
 * Defines what can be done with a library item, and builds the menu that offers it. The menu
 * entries call the same small functions that the cards use, so a press on a card and its menu
 * behave alike. What a shelf already holds decides between opening a companion and making one, and
 * changes to covers end in a reload by the owner of the list.
 */
import type { KeyedItem, LibraryItem } from '../../../common/records/library-item.ts'
import type { Workspace } from '../../../common/records/route.ts'
import type {} from '../../frame/routing.ts'
import type { MenuItem } from '../../kit/overlays.ts'
import { QF } from '../../lib.ts'
import { copyCover, deleteCover } from '../covers/cover-deeds.ts'
import type { Shelf } from './library-items.ts'

/**
 * What the actions need from the list that shows the item: lookups among its items, the sharing
 * state, and a way to load it again.
 */
export interface Held {
  shelf: Shelf
  /** What is shared, by Library key. */
  shared: Record<string, { listed?: boolean } | undefined>
  reload(): unknown
}

export function openItem(item: KeyedItem) {
  // Covers belong to no workspace and have a page of their own in the shell; everything else opens
  // in its studio at the item's target.
  if (item.ws === 'cover') QF.go({ page: 'cover', id: item.id })
  else QF.open(item.ws, item.target)
}

export function makeCover(item: KeyedItem) {
  if (item.ws !== 'cover') QF.coverForBook({ ws: item.ws, id: item.id, title: item.title })
}

export function makeAudiobook(held: Held, item: KeyedItem) {
  // An existing audiobook is opened, so pressing again doesn't begin a second one.
  const made = held.shelf.audiobookOf(item)
  if (made) openItem(made)
  else QF.audiobookOfBook({ id: item.id, title: item.title })
}

async function remove(held: Held, item: KeyedItem) {
  // Reloads only when the deletion is reported as done; a refusal leaves the list alone.
  if (await deleteCover(item)) held.reload()
}

async function copy(held: Held, item: KeyedItem) {
  await copyCover(item)
  held.reload()
}

function goesWith(held: Held, item: KeyedItem): MenuItem[] {
  if (item.kind === 'cover') return [{ icon: 'copy', label: 'Make a copy', run: () => void copy(held, item) }]
  const { id, title } = item
  // Audiobooks store only the book's id, so the key is put together here: `1` becomes `write:1`.
  // If the shelf doesn't hold that book, the entry is left out.
  const source = item.kind === 'audiobook' && item.fromBook ? held.shelf.byKey(`write:${item.fromBook}`) : undefined
  return [
    source && { icon: 'book-open', label: 'Open the book it reads', run: () => openItem(source) },
    {
      icon: 'image',
      label: held.shelf.coverFor(item) ? 'Open its cover' : 'Make its cover',
      run: () => makeCover(item),
    },
    item.kind === 'book' && {
      icon: 'headphones',
      label: held.shelf.audiobookOf(item) ? 'Open its audiobook' : 'Make the audiobook',
      run: () => makeAudiobook(held, item),
    },
    item.kind === 'book' && {
      icon: 'panels-top-left',
      label: 'Make a manga or comic of it…',
      run: () => QF.mangaOfBook({ id, title }),
    },
  ]
}

/** What can be done with a thing, wherever the shell shows it. */
export function actions(held: Held, item: KeyedItem): MenuItem[] {
  const isCover = item.kind === 'cover'
  // Covers can't be published, and elsewhere the entry depends on `QF.publish` being there.
  // Publish and Share form one group: the line above it comes from Publish if that shows,
  // otherwise from Share, so there are never two.
  const publishes = !isCover && !!QF.publish
  const shares = !QF.sharingOff()
  return [
    { icon: isCover ? 'square-pen' : 'arrow-up-right', label: 'Open', run: () => openItem(item) },
    ...goesWith(held, item),
    publishes && '-',
    publishes && { icon: 'rocket', label: 'Publish…', run: () => QF.publish(item) },
    shares && !publishes && '-',
    shares && {
      icon: 'share-2',
      label: held.shared[item.key] ? 'Sharing…' : 'Share…',
      run: () => QF.share(item),
    },
    isCover && '-',
    isCover && { icon: 'trash-2', label: 'Delete', danger: true, run: () => void remove(held, item) },
  ]
}

/**
 * Used when a row names no kind itself; a kind on the row wins.
 */
const KIND_OF = { write: 'book', audio: 'audiobook', manga: 'manga' } as const

/** A row of another list as a Library item, when the Library does not hold it. */
export const asItem = (ws: Workspace, row: LibraryItem): KeyedItem => ({
  ...row,
  key: `${ws}:${row.id}`,
  ws,
  kind: row.kind || KIND_OF[ws],
})
