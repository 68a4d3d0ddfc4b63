// The records on disk: a folder for each title. The disk always decides, so a backup may be brought back at any time.

import { mkdirSync, readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { PersonError } from '../../../common/errors.ts'
import { writeFileAtomic } from '../../../common/files/atomic-file.ts'
import { isNewer, savedByNewer } from '../../../common/files/form-version.ts'
import type { BookRecord } from '../../../common/records/book-record.ts'
import { recordOf } from '../../../common/values.ts'
import { readStored } from '../stored.ts'
import { GONE } from '../title.ts'
import { clean, ID, type KeptRecord, type Outline, outline } from './clean.ts'
import { matching } from './value-rules.ts'

export const okId = (id: unknown) => matching(id, ID)

export const holds = (record: Pick<BookRecord, 'parts'>, key: string) => Object.values(record.parts).includes(key)

/** The title that a thing belongs to: of two, as after a backup came back, the one that somebody has written in. */
export function holderAmong(titles: readonly Outline[], key: string) {
  const holders = titles.filter(title => holds(title, key))
  return holders.find(({ written }) => written) ?? holders.at(0)
}

export function shelfIn(ROOT: string) {
  const dirOf = (id: string) => join(ROOT, id)
  const fileOf = (id: string) => join(ROOT, id, 'record.json')

  function readOrThrow<Made>(id: string, make: (stored: unknown, id: string) => Made) {
    const stored = readStored(fileOf(id))
    return typeof stored === 'string' ? null : make(stored, id)
  }

  /** What a newer suite has saved is listed, and no more. */
  function toOpen(stored: unknown, id: string) {
    if (isNewer(stored)) throw savedByNewer('This title was')
    return clean(stored, id)
  }

  /** The list of titles asks for them all twice, for itself and for the sales: an unchanged file is not read again. */
  const listed = new Map<string, { stamp: string; title: Outline | null }>()

  function readListed(id: string) {
    const file = statSync(fileOf(id), { throwIfNoEntry: false })
    const stamp = file ? [file.ino, file.size, file.mtimeMs, file.ctimeMs].join() : ''
    const known = listed.get(id)
    const title = known?.stamp === stamp ? known.title : readOrThrow(id, outline)
    listed.set(id, { stamp, title })
    return title
  }

  function folders() {
    try {
      const found = readdirSync(ROOT, { withFileTypes: true }).filter(entry => !entry.isFile())
      return found.map(({ name }) => name).filter(name => ID.test(name))
    } catch (error) {
      if (recordOf(error).code === 'ENOENT') return []
      throw error
    }
  }

  /** The newest first, and what went wrong with those that are there but can't be read just now. */
  function survey() {
    const titles: Outline[] = []
    const failures: unknown[] = []
    for (const id of folders()) {
      try {
        const title = readListed(id)
        if (title) titles.push(title)
      } catch (error) {
        failures.push(error)
      }
    }
    return { titles: titles.sort((a, b) => b.updated - a.updated), failures }
  }

  /** One at a time, between other work, so that the first list finds them read. What fails here fails there again. */
  async function readAhead() {
    for (const id of folders()) {
      await setImmediate()
      try {
        readListed(id)
      } catch {}
    }
  }

  /** Fails when the title's folder has just gone: a removed title never comes back by a late change. */
  function write(record: KeptRecord) {
    listed.delete(record.id)
    writeFileAtomic(fileOf(record.id), JSON.stringify(record))
  }

  return {
    dirOf,
    survey,
    readAhead,
    all: () => survey().titles,
    read(id: string) {
      try {
        return ID.test(id) ? readOrThrow(id, toOpen) : null
      } catch {
        return null
      }
    },
    /** Why `read` answers nothing, in the person's words. */
    whyNot(id: string, otherwise = GONE) {
      try {
        if (ID.test(id)) readOrThrow(id, toOpen)
      } catch (error) {
        if (error instanceof PersonError) return error.message
      }
      return otherwise
    },
    write,
    add(record: KeptRecord) {
      mkdirSync(dirOf(record.id), { recursive: true })
      write(record)
    },
  }
}

export type Shelf = ReturnType<typeof shelfIn>
