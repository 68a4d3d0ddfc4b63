// The books whose last change isn't in the account library yet. A quit, a lost connection or another person's sign-in may
// come before the save, so they are also kept on the disk.

import { join } from 'node:path'
import { jsonFile } from '../../../common/files/json-file.ts'
import { listOf, recordOf, stringOf } from '../../../common/values.ts'
import type { ChangeOfPerson } from '../../../main/core/set-aside.ts'

const KEPT = 'audiobooks-unsaved'

function listFile(folder: string) {
  const file = jsonFile(join(folder, 'library-waiting.json'))
  return {
    read() {
      const { of, books } = recordOf(file.read())
      return { of: stringOf(of), books: listOf(books).map(stringOf) }
    },
    write(of: string, books: readonly string[]) {
      try {
        file.write(JSON.stringify({ of, books }))
      } catch {
        // The save itself doesn't need the list.
      }
    },
  }
}

export function waitingBooks(folder: string, person: () => string) {
  const file = listFile(folder)

  /** Nobody else's. */
  function list() {
    const { of, books } = file.read()
    return of === person() ? books : []
  }

  return {
    list,
    add(pid: string) {
      const books = list()
      if (!books.includes(pid)) file.write(person(), [...books, pid])
    },
    remove(pid: string) {
      const books = list()
      if (books.includes(pid))
        file.write(
          person(),
          books.filter(each => each !== pid),
        )
    },
  }
}

/** The last person's wait for their return, and the next one's come back. */
export async function changeWaiting(folder: string, { last, next, leave, take }: ChangeOfPerson) {
  const file = listFile(folder)
  const { of, books } = file.read()
  if (of === last && books.length) await leave(last, KEPT, { books })
  const theirs = listOf((await take(KEPT)).books).map(stringOf)
  if (of || theirs.length) file.write(next, theirs)
}
