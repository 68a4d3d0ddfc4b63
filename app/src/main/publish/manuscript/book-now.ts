// The one answer to "the book as it is now". Whoever makes a file of it, gives it to the AI or numbers its chapters asks
// here: what was found and decided, and the chapters' pictures, stand where their words stand today.

import type { BookRecord, Source } from '../../../common/records/book-record.ts'
import { placesNow } from '../../../common/records/same-chapters.ts'
import { tell, titleOf } from '../title.ts'
import { apart } from './apart.ts'
import { movePictures, numberIn } from './chapter-pictures.ts'
import { type BookNow, type Desk, runCheck } from './check.ts'
import { blank, type CheckState } from './check-file.ts'
import { knownOf } from './other-books.ts'
import { countsOf, hashesOf, sourceKey } from './source.ts'

export const isOf = ({ chapters }: Pick<CheckState, 'chapters'>, source: Source) =>
  chapters.length === source.chapters.length &&
  chapters.every((chapter, at) => {
    return chapter.title === source.chapters[at].title && chapter.hash === hashesOf(source)[at]
  })

/** A title that was never checked stays so, but its chapters are noted: they are to be known again. */
async function noteChapters(desk: Desk, record: BookRecord, source: Source) {
  const { ctx, checks } = desk
  const { id } = record
  const [words, sigs] = await Promise.all([countsOf(source), apart.run('sigs', source.chapters)])
  const chapters = source.chapters.map(({ title }, at) => ({
    title,
    hash: hashesOf(source)[at],
    words: words[at],
    sig: sigs[at],
  }))
  const last = checks.load(id)
  // The person may have had it checked meanwhile.
  if (last.ranAt) return last
  const now = titleOf(ctx, id)
  // Or have chosen another manuscript: there is nothing to note of this one.
  if (sourceKey(now) !== sourceKey(record)) return { ...blank(), chapters }
  const { old, heads } = knownOf(checks, now, chapters)
  // The book is back that was checked before.
  if (old.ranAt) return (await runCheck(desk, id, source)).state
  const state = { ...old, of: sourceKey(record), chapters }
  checks.keep(id, state)
  movePictures(ctx, id, old.chapters, chapters, heads)
  return state
}

/** `fresh`: else what was read a moment ago will do. */
export async function bookNow(desk: Desk, id: string, fresh = true): Promise<BookNow> {
  const record = titleOf(desk.ctx, id)
  const source = await desk.sources.source(record, fresh)
  const state = desk.checks.load(id)
  if (isOf(state, source)) return { source, state }
  if (!state.ranAt) return { source, state: await noteChapters(desk, record, source) }
  const now = await runCheck(desk, id, source)
  tell(desk.ctx, { type: 'check', id, what: 'book' })
  return now
}

/** Of the chapters that the person was shown, counted from 0, where each stands now; -1 for one that has left the book. */
export const shownChapters = (shown: CheckState, now: CheckState) => {
  const places = placesNow(shown.chapters, now.chapters)
  return (chapter: number) => places[chapter] ?? -1
}

/** The text of the chapter that the person was shown under that number; '' when it has left the book. */
export async function chapterNow(
  desk: Desk,
  { id }: Pick<BookRecord, 'id'>,
  n: number,
  chapters = desk.checks.load(id).chapters,
) {
  const { source, state } = await bookNow(desk, id)
  const number = chapters.length ? numberIn(state.chapters, chapters, n) : n
  return source.chapters[number - 1]?.text ?? ''
}
