// A title's JSON files. One that can't be read for a moment is neither missing nor broken, and must not be taken for either.

import { readFileSync } from 'node:fs'
import { parseJson } from '../../common/files/json.ts'
import { isRecord, recordOf } from '../../common/values.ts'

const NOT_THERE: readonly unknown[] = ['ENOENT', 'ENOTDIR', 'EISDIR']

/** The object that the file holds. Throws when the file is there and the system won't give it. */
export function readStored(file: string): Record<string, unknown> | 'missing' | 'broken' {
  try {
    const text = readFileSync(file, 'utf8')
    const value = parseJson(text.startsWith('\uFEFF') ? text.slice(1) : text)
    return isRecord(value) ? value : 'broken'
  } catch (error) {
    if (NOT_THERE.includes(recordOf(error).code)) return 'missing'
    throw error
  }
}
