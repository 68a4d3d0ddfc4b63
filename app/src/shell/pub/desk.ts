// What a section of the Publish desk is, and the one object through which it reads and changes the open title.
//
// A section is a folder beside this file. It registers itself, `pubSections.stores = { … }`, draws with what is in `kit/`,
// and has one line each in `sections.ts` and `sections.css`. `desk.fixture.ts` opens the desk in a browser. The frame around
// the sections, and the saving, are in `pages/publish`, which nothing here imports.

import type { BookRecord } from '../../common/records/book-record.ts'
import type { KeyedItem } from '../../common/records/library-item.ts'
import type { WriterName } from '../../main/ai/writer-queue.ts'
import type { PubEvent } from '../../main/publish/events.ts'
import type { RecordPatch } from '../../main/publish/records/patch.ts'
import type { Note } from '../../main/readers/types.ts'
import type { Child } from '../kit/elements.ts'

export type { BookRecord, PubEvent, RecordPatch }

/** What sections learn about themselves for the rail. */
export interface Facts {
  check?: { ranAt: number; hard: number; fixes: number; words: number }
  readers?: { on: boolean; unread: number; notes: Note[] }
  sales?: { rows: number; units: number }
}

export interface Desk {
  /** Replaced with every change and every answered save: read it each time, never keep it. */
  readonly rec: BookRecord
  readonly section: string
  /** False once the desk is left. */
  readonly alive: boolean
  /** Of the Library. */
  items(): KeyedItem[]
  item(key: string): KeyedItem | null
  thumb(): HTMLElement
  /** The address of the picture that the title wears, or ''. */
  picture(): string
  /** As it was when the desk opened. */
  ai: { writer: WriterName | null }
  facts: Facts
  /** Settles when every section has filled its facts, or failed to. */
  loaded: Promise<unknown>
  /** Shows at once and is saved 700 ms after the last change, or at once with `now`. A group is merged one level deep. */
  set(patch: RecordPatch, now?: boolean): Promise<void>
  /** Ends when every save has been answered. */
  flush(): Promise<void>
  /** Flushes, and answers whether the changes so far are on disk. The desk itself tells of a failure. */
  confirmSaved(): Promise<boolean>
  /** A stored record that another request answered; what still waits to be saved stays laid over it. Draws nothing. */
  take(stored: BookRecord): void
  /** Saves, then reads the record and the Library again and draws rail and section. */
  reload(): Promise<void>
  go(section: string): void
  /** Draws the section again. */
  repaint(): void
  /** The saving notice. */
  saved: HTMLElement
  leave(): Promise<void>
  heard(message: PubEvent): void
  railAgain(): void
  /** The store whose checklist is open. */
  storeOpen?: string
}

export interface Section {
  name: string
  icon: string
  /** May answer a function that cleans up. */
  render(box: HTMLElement, desk: Desk): unknown
  /** The mark in the rail. */
  state?(desk: Desk): 'done' | 'todo' | ''
  /** What is still to do, when the mark says so. */
  missing?(desk: Desk): string
  /** False hides it from the rail. */
  needs?(desk: Desk): boolean
  /** Once when a desk opens, to fill its `facts`. */
  load?(desk: Desk): unknown
  /** Every `pub` event while it is shown. */
  heard?(message: PubEvent, desk: Desk): void
  /** For the top bar. */
  actions?(desk: Desk): Child
}

/** The order of the rail. */
export const ORDER = [
  'overview',
  'details',
  'check',
  'print',
  'pictures',
  'stores',
  'market',
  'readers',
  'sales',
  'rights',
] as const

export const pubSections: Partial<Record<(typeof ORDER)[number], Section>> = {}

export function sectionOf(id: string | undefined) {
  const known = ORDER.find(one => one === id)
  return known && pubSections[known]
}
