import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { writeFileAtomic } from '../../common/files/atomic-file.ts'
import { ANY } from '../../common/files/form-version.ts'
import { readJson } from '../../common/files/json-file.ts'
import { isRecord, recordOf } from '../../common/values.ts'

/** Sets what Chromium has no flag for, by dotted names, in a profile that is not in use. */
export function setPreferences(profile: string, values: Record<string, unknown>) {
  const file = join(profile, 'Default', 'Preferences')
  const settings = recordOf(readJson(file, null, ANY))
  const before = JSON.stringify(settings)
  for (const [name, value] of Object.entries(values)) {
    const steps = name.split('.')
    let holder = settings
    for (const step of steps.slice(0, -1)) {
      const next = holder[step]
      holder = holder[step] = isRecord(next) ? next : {}
    }
    holder[steps[steps.length - 1]] = value
  }
  const text = JSON.stringify(settings)
  if (text === before) return
  mkdirSync(join(profile, 'Default'), { recursive: true, mode: 0o700 })
  writeFileAtomic(file, text, { mode: 0o600 })
}
