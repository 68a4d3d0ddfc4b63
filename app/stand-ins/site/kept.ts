// What people have on the site, from one run to the next. Each book and comic has a file of its own, which is written
// when it changes; all else is together in one small file, the account's.

import { mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { writeFileAtomic } from '../../src/common/files/atomic-file.ts'
import { jsonFile, readJson } from '../../src/common/files/json-file.ts'

const OWNER_ONLY = { mode: 0o600 }

/** Things of one kind. What is too large to hold in memory is read from the disk each time. */
export interface Things<T extends { id: number }> {
  all(): T[]
  /** The highest id that was ever given. */
  last(): number
  /** A new one too; it is written once the request in hand is done. */
  changed(thing: T): void
  /** `part` is an ending. */
  read(thing: T, part: string): Buffer | null
  write(thing: T, part: string, content: string | Uint8Array): void
}

/** `keepIn` is the account's file. Without one nothing outlives the run, and `folder` takes what is large. */
export function keeper(keepIn: string | undefined, folder: string) {
  const file = keepIn ? jsonFile(keepIn, OWNER_ONLY) : null
  const home = keepIn ? keepIn.replace(/(?:\.json)?$/, '-books') : folder
  const kinds = new Map<string, Things<{ id: number }>>()
  const unwritten = new Map<string, object>()
  let onDisk = ''
  // Left by a kill: of a comic tens of megabytes each time.
  if (keepIn) for (const name of namesIn(home)) if (/\.tmp-\d+$/.test(name)) rmSync(join(home, name), { force: true })

  function things(kind: string): Things<{ id: number }> {
    const names = (keepIn ? namesIn(home) : []).filter(name => name.startsWith(`${kind}-`))
    const read = names.filter(name => /^[a-z]+-\d+\.json$/.test(name)).map(name => readJson(join(home, name)))
    const all = new Map((read.filter(Boolean) as { id: number }[]).map(thing => [thing.id, thing]))
    const last = Math.max(0, ...names.map(name => Number(/-(\d+)\./.exec(name)?.[1] ?? 0)))
    const place = ({ id }: { id: number }, part: string) => join(home, `${kind}-${id}.${part}`)
    return {
      all: () => [...all.values()],
      last: () => Math.max(last, ...all.keys()),
      changed(thing) {
        all.set(thing.id, thing)
        if (keepIn) unwritten.set(place(thing, 'json'), thing)
      },
      read(thing, part) {
        try {
          return readFileSync(place(thing, part))
        } catch {
          return null
        }
      },
      write(thing, part, content) {
        mkdirSync(home, { recursive: true, mode: 0o700 })
        writeFileAtomic(place(thing, part), content, OWNER_ONLY)
      },
    }
  }

  return {
    account: () => file?.read() ?? null,

    things<T extends { id: number }>(kind: string) {
      if (!kinds.has(kind)) kinds.set(kind, things(kind))
      return kinds.get(kind) as unknown as Things<T>
    },

    /** Things first: the account may name them. */
    keep(account: object) {
      if (!file) return
      for (const [place, thing] of unwritten) {
        mkdirSync(home, { recursive: true, mode: 0o700 })
        writeFileAtomic(place, JSON.stringify(thing), OWNER_ONLY)
        unwritten.delete(place)
      }
      const text = JSON.stringify(account)
      if (text !== onDisk) file.write(text)
      onDisk = text
    },
  }
}

function namesIn(folder: string) {
  try {
    return readdirSync(folder)
  } catch {
    return []
  }
}
