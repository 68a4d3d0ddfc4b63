// The downloads under way, written down beside the models: what the next start of the suite offers again.

import { join } from 'node:path'
import { writeFileAtomic } from '../../common/files/atomic-file.ts'
import { readJson } from '../../common/files/json-file.ts'
import { listOf, recordOf, stringOf } from '../../common/values.ts'

/** A download that was started, and neither finished nor cancelled. */
export interface Begun {
  /** Of its model. */
  id: string
  /** It replaces the files of an installed model. */
  update: boolean
}

/** `home`: the `local-models` folder. */
export function downloadList(home: string) {
  const file = join(home, 'downloads.json')
  /** By id, in the order in which they were started. */
  const begun = new Map<string, boolean>()
  for (const entry of listOf(recordOf(readJson(file)).downloads).map(recordOf))
    if (stringOf(entry.id)) begun.set(stringOf(entry.id), entry.update === true)

  const all = (): Begun[] => [...begun].map(([id, update]) => ({ id, update }))

  /** A failure is passed over: the next change tries again. */
  function save() {
    try {
      writeFileAtomic(file, JSON.stringify({ downloads: all() }, null, 1))
    } catch {}
  }

  return {
    all,
    begin({ id, update }: Begun) {
      begun.set(id, update)
      save()
    },
    end(id: string) {
      if (begun.delete(id)) save()
    },
  }
}
