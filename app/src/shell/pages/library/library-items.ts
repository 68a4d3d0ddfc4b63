// What the Library knows of its items, without the page: kinds, order, search, and what belongs to what.

import Fuse, { type FuseResult } from 'fuse.js'
import type { KeyedItem, LibraryKind } from '../../../common/records/library-item.ts'
import type { BookRef } from '../../../common/records/route.ts'

export type Group = 'all' | 'books' | 'comics' | 'audio' | 'covers'
export type Sort = 'recent' | 'title'

interface Kind {
  name: string
  icon: string
  group: Group
  /** Names its colour. */
  tint: string
}

export const KINDS: Record<LibraryKind, Kind> = {
  book: { name: 'Book', icon: 'book-open', group: 'books', tint: 'write' },
  manga: { name: 'Manga', icon: 'book-image', group: 'comics', tint: 'manga' },
  comic: { name: 'Comic', icon: 'book-image', group: 'comics', tint: 'manga' },
  audiobook: { name: 'Audiobook', icon: 'headphones', group: 'audio', tint: 'audio' },
  cover: { name: 'Cover', icon: 'image', group: 'covers', tint: 'covers' },
}

const UNKNOWN: Kind = { ...KINDS.book, group: 'all' }

export const kindOf = (item: KeyedItem) => (Object.hasOwn(KINDS, item.kind) ? KINDS[item.kind] : UNKNOWN)

export const GROUPS: readonly (readonly [Group, string])[] = [
  ['all', 'Everything'],
  ['books', 'Books'],
  ['comics', 'Manga and comics'],
  ['audio', 'Audiobooks'],
  ['covers', 'Covers'],
]

export const isGroup = (value: unknown): value is Group => GROUPS.some(([group]) => group === value)

export const inGroup = (item: KeyedItem, group: Group) => group === 'all' || kindOf(item).group === group

const FIELDS = [
  { name: 'title', weight: 0.7 },
  { name: 'kind', weight: 0.12, getFn: (item: KeyedItem) => kindOf(item).name },
  { name: 'sub', weight: 0.1 },
  { name: 'madeFor', weight: 0.08, getFn: (item: KeyedItem) => (item.kind === 'cover' && item.book?.title) || '' },
]

const SEARCH = { keys: FIELDS, threshold: 0.36, ignoreLocation: true, minMatchCharLength: 1, includeScore: true }

/** A list with what is looked up in it again and again. */
export interface Shelf {
  items: readonly KeyedItem[]
  counts: ReadonlyMap<Group, number>
  /**
   * Matches, best first; a mistyped letter still finds the book. Long lists are searched piece by piece with a pause
   * for the keys between; null when `current` said meanwhile that nobody waits any more.
   */
  find(query: string, current?: () => boolean): Promise<readonly KeyedItem[] | null>
  /** What "its cover" opens: the newest one made for a thing, else the newest of another thing that it wears too. */
  coverFor(item: KeyedItem): KeyedItem | undefined
  /** One that was only begun is no cover yet. */
  hasCover(item: KeyedItem): boolean
  /** The first audiobook made from a book. */
  audiobookOf(item: KeyedItem): KeyedItem | undefined
  byKey(key: string): KeyedItem | undefined
}

const PIECE = 500
/** No title is longer, and a page of text that was pasted would take minutes. */
const LONGEST_QUERY = 100

const pause = () =>
  new Promise<void>(resolve => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })

function finder(items: readonly KeyedItem[]): Shelf['find'] {
  // Made at the first search: a visit without one costs nothing.
  const pieces: Fuse<KeyedItem>[] = []
  return async (query, current = () => true) => {
    const found: FuseResult<KeyedItem>[] = []
    for (let at = 0; at * PIECE < items.length; at++) {
      if (at) await pause()
      if (!current()) return null
      pieces[at] ??= new Fuse(items.slice(at * PIECE, (at + 1) * PIECE), SEARCH)
      found.push(...pieces[at].search(query.trim().slice(0, LONGEST_QUERY)))
    }
    return found.sort((a, b) => a.score! - b.score!).map(match => match.item)
  }
}

function keepNewest(covers: Map<string, KeyedItem>, { ws, id }: BookRef, cover: KeyedItem) {
  const key = `${ws}:${id}`
  const other = covers.get(key)
  if (!other || cover.updated > other.updated) covers.set(key, cover)
}

export function shelf(items: readonly KeyedItem[]): Shelf {
  const covers = new Map<string, KeyedItem>()
  const alsoWorn = new Map<string, KeyedItem>()
  const audiobooks = new Map<string, KeyedItem>()
  const keys = new Map<string, KeyedItem>()
  const counts = new Map<Group, number>()
  for (const item of items) {
    keys.set(item.key, item)
    for (const [group] of GROUPS) if (inGroup(item, group)) counts.set(group, (counts.get(group) ?? 0) + 1)
    if (item.kind === 'cover') {
      if (item.book) keepNewest(covers, item.book, item)
      for (const wearer of item.also ?? []) keepNewest(alsoWorn, wearer, item)
    }
    if (item.fromBook && !audiobooks.has(String(item.fromBook))) audiobooks.set(String(item.fromBook), item)
  }
  const coverFor: Shelf['coverFor'] = ({ key }) => covers.get(key) ?? alsoWorn.get(key)
  return {
    items,
    counts,
    find: finder(items),
    coverFor,
    hasCover(item) {
      const made = coverFor(item)
      return !!(item.cover || made?.cover || made?.hasArt)
    },
    audiobookOf: item => (item.kind === 'book' ? audiobooks.get(String(item.id)) : undefined),
    byKey: key => keys.get(key),
  }
}

const titles = new Intl.Collator(undefined, { sensitivity: 'base', numeric: true })

/** With a query the order is the search's, unless titles are asked for. */
export function inOrder(items: readonly KeyedItem[], sort: Sort, query: string) {
  if (sort === 'title') return [...items].sort((a, b) => titles.compare(a.title, b.title))
  return query.trim() ? items : [...items].sort((a, b) => (b.updated || 0) - (a.updated || 0))
}
