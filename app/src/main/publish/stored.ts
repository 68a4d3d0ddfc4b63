// A title's JSON files. One that can't be read for a moment is neither missing nor broken, and must not be taken for either.

import { parseFile } from '../../common/files/form-version.ts'
import { isRecord, recordOf } from '../../common/values.ts'

const NOT_THERE: readonly unknown[] = ['ENOENT', 'ENOTDIR', 'EISDIR']

/** The object that the file holds, whatever its version. Throws when the file is there and the system won't give it. */
export function readStored(file: string): Record<string, unknown> | 'missing' | 'broken' {
  try {
    const value = parseFile(file)
    return isRecord(value) ? value : 'broken'
  } catch (error) {
    if (error instanceof SyntaxError) return 'broken'
    if (NOT_THERE.includes(recordOf(error).code)) return 'missing'
    throw error
  }
}
