// The books whose last change isn't in the account library yet. A quit or a lost connection may come before the save, so
// they are also kept on the disk, for the next start.

import { join } from 'node:path'
import { jsonFile } from '../../../common/json-file.ts'
import { listOf, stringOf } from '../../../common/values.ts'

export const WAITING = 'library-waiting.json'

export function waitingBooks(folder: string, person: () => string) {
  const file = jsonFile(join(folder, WAITING))
  const stored = file.read() ?? {}
  let of = stringOf(stored.of)
  let books = new Set(listOf(stored.books).map(stringOf))

  function keep(now: Set<string>) {
    if (of === person() && now.size === books.size) return
    of = person()
    books = now
    try {
      file.write(JSON.stringify({ of, books: [...books] }))
    } catch {
      // The save itself doesn't need the list.
    }
  }

  /** Nobody else's. */
  const list = () => (of === person() ? [...books] : [])

  return {
    list,
    add: (pid: string) => keep(new Set([...list(), pid])),
    remove: (pid: string) => keep(new Set(list().filter(each => each !== pid))),
    clear: () => keep(new Set()),
  }
}
