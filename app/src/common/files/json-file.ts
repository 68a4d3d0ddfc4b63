import { readFileSync, renameSync } from 'node:fs'
import { isRecord } from '../values.ts'
import { writeFileAtomic } from './atomic-file.ts'

const isMissing = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ENOENT'
const parseFile = (file: string): unknown => JSON.parse(readFileSync(file, 'utf8').replace(/^\uFEFF/, ''))

/** What a JSON file holds; `fallback` when it is missing or broken. Before writing such a file back, see `jsonFile`. */
export function readJson(file: string, fallback: unknown = null) {
  try {
    return parseFile(file)
  } catch {
    return fallback
  }
}

/**
 * A settings file that holds one JSON object. When it is there but can't be read, it is set aside as
 * `<name>.bad` before the first write, so that nothing a person could still rescue is lost.
 */
export function jsonFile(file: string, options: { mode?: number } = {}) {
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
