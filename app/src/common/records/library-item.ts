import type { BookRef, StudioTarget, Workspace } from './route.ts'

/** So many books the account lists, and as many manga and comics: the newest. */
export const MOST_LISTED = 60

export type LibraryKind = 'book' | 'manga' | 'comic' | 'audiobook' | 'cover'

/** One thing that the person made, as every list of the shell shows it. */
export interface LibraryItem {
  kind: LibraryKind
  id: string
  title: string
  /** One line under the title; '' when there is none. */
  sub: string
  /** Milliseconds since 1970; 0 when unknown. */
  updated: number
  /** '', a `data:image/` address or a `qf-media://thumb/` address. */
  cover: string
  /** What opens it in its studio; a cover has none. */
  target?: StudioTarget
  /** The Write book that an audiobook was made from; '' for one of its own, and for all else. */
  fromBook: string
  /** Audiobooks: how much is recorded, 0 to 100; null when there is nothing to record yet. */
  recorded?: number | null
  /** Where an audiobook can be heard, or ''. */
  listenUrl: string
  /** Covers: 'ebook', 'print' or 'square'. */
  size?: string
  /** Covers: what it was made for. */
  book?: BookRef | null
  /** Covers: what else wears it. */
  also?: readonly BookRef[]
  hasArt?: boolean
}

/** With its key across the suite: 'write:12', 'manga:3', 'audio:<project>', 'cover:<id>'. */
export interface KeyedItem extends LibraryItem {
  key: string
  ws: Workspace | 'cover'
}
