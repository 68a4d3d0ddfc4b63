// What the accounts service adds to a shared book's page, as the Publish desk gets it. Dates are the service's texts.

import type { Cancelled } from '../../common/result.ts'
import type { Failure } from '../core/service-answers.ts'

export type { Failure }

export type Role = 'reader' | 'editor'

/** What one shared item's page offers. */
export interface ReadersPage {
  /** The shelf item's id. */
  item: number
  links: { store: string; label: string; url: string }[]
  /** The author's own checkout. */
  direct: { url: string; host: string } | null
  /** It offers news by e-mail. */
  follow: boolean
  /** 'email': the rest of the sample opens for a confirmed address. */
  gate: 'email' | ''
}

/** One private link for an advance reader or an editor. */
export interface Pass {
  id: number
  item: number
  name: string
  role: Role
  url: string
  /** '' for no end. */
  expires: string
  opened: number
  last: string
  revoked: boolean
  ended: boolean
  created: string
}

export interface Note {
  id: number
  item: number
  pass: number
  from: string
  role: Role
  /** 0: about the whole book. */
  chapter: number
  chapterTitle: string
  quote: string
  text: string
  created: string
  read: boolean
}

export interface Follower {
  id: number
  item: number
  email: string
  created: string
  confirmed: string
  /** The reader's own address for leaving the list. */
  stop: string
}

export interface ReadersState {
  ok: true
  pages: ReadersPage[]
  passes: Pass[]
  notes: Note[]
  followers: { confirmed: number; pending: number }
  limits: { passes: number; links: number }
}

export interface PagePatch {
  links?: { store: string; url: string }[]
  direct?: string
  follow?: boolean
  gate?: 'email' | ''
}

type Done<More = unknown> = Promise<({ ok: true } & More) | Failure>

declare module '../context.ts' {
  interface Context {
    readers: { state(force?: boolean): Promise<ReadersState | Failure> }
  }
  interface Api {
    'readers.state': (force?: boolean) => Promise<ReadersState | Failure>
    /** Only the fields given change. */
    'readers.page': (item: number, patch: PagePatch) => Done<{ page: ReadersPage }>
    /** `days` 0: no end. */
    'readers.pass': (what: { item: number; name: string; role?: Role; days?: number }) => Done<{ pass: Pass }>
    'readers.passEdit': (id: number, patch: { name?: string; revoked?: boolean; days?: number }) => Done<{ pass: Pass }>
    'readers.passRemove': (id: number) => Done
    'readers.noteRead': (id: number, read?: boolean) => Done
    'readers.noteRemove': (id: number) => Done
    'readers.followers': () => Done<{ followers: Follower[] }>
    'readers.followersSave': () => Promise<
      { ok: true; path: string; name: string; bytes: number; count: number } | Cancelled | Failure
    >
    'readers.followerRemove': (id: number) => Done
  }
  interface Events {
    readers: { type: 'change' }
  }
}
