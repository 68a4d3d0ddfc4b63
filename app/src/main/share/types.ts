// The person's shelf on the accounts service, as the Share screens and the Publish desk get it.

import type { Cancelled } from '../../common/result.ts'
import type { Failure } from '../core/service-answers.ts'

export type { Failure }

export type ShareKind = 'book' | 'manga' | 'comic' | 'audiobook' | 'cover'

export interface ShelfItem {
  id: number
  /** The shelf's: 'book', 'comic', 'audiobook' or 'cover'. */
  kind: string
  /** The Library key. */
  ref: string
  title: string
  blurb: string
  /** On the public page; else by private link only. */
  listed: boolean
  adult: boolean
  /** Its page; '' when the service named one elsewhere. */
  url: string
  hasCover: boolean
  hasBody: boolean
  hasAudio: boolean
  /** Where all of it can be read or heard. */
  link: string
  views: number
  /** The service took it down. */
  removed: boolean
}

/** The public page. */
export interface ShareProfile {
  handle: string
  name: string
  bio: string
  open: boolean
  url: string
}

export interface Shelf {
  ok: true
  profile: ShareProfile
  items: ShelfItem[]
}

export interface ShareAsked {
  key: string
  kind: ShareKind
  id: string
  title: string
  blurb?: string
  listed?: boolean
  adult?: boolean
  /** A book's chapters; 'keep' leaves those that were shared before. */
  read?: 'none' | 'first' | 'all' | 'keep'
  listen?: boolean
  link?: string
  /** A picture that the window drew, as a data address. */
  cover?: string
  /** The picture's address in the Library. */
  shown?: string
  /** Only the words and who sees it change, and the picture if it did. */
  quick?: boolean
  /** The mark of the picture as this computer knows it to be on the page; '' for another's. Left out: there is none. */
  sentPicture?: string
}

/** For an address that is not on the accounts service there is no sentence. */
type NotDone = { ok: false; error?: string }

declare module '../context.ts' {
  interface Api {
    /** `true` reads again; 'act' also asks again, after a minute, about a service that had no shelf. */
    'share.state': (force?: boolean | 'act') => Promise<Shelf | Failure>
    /** `picture` is the mark of the one that the thing has here now, or ''. */
    'share.put': (what: ShareAsked) => Promise<{ ok: true; item: ShelfItem; picture: string } | Failure>
    'share.remove': (id: number) => Promise<{ ok: true } | Failure>
    'share.profile': (
      patch: Partial<Omit<ShareProfile, 'url'>>,
    ) => Promise<{ ok: true; profile: ShareProfile } | Failure>
    'share.copy': (address: string) => Promise<{ ok: true } | NotDone>
    'share.open': (address: string) => Promise<{ ok: true } | NotDone>
    'share.qr': (address: string) => Promise<{ ok: true; png: string } | NotDone>
    'share.saveQr': (address: string, name: string) => Promise<{ ok: true; path: string } | Cancelled | NotDone>
  }
  interface Events {
    share: { type: 'change' }
  }
}
