// One visit to Listen, and how its listening record is kept.

import type { Book } from '../frame/page-state.ts'
import { A } from '../kit/lib.ts'
import type { ChapterSound } from './chapter-sound.ts'
import type { Chapter } from './prose.ts'
import { keptMoment, type ListenRecord, recordFrom } from './record.ts'
import { type Moment, momentAt } from './timeline.ts'

const SAVE_EVERY_MS = 10_000

/** What the playing has to show. */
export interface Screen {
  root: HTMLElement
  /** The chapter chooser, the settings and the count of bookmarks. */
  drawTop(): void
  drawText(): void
  showFailure(error: unknown): void
  /** The last one is being read; one before it has only just ended. */
  light(ids: readonly string[]): void
  drawBar(): void
  drawTimes(): void
}

export interface Visit {
  book: Book
  record: ListenRecord
  screen: Screen
  chapter: Chapter | null
  /** Null while the chapter is being joined, and when that failed. */
  track: ChapterSound | null
  /** The chapter on its way, and whether it plays once it is there. */
  opening: { cid: string; plays: boolean } | null
  /** Where the open chapter starts, for as long as it has no track. */
  from: Moment
}

/** The frame's copy of a book is older than what was last sent from here, or than what could not be sent. */
const records = new Map<string, ListenRecord>()
let savedAt = 0

export function listenRecordOf(book: Book) {
  const [stored, ours] = [recordFrom(book.data.listen), records.get(book.id)]
  const record = ours && ours.at >= stored.at ? ours : stored
  records.set(book.id, record)
  return record
}

/** As the frame has it now: more chapters may be recorded than when Listen was opened. */
export function bookOf(visit: Visit) {
  const newest = A.project.summary()
  if (newest?.id === visit.book.id) visit.book = newest
  return visit.book
}

export const isShown = (visit: Visit) => visit.screen.root.isConnected

export const isPlaying = (visit: Visit) => visit.track?.playing() ?? false

export async function save({ book, record, chapter, track, from }: Visit) {
  if (!chapter) return
  savedAt = Date.now()
  const { t, line, into } = keptMoment(track ? momentAt(track.map, track.place()) : from)
  Object.assign(record, { cid: chapter.id, t, line, into, at: savedAt })
  await A.call('project.update', book.id, { listen: record }).catch(() => {})
}

export function saveWhenDue(visit: Visit) {
  if (Date.now() - savedAt > SAVE_EVERY_MS) save(visit)
}
