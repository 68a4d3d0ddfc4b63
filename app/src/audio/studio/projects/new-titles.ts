// A chapter that was renamed in Write has its new title in the audiobook too, where it is read aloud. A title that the
// author gave it here stays.

import type { KnownChapter } from '../../../common/records/same-chapters.ts'
import type { Book } from './book.ts'
import { isPartOf, type ReadChapter } from './written-chapters.ts'

const isOnly = <Item>(items: readonly Item[], fits: (item: Item) => boolean) => items.filter(fits).length === 1

/** Answers the chapters that were renamed. `seen` is the book as it was last read; nothing is renamed on a guess. */
export function takeTitles(
  book: Book,
  seen: readonly KnownChapter[],
  read: readonly ReadChapter[],
  matches: ReadonlyMap<ReadChapter, string>,
) {
  return Array.from(matches).flatMap(([now, cid]) => {
    const own = book.has(cid) ? book.titleOf(cid) : ''
    if (!own || !now.title || own === now.title) return []
    const was = seen.find(({ title }) => title === own)
    const { hash } = now.sketch
    const isSure =
      was &&
      (was.hash === hash || isPartOf(now.sketch, was)) &&
      isOnly(seen, ({ title }) => title === own) &&
      isOnly(book.data.chapters, ({ title }) => title === own) &&
      isOnly(read, ({ title }) => title === now.title) &&
      isOnly(read, ({ sketch }) => sketch.hash === hash) &&
      // Numbers that moved on by one are no new names.
      ![...seen, ...book.data.chapters].some(({ title }) => title === now.title) &&
      !read.some(({ title }) => title === own)
    const chapter = isSure && book.chapter(cid)
    // One that its author joined or cut for listening is named for that.
    if (!chapter || typeof chapter.taken !== 'string') return []
    chapter.title = now.title
    book.saveChapter(chapter)
    return cid
  })
}
