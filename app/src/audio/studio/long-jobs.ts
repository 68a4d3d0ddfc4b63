// What the studio holds of its long jobs while they run.

import type { Change } from '../book/cleanup/index.ts'
import type { PrepareView, ScanResult, WrittenBook } from './types.ts'

/** A chapter as it was read. Every edit in Prepare is made here. */
export interface RawChapter {
  title: string
  text: string
  skip?: boolean
  /** The author's notice, posted as a chapter. */
  notice?: boolean
  /** A title page, a list or the like. */
  aside?: boolean
  /** The text is the person's own: the rules no longer touch it. */
  edited?: boolean
  /** The cleaned text from before they edited it; null when they cut or joined chapters. */
  was?: string | null
  /** The text as it was read, once they edited it. */
  written?: string
  /** The titles of the chapters that the person joined to it. */
  joined?: string[]
}

export interface Cleaned {
  text: string
  words: number
  changes: Change[]
}

/** A book that was read and is no audiobook yet. */
export interface Draft extends Pick<PrepareView, 'title' | 'author' | 'source' | 'warnings' | 'notices'> {
  id: string
  stripped: number
  pictures: number
  pictureSamples: string[]
  tone: WrittenBook['tone']
  raw: RawChapter[]
  /** One for each raw chapter. Prepare shows, and counts, only those that are not blank. */
  cleaned: Cleaned[]
  /** Null: all of them. */
  rules: string[] | null
  /** Absent until it is set. */
  sayTitles?: boolean
  /** The person changed something in it. */
  edited?: true
  usedAt: number
}

export interface ScanControl {
  paused: boolean
  stop: boolean
  /** Of the AI request in flight. */
  abort: AbortController | null
  /** The chapter being checked, from 1. */
  i: number
  of: number
}

export type Scan = Promise<ScanResult>

export interface Stoppable {
  pid: string
  stop: AbortController
}
