// How long each AI takes over each stage, and from that how long a read will take.

import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import { writeFileAtomic } from '../../../common/files/atomic-file.ts'
import { readJson } from '../../../common/files/json-file.ts'
import { recordOf } from '../../../common/values.ts'
import { chaptersShown } from '../check-state.ts'
import { batchesOf, linesToWrite, titlesToWrite } from '../findings.ts'
import type { Check, Stage } from '../types.ts'

export const ORDER: readonly Stage[] = ['notes', 'brief', 'continuity', 'lines', 'titles', 'grow']

/** What was timed before counts for so many units at most: the computer may have changed since. */
const HEAVIEST_PAST = 30
/** About as many questions as a new brief takes. */
const BRIEF_UNITS = 13

/** Seconds a unit, and the weight of that average. */
function paceOf(stored: unknown) {
  const { s, n } = recordOf(stored)
  return typeof s === 'number' && s >= 0 ? { s, n: typeof n === 'number' && n > 0 ? n : 0 } : undefined
}

/** `ai` is "<kind>:<label>" throughout. */
export function paceFile(file: string) {
  const read = () => recordOf(readJson(file))

  function notePace(ai: string, stage: Stage, seconds: number, units: number) {
    if (!(seconds > 0 && units > 0)) return
    const all = read()
    const stages = recordOf(all[ai])
    const old = paceOf(stages[stage]) ?? { s: 0, n: 0 }
    const weight = Math.min(old.n, HEAVIEST_PAST)
    const s = Math.round((10 * (old.s * weight + seconds * units)) / (weight + units)) / 10
    try {
      mkdirSync(dirname(file), { recursive: true })
      writeFileAtomic(file, JSON.stringify({ ...all, [ai]: { ...stages, [stage]: { s, n: weight + units } } }))
    } catch {
      // Only an estimate is lost.
    }
  }

  /** Seconds for the stages after the one named, or for all; null until this AI was timed. */
  function estimate(ai: string, check: Check, after?: Stage) {
    const stages = recordOf(read()[ai])
    const [notes, brief, continuity, lines, titles] = ORDER.map(stage => paceOf(stages[stage])?.s)
    if (notes === undefined || continuity === undefined) return null
    const chapters = chaptersShown(check)
    const seconds: Record<Stage, number> = {
      notes: notes * chapters.filter(chapter => !chapter.noted).length,
      brief: check.brief && !check.beats?.length ? (brief ?? notes) * BRIEF_UNITS : 0,
      continuity: continuity * chapters.filter(chapter => !chapter.read).length,
      lines: (lines ?? notes / 2) * batchesOf(linesToWrite(check)).length,
      titles: (titles ?? notes / 8) * titlesToWrite(check).length,
      grow: 0,
    }
    const left = ORDER.slice(after ? ORDER.indexOf(after) + 1 : 0)
    return Math.round(left.reduce((sum, stage) => sum + seconds[stage], 0))
  }

  return { notePace, estimate }
}

/** Times the stages of one read. */
export function stageClock(note: (stage: Stage, seconds: number, units: number) => void) {
  let timing: { stage: Stage; began: number; seen: number; done: number } | null = null

  /** A single unit says little: it may have waited for the writer to load. */
  function end() {
    if (timing && timing.done >= 2) note(timing.stage, (timing.seen - timing.began) / 1000 / timing.done, timing.done)
    timing = null
  }

  return {
    end,
    begin(stage: Stage) {
      end()
      timing = { stage, began: Date.now(), seen: Date.now(), done: 0 }
    },
    /** Answers the seconds left in the stage; 0 while nothing is done. */
    reach(done: number, total: number) {
      if (!timing || !done) return 0
      timing.done = done
      timing.seen = Date.now()
      return Math.round((((timing.seen - timing.began) / done) * Math.max(0, total - done)) / 1000)
    },
  }
}
