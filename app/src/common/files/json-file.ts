import { renameSync } from 'node:fs'
import { isRecord } from '../values.ts'
import { type WriteOptions, writeFileAtomic } from './atomic-file.ts'
import { ANY, isNewer, parseFile, savedByNewer } from './form-version.ts'

const isMissing = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ENOENT'

/**
 * What a JSON file holds; `fallback` when it is missing or broken, or saved by a suite that knows a later version than
 * `known` of its form. Before writing such a file back, see `jsonFile`.
 */
export function readJson(file: string, fallback: unknown = null, known = 1) {
  try {
    const stored = parseFile(file)
    return isNewer(stored, known) ? fallback : stored
  } catch {
    return fallback
  }
}

/** The same for what a person opens: throws the sentence about what a newer suite has saved. See `savedByNewer`. */
export function openJson(file: string, what: string) {
  const stored = readJson(file, null, ANY)
  if (isNewer(stored)) throw savedByNewer(what)
  return stored
}

/**
 * A settings file that holds one JSON object. When it is there but can't be read, it is set aside as
 * `<name>.bad` before the first write, so that nothing a person could still rescue is lost. What a newer suite has saved
 * is read, for its values are good by themselves, and `write` throws.
 */
export function jsonFile(file: string, options: WriteOptions = {}) {
  let unread = false

  /** Null when there is nothing readable. */
  function read(): Record<string, unknown> | null {
    unread = false
    try {
      const value: unknown = parseFile(file)
      if (isRecord(value)) return value
      unread = true
    } catch (error) {
      unread = !isMissing(error)
    }
    return null
  }

  /** Throws when the file can't be written, or the unreadable one not be set aside. */
  function write(text: string) {
    if (unread) {
      try {
        renameSync(file, `${file}.bad`)
      } catch (error) {
        if (!isMissing(error)) throw error
      }
      unread = false
    }
    writeFileAtomic(file, text, options)
  }

  return { read, write }
}
