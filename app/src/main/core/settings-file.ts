import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { messageOf } from '../../common/errors.ts'
import { isNewer, savedByNewer } from '../../common/files/form-version.ts'
import { jsonFile } from '../../common/files/json-file.ts'
import { log } from './logger.ts'

let newer = false

/** What to tell the person, once, when some of the settings hold for this run alone; '' when all are kept. */
export const settingsNote = () =>
  newer ? savedByNewer('Your settings were', 'keep what you change in them').message : ''

/**
 * A file of settings. What can't be written holds for this run, and the log says so under `source`. So does every change
 * to what a newer suite has saved.
 */
export function settingsFile(folder: string, name: string, source: string) {
  const file = jsonFile(join(folder, name))
  let isOurs = true
  return {
    read() {
      const stored = file.read() ?? {}
      isOurs = !isNewer(stored)
      newer ||= !isOurs
      if (!isOurs) log('warn', source, `${name} was saved by a newer version, and is left as it is.`)
      return stored
    },
    write(values: object) {
      if (!isOurs) return
      try {
        mkdirSync(folder, { recursive: true })
        file.write(JSON.stringify(values, null, 2))
      } catch (error) {
        log('error', source, `The settings were not kept: ${messageOf(error)}`)
      }
    },
  }
}
