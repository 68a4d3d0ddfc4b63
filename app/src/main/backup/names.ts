// What things are called in the copy, and what both threads say of it.

import { messageOf } from '../../common/errors.ts'
import { recordOf } from '../../common/values.ts'

export const COPY = 'Quillane Forge backup'
export const MANIFEST = 'backup.json'

export const NO_BACKUP = 'That folder has no Quillane Forge backup in it.'

export const codeOf = (error: unknown) => recordOf(error).code

/** For the log, which goes along with a support report: the disk's own words have a file's name, and so a book's title. */
export const reasonOf = (error: unknown) => codeOf(error) ?? messageOf(error)
