// What the open Pictures screen holds, and what all its pieces do with it.

import type { ArtEntry } from '../../../common/records/book-record.ts'
import { WENT_WRONG } from '../../../common/result.ts'
import type { ArtState } from '../../../main/publish/pictures/types.ts'
import { QF } from '../../lib.ts'
import type { BookRecord, Desk } from '../desk.ts'

export interface Chapter {
  n: number
  title: string
}

export interface Drawing {
  /** Of the box that asked. */
  key: string
  /** This screen asked for it, and so will be answered. */
  mine: boolean
  text: string
  pct: number
  stopAsked?: boolean
}

export interface Screen {
  desk: Desk
  alive: boolean
  art: ArtState | null
  /** Null while they are read. */
  chapters: Chapter[] | null
  /** What the main process calls these chapters: the book may have others by now. */
  list: string
  /** By the place of a picture, the number that its chapter has among them. */
  heads: Map<string, number>
  /** Why the chapters of the title's manuscript could not be read. */
  unread: string
  /** The key of the one box that was opened. */
  open: string | null
  drawing: Drawing | null
  /** A drawing is about to be asked for. */
  starting: boolean
  /** By picture that took another's place, the id of the first that this screen had there. */
  firsts: Map<string, string>
  /** For each box whose words the record does not hold yet, what sends them. */
  unsent: Set<() => Promise<void>>
  paint(): void
}

export const isShown = (screen: Screen, key: string) => screen.open === key || screen.drawing?.key === key

export function toggleBox(screen: Screen, key: string) {
  screen.open = screen.open === key ? null : key
  screen.paint()
}

/** Stays the same when the picture is drawn again. */
export const placeOf = ({ firsts }: Screen, { id }: ArtEntry) => firsts.get(id) ?? id

/** Of the box that a picture book's page is drawn in. */
export const pageKey = (artId: string) => `pg-${artId}`

/** Before the record with the new picture is taken, so that its place is known when it is shown. */
export function tookPlace(screen: Screen, replaced: string | undefined, artId: string) {
  if (!replaced) return
  const { firsts, drawing, open } = screen
  firsts.set(artId, firsts.get(replaced) ?? replaced)
  if (open === pageKey(replaced)) screen.open = pageKey(artId)
  if (drawing?.key === pageKey(replaced)) drawing.key = pageKey(artId)
}

/**
 * Takes what a picture request changes, and no more: the rest of its record may be older than a save under way. The desk
 * gets it also when the screen is closed, so that its rail and its Rights know of the picture.
 */
export function takePictures({ desk, paint }: Screen, { art, ai }: BookRecord) {
  desk.take({ ...desk.rec, art, ai })
  desk.railAgain()
  paint()
}

export async function readPictures(screen: Screen) {
  const answer = await QF.call('pub.get', screen.desk.rec.id).catch(() => null)
  if (answer?.ok) takePictures(screen, answer.rec)
}

export async function readChapters(screen: Screen) {
  Object.assign(screen, { chapters: null, unread: '' })
  screen.paint()
  const answer = await QF.call('pub.manuscript', screen.desk.rec.id, false).catch(() => null)
  // They follow their chapters where the book is read.
  if (answer?.ok) await readPictures(screen)
  screen.chapters = answer?.ok ? answer.chapters : []
  screen.list = answer?.ok ? answer.list : ''
  screen.heads = new Map(screen.desk.rec.art.map(picture => [placeOf(screen, picture), picture.chapter]))
  if (!answer?.ok && answer?.code !== 'no_text') screen.unread = answer?.error || WENT_WRONG
  screen.paint()
}

export async function readArtState(screen: Screen) {
  const answer = await QF.call('pub.artState', screen.desk.rec.id).catch(() => null)
  if (!answer?.ok) return null
  screen.art = answer
  return answer
}

export async function goToSetUp(desk: Desk) {
  await desk.flush()
  QF.go({ page: 'ai', tab: 'manga', back: { ...QF.S.route, section: 'pictures' } })
}
