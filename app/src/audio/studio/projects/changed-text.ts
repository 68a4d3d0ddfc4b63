// A text that changed in Write, taken into its chapter of the audiobook beside what the author changed there.

import { recordOf, stringOf } from '../../../common/values.ts'
import { sha } from '../../book/project/project-files.ts'
import { bringRecorded } from '../../book/project/recorded-elsewhere.ts'
import type { Chapter } from '../../book/project/records.ts'
import { isToRecord } from '../../book/project/to-record.ts'
import type { StudioCore } from '../core.ts'
import { addJob } from '../recording/jobs.ts'
import type { Book } from './book.ts'
import { type Found, noteInSource, sourceOf, takenEarlier } from './source.ts'
import { hasOwnWords, ownText, type ReadChapter, withChanges } from './written-chapters.ts'

export interface Check {
  studio: StudioCore
  book: Book
  found: Found
  /** A text that was never compared is taken too. */
  sync: boolean
  /** Chapters with nothing left of what they said before. */
  anew: ReadonlySet<ReadChapter>
  /** Keeps the book's state once, before words of the author's own might go. */
  keepState(): Promise<unknown>
}

export const notedOf = (book: Book, cid: string) => stringOf(recordOf(sourceOf(book).texts)[cid])

/** Notes a text as compared. `taken` is what the audiobook's chapter has taken of it, when that changes. */
export function noteText(book: Book, chapter: Chapter, text: string, taken = chapter.taken?.text) {
  const noted = sha(text)
  noteInSource(book, { texts: { ...recordOf(sourceOf(book).texts), [chapter.id]: noted } })
  if (chapter.taken === null || taken === undefined) return
  if (chapter.taken?.text === taken && chapter.taken.noted === noted) return
  chapter.taken = { text: taken, noted }
  book.saveChapter(chapter)
}

/** What the chapter took last. An earlier version of the suite may have taken more since it was kept. */
export function lastTaken({ taken }: Chapter, before: string) {
  return taken && taken.noted === before ? taken.text : null
}

export async function takeChange(
  { studio, book, found, sync, anew, keepState }: Check,
  cid: string,
  read: ReadChapter,
) {
  const { text } = read
  const before = notedOf(book, cid)
  let chapter = book.chapter(cid)
  const isNews = before !== sha(text)
  const earlier = isNews && before ? await takenEarlier(book, read) : ''
  if (!isNews || (before && before === sha(earlier))) {
    // The rules may have changed since, but not the book.
    return noteText(book, chapter, text, lastTaken(chapter, before) ?? (earlier || text))
  }
  if (chapter.taken === null) return noteText(book, chapter, text)
  // Else a check could undo a sentence that was fixed in the audiobook before its text was ever compared.
  if (!before && !sync) {
    const base = lastTaken(chapter, before)
    if (base === null || base === text || base === (await takenEarlier(book, read)))
      return noteText(book, chapter, text)
    // What changed since it was brought in is news to the next check.
    found.waiting = [...(found.waiting ?? []), book.titleOf(cid)]
    return noteText(book, chapter, base)
  }

  const own = ownText(chapter)
  let base = lastTaken(chapter, before) ?? (before === sha(own) ? own : null)
  // Words of the author's own would stand between others that they don't belong to.
  if (base !== null && anew.has(read) && hasOwnWords(chapter, base)) base = null
  if (base === null) {
    await keepState()
    if (!book.has(cid)) return
    chapter = book.chapter(cid)
  }
  const known = new Set(chapter.lines.map(({ id }) => id))
  const { changed, recorded } = book.replaceText(cid, base === null ? text : withChanges(chapter, base, text))
  noteText(book, chapter, text, text)
  if (changed) bringRecorded(book, chapter, known)
  const added = chapter.lines.filter(line => !known.has(line.id) && isToRecord(line)).length
  const told = found.edited.find(({ id }) => id === cid)
  if (told) told.lines += added
  else if (changed) found.edited.push({ id: cid, title: book.titleOf(cid), lines: added })
  if (recorded && added) addJob(studio, book, cid)
}
