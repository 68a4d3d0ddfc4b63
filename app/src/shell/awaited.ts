// Members that are already called while their screens are not built yet. A screen that lands declares them in its own
// file and takes its lines out here.

import type { KeyedItem, LibraryItem } from '../common/library-item.ts'
import type { BookRef, Route, Workspace } from '../common/route.ts'
import type { Child } from './kit/elements.ts'
import type {} from './lib.ts'

/** A thing of the Library, as the Share sheet and the Publish desk take it. */
export type Thing = Pick<KeyedItem, 'kind' | 'id' | 'title'> & Partial<KeyedItem>

declare module './lib.ts' {
  interface Forge {
    /** The Write book that the studio shows. */
    bookOnScreen?(): { id: string; title: string; publishing: boolean } | null
    /** Top-bar buttons for what the studio shows. */
    bookActions?(): Child
    /** A line under the top bar of a studio. */
    publishStrip?(): HTMLElement | null
    coverForBook?(book: BookRef, back?: Route): unknown
    audiobookOfBook?(book: Pick<BookRef, 'id' | 'title'>): unknown
    mangaOfBook?(book: Pick<BookRef, 'id' | 'title'>, format?: string): unknown

    share?(thing: Thing): unknown
    sharingOff?(): boolean
    /** What is shared, by Library key; null when the service has no sharing. */
    sharedMap?(force?: boolean): Promise<Record<string, { listed?: boolean }> | null>
    shareActions?(): Child
    shareWarm?(): unknown

    publish?(thing: Thing, back?: Route, section?: string): unknown

    /** A Write book that the person chooses. */
    pickBook?(title?: string): Promise<LibraryItem | null | undefined>
    /** The newest cover made for each thing, by "<workspace>:<id>". */
    wornCovers?: { (): Promise<Record<string, string>>; stale(): void }
  }
}

export type { Workspace }
