// What an account's library has of an audiobook, such as its listening link, is noted in the book's record. The book is
// the computer user's, but the notes are the account's: they wait apart while somebody else is signed in.

import { recordOf, stringOf } from '../../../common/values.ts'
import type { ChangeOfPerson, Waiting } from '../../../main/core/set-aside.ts'
import type { Book } from '../../studio/projects/book.ts'

/** `library` in a book's record. Times are ms since 1970; the audio's are 0 once it was removed. */
export type LibraryMark = {
  /** The key it was brought in under. */
  pid?: string
  savedAt?: number
  /** The book's `updated` that the saved copy holds. */
  savedUpdated?: number
  /** The `updated` of all saved copies that the book as it is here was made from, the latest last. */
  line?: number[]
  audioAt?: number
  /** The `at` of the export that was backed up. */
  audioExport?: number
  audioBytes?: number
  shareUrl?: string
  sharePublic?: boolean
  /** Whose account the library is: its fingerprint. */
  of?: string
}

const KEPT = 'audiobook-marks'

type Marks = Record<string, unknown>

/** By person, and then by book. */
const byPerson = () => {
  const people = new Map<string, Marks>()
  return {
    people,
    add(person: string, book: string, mark: unknown) {
      people.set(person, { ...people.get(person), [book]: mark })
    },
  }
}

function parted(book: Book) {
  const { pid, of, ...mark } = recordOf(book.data.library) as LibraryMark
  return { pid, of: stringOf(of), mark }
}

const isEmpty = (mark: object) => !Object.keys(mark).length

function keep(book: Book, pid: string | undefined, mark: object) {
  const now = { ...(pid && { pid }), ...mark }
  book.data.library = isEmpty(now) ? null : now
  book.saveQuietly()
}

/** The last person's marks leave, and the next one's come back. */
export async function changeMarks(books: Book[], { last, next, leave, take }: ChangeOfPerson) {
  const leaving = byPerson()
  const coming = new Map<string, unknown>()
  const marked = books.map(book => ({ book, ...parted(book) }))
  for (const { book, of, mark } of marked) {
    const owner = of || last
    if (owner === next) coming.set(book.id, { ...mark, of })
    else if (!isEmpty(mark)) leaving.add(owner, book.id, { ...mark, of: owner })
  }
  // They are safe there before they leave the records.
  for (const [person, marks] of leaving.people) await leave(person, KEPT, marks)
  const waiting = await take(KEPT)
  for (const { book, pid, mark } of marked) {
    const theirs = recordOf(coming.get(book.id) ?? waiting[book.id])
    if (!isEmpty(mark) || !isEmpty(theirs)) keep(book, pid, theirs)
  }
}

/**
 * Books came with marks of whoever made the backup. One that was brought from a library may not say whose it is: `isListed`
 * asks the library of the person who is here; null when it can't tell.
 */
export async function sortMarks(
  books: Book[],
  here: string,
  { leave }: Waiting,
  isListed: (key: string) => Promise<boolean | null>,
) {
  const leaving = byPerson()
  const changed: (() => void)[] = []
  for (const book of books) {
    const { pid, of, mark } = parted(book)
    const isUnlisted = async () => !isEmpty(mark) && (await isListed(pid || book.id)) === false
    const isOthers = of ? of !== here : await isUnlisted()
    if (!isOthers) continue
    if (of) leaving.add(of, book.id, { ...mark, of })
    changed.push(() => keep(book, pid, {}))
  }
  for (const [person, marks] of leaving.people) await leave(person, KEPT, marks)
  for (const change of changed) change()
}
