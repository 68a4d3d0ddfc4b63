// Which version of its form a stored file is of: its "v", in an audiobook "version", and 1 where it says none. What a newer
// suite has saved is never taken for a form of today's, and never written over: `writeFileAtomic` asks here each time.

import { readFileSync, statSync } from 'node:fs'
import { PersonError } from '../errors.ts'
import { recordOf } from '../values.ts'

/** Known of a form that somebody else looks after, and where each value is good by itself, as in settings. */
export const ANY = Number.POSITIVE_INFINITY

const versionOf = (stored: unknown) => {
  const { v, version } = recordOf(stored)
  return [v, version].find(said => typeof said === 'number') ?? 1
}

/** `known` is the latest version that this suite knows of the form. */
export const isNewer = (stored: unknown, known = 1) => versionOf(stored) > known

/** `what` begins the sentence: "This cover was". */
export const savedByNewer = (what: string, then = 'open it') =>
  new PersonError(`${what} saved by a newer version of Quillane Forge. Update the app to ${then}.`, { code: 'newer' })

/** By path, what a file said when it was last read or written here. Whoever replaced it since, it is looked at again. */
const seen = new Map<string, { stamp: string; version: number }>()

function stampOf(file: string) {
  const found = statSync(file, { throwIfNoEntry: false })
  return found ? `${found.ino} ${found.size} ${found.mtimeMs}` : ''
}

/** Throws a SyntaxError for what is no JSON, and the system's own error for what can't be read. */
export function parseFile(file: string): unknown {
  const stamp = stampOf(file)
  const stored: unknown = JSON.parse(readFileSync(file, 'utf8').replace(/^\uFEFF/, ''))
  seen.set(file, { stamp, version: versionOf(stored) })
  return stored
}

/** Has a stored file replaced by `write`, unless a newer suite has saved it: then it throws, and the file stays. */
export function replaceOwn(file: string, write: () => void, known = 1) {
  const stamp = known === ANY ? '' : stampOf(file)
  if (stamp && seen.get(file)?.stamp !== stamp) {
    try {
      parseFile(file)
    } catch (error) {
      if (!(error instanceof SyntaxError)) throw error
      seen.delete(file)
    }
  }
  if (stamp && (seen.get(file)?.version ?? 0) > known) throw savedByNewer('This file was')
  write()
  seen.set(file, { stamp: stampOf(file), version: 0 })
}
