// Members that are already called while their screens are not built yet. A screen that lands declares them in its own
// file and takes its lines out here.

import type { KeyedItem } from '../common/library-item.ts'
import type { BookRef, Route, Workspace } from '../common/route.ts'
import type { Child } from './kit/elements.ts'
import type {} from './lib.ts'
import type { CoverEditor, CoverUse } from './pages/covers/editor/types.ts'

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
    /** The public page as last heard; null while that is unknown, or the service has no sharing. */
    shareProfile?(): { open: boolean; url?: string; handle?: string } | null
    /** Its sheet; answers whether the page is public afterwards. */
    publicPage?(): Promise<boolean>

    publish?(thing: Thing, back?: Route, section?: string): unknown

    /** The entries of the cover editor's "Use it" menu. */
    coverUses?(editor: CoverEditor): CoverUse[]
    /** Puts the cover on the book or audiobook that it was made for. */
    coverUseOwn?(editor: CoverEditor): unknown
    /** The book that "Finish it for me" is finishing; with an id, only when it is that one. */
    finishing?(id?: string): Pick<BookRef, 'id' | 'title'> | null
    finishBar?(book: Pick<BookRef, 'id' | 'title'>, text: string, buttons?: (HTMLElement | null)[]): HTMLElement
  }
}

export type { Workspace }
