import { createHash, randomBytes } from 'node:crypto'
import { mkdirSync, readFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { writeFileAtomic } from '../../common/atomic-file.ts'

export const newId = (prefix: string) => prefix + randomBytes(6).toString('hex')

/** The first 16 hexadecimal digits of a text's SHA-1. */
export const sha = (text: string) => createHash('sha1').update(text).digest('hex').slice(0, 16)

/** Ids come from pages and files, and name files: letters and digits only. */
export const isId = (id: unknown): id is string => typeof id === 'string' && /^[a-z\d]+$/i.test(id)

/** A file's own name, leading nowhere else. */
export const isFileName = (name: unknown): name is string => typeof name === 'string' && /^\w[\w.-]*$/.test(name)

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export function readJson(file: string, fallback: unknown): unknown {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return fallback
  }
}

export function writeJson(file: string, value: unknown) {
  mkdirSync(dirname(file), { recursive: true })
  writeFileAtomic(file, JSON.stringify(value, null, 1))
}
