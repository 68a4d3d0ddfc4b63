// How long a cover's picture takes on this computer, for each art model.

import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { writeFileAtomic } from '../../common/files/atomic-file.ts'
import { readJson } from '../../common/files/json-file.ts'
import { recordOf } from '../../common/values.ts'
import { ifPossible } from './store.ts'
import { number } from './value-rules.ts'

/** From the seventh picture on, the newest weighs a seventh. */
const MOST_WEIGHT = 6

export function artPace(root: string) {
  const file = join(root, 'art-pace.json')
  const paces = () => new Map(Object.entries(recordOf(readJson(file))))

  function paceOf(model: string) {
    const { s, n } = recordOf(paces().get(model))
    return { s: number(s, 0, 1e6, 0), n: number(n, 0, MOST_WEIGHT, 0) }
  }

  return {
    /** In seconds; 0 until a picture was timed. */
    usual: (model: string) => paceOf(model).s,

    note(model: string, seconds: number) {
      if (!model || !(seconds > 0)) return
      const { s, n } = paceOf(model)
      const all = paces().set(model, { s: Math.round((s * n + seconds) / (n + 1)), n: n + 1 })
      ifPossible(() => {
        mkdirSync(root, { recursive: true })
        writeFileAtomic(file, JSON.stringify(Object.fromEntries(all)))
      })
    },
  }
}

export type ArtPace = ReturnType<typeof artPace>
