// An own page's local storage lies in the profile: its origin changes with the port, and its browser may be any.

import { mkdirSync, rmSync } from 'node:fs'
import { dirname } from 'node:path'
import { jsonFile } from '../../../common/files/json-file.ts'
import { storedItems } from './items.ts'

const WRITE_AFTER = 300

export function keptStorage(path: string, log: (error: unknown) => void) {
  const file = jsonFile(path, { mode: 0o600 })
  const texts = Object.entries(file.read() ?? {}).filter(
    (item): item is [string, string] => typeof item[1] === 'string',
  )
  const { items, change, replace } = storedItems(texts)
  let timer: NodeJS.Timeout | null = null

  const writeSoon = () => {
    timer ??= setTimeout(flush, WRITE_AFTER)
  }

  /** Writes what waits to be written. */
  function flush() {
    if (!timer) return
    clearTimeout(timer)
    timer = null
    try {
      mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
      file.write(JSON.stringify(Object.fromEntries(items)))
    } catch (error) {
      log(error)
    }
  }

  return {
    all: () => [...items],
    /** Throws when it is full. */
    change(key: string | null, value: string | null) {
      if (!change(key, value)) throw new RangeError('Its local storage is full.')
      writeSoon()
    },
    /** Written at once: it may be another person's. */
    replace(others: Iterable<readonly [string, string]>) {
      replace(others)
      writeSoon()
      // A full disk would keep the last person's.
      rmSync(path, { force: true })
      flush()
    },
    flush,
  }
}

export type KeptStorage = ReturnType<typeof keptStorage>
