import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { messageOf } from '../../common/errors.ts'
import { jsonFile } from '../../common/files/json-file.ts'
import { log } from './logger.ts'

/** A file of settings. What can't be written holds for this run, and the log says so under `source`. */
export function settingsFile(folder: string, name: string, source: string) {
  const file = jsonFile(join(folder, name))
  return {
    read: () => file.read() ?? {},
    write(values: object) {
      try {
        mkdirSync(folder, { recursive: true })
        file.write(JSON.stringify(values, null, 2))
      } catch (error) {
        log('error', source, `The settings were not kept: ${messageOf(error)}`)
      }
    },
  }
}
