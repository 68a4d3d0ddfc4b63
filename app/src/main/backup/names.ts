// What things are called in the copy, and what both threads say of it.

import { recordOf } from '../../common/values.ts'

export const COPY = 'Quillane Forge backup'
export const MANIFEST = 'backup.json'

export const NO_BACKUP = 'That folder has no Quillane Forge backup in it.'

export const codeOf = (error: unknown) => recordOf(error).code

/** A person's share of a network drive runs out as a disk does. */
export const isDiskFull = (error: unknown) => codeOf(error) === 'ENOSPC' || codeOf(error) === 'EDQUOT'
