// The listening record of a book: the place, the person's settings and the bookmarks.

import { clamp, listOf, recordOf, stringOf } from '../../../common/values.ts'
import type { ChapterRow } from '../../studio/types.ts'
import type { Moment } from './timeline.ts'

export interface Bookmark extends Moment {
  cid: string
  text: string
  at: number
}

/** Its moment is in that chapter's recording. */
export type ListenRecord = Moment & {
  cid: string
  at: number
  opts: { size: number; easy: boolean; rate: number }
  /** Oldest first. */
  bookmarks: Bookmark[]
}

export const SPEEDS = [0.75, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2]
const MOST_BOOKMARKS = 200
/** A place this near the end has finished its chapter. */
const NEAR_END = 3

const numberOr = (value: unknown, otherwise: number) =>
  typeof value === 'number' && Number.isFinite(value) ? value : otherwise

export const toTenths = (seconds: number) => Math.max(0, Math.round(seconds * 10) / 10)

export const textSize = (pixels: number) => clamp(pixels, 14, 32)

/** In tenths; kept by its seconds alone by older versions. */
export function keptMoment(moment: unknown): Moment {
  const { t, line, into } = recordOf(moment)
  const kept = { t: toTenths(numberOr(t, 0)) }
  return line && typeof line === 'string' ? { ...kept, line, into: toTenths(numberOr(into, 0)) } : kept
}

function bookmarkOf(stored: unknown): Bookmark {
  const { cid, text, at } = recordOf(stored)
  return { cid: stringOf(cid), ...keptMoment(stored), text: stringOf(text), at: numberOr(at, 0) }
}

/** The host keeps it unread, so nothing in it is taken on trust. */
export function recordFrom(stored: unknown): ListenRecord {
  const { cid, at, opts, bookmarks } = recordOf(stored)
  const { size, easy, rate } = recordOf(opts)
  return {
    cid: stringOf(cid),
    ...keptMoment(stored),
    at: numberOr(at, 0),
    opts: { size: textSize(numberOr(size, 19)), easy: easy === true, rate: SPEEDS.find(speed => speed === rate) ?? 1 },
    bookmarks: listOf(bookmarks).map(bookmarkOf),
  }
}

/** A second press within the same second, as of a double click, moves the bookmark and adds none. */
export function withBookmark(bookmarks: readonly Bookmark[], bookmark: Bookmark) {
  const { cid, t } = bookmark
  const others = bookmarks.filter(other => other.cid !== cid || Math.abs(other.t - t) >= 1)
  return [...others, bookmark].slice(-MOST_BOOKMARKS)
}

type Row = Pick<ChapterRow, 'id' | 'renderedSecs'> & { stats: { ok: number; flagged?: number } }

export const isRecorded = ({ stats }: Row) => stats.ok + (stats.flagged ?? 0) > 0

/** Null while nothing is recorded. */
export function placeToResume(
  chapters: readonly Row[],
  { cid, t, line, into }: Moment & { cid: string },
): (Moment & { cid: string }) | null {
  const recorded = chapters.filter(isRecorded)
  if (!recorded.length) return null
  const kept = chapters.find(({ id }) => id === cid)
  if (!kept) return { cid: recorded[0].id, t: 0 }
  const finished = t > 0 && kept.renderedSecs > 0 && t >= kept.renderedSecs - NEAR_END
  if (!finished) return { cid, t, line, into }
  return { cid: (recorded[recorded.indexOf(kept) + 1] ?? kept).id, t: 0 }
}

/** The recorded chapter before (-1) or after (1) the open one, which need not be recorded itself. */
export function neighbourOf(chapters: readonly Row[], cid: string, direction: -1 | 1) {
  const playable = chapters.filter(chapter => chapter.id === cid || isRecorded(chapter))
  const place = playable.findIndex(({ id }) => id === cid)
  return place < 0 ? undefined : playable[place + direction]?.id
}
