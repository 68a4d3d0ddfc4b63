// How every model would run on this computer, with the writing speeds measured here.

import { join } from 'node:path'
import { writeFileAtomic } from '../../common/files/atomic-file.ts'
import { readJson } from '../../common/files/json-file.ts'
import { recordOf } from '../../common/values.ts'
import { rateAll as rateArt } from '../choice/art.ts'
import { rateAll as rateWriters } from '../choice/writers.ts'
import { oneDecimal } from '../units.ts'
import { isArtReady, isReady, ratedRow } from './in-use.ts'
import type { State, WritingSpeed } from './service-parts.ts'
import { writesOn } from './supported.ts'
import type { Written } from './types.ts'

/** A shorter answer is mostly the reading of its prompt. */
const COUNTED_FROM = { tokens: 600, seconds: 5 }
const TRUSTED_FROM = 3
const MOST_COUNTED = 20

const speedFile = (ai: State) => join(ai.home, 'speed.json')

const isPositive = (value: unknown): value is number => typeof value === 'number' && value > 0 && value < Infinity

function readSpeeds(file: string) {
  const speeds = new Map<string, WritingSpeed>()
  for (const [id, saved] of Object.entries(recordOf(readJson(file)))) {
    const { tps, n, at } = recordOf(saved)
    if (isPositive(tps) && isPositive(n)) speeds.set(id, { tps, n, at: isPositive(at) ? at : 0 })
  }
  return speeds
}

const speeds = (ai: State) => (ai.speedSeen ??= readSpeeds(speedFile(ai)))

/** Tokens a second; 0 until enough answers were counted. */
export function measuredSpeed(ai: State, id: string) {
  const speed = speeds(ai).get(id)
  return speed && speed.n >= TRUSTED_FROM ? speed.tps : 0
}

/** Does nothing before the first computer check. */
export function rate(ai: State) {
  if (!ai.hw || !writesOn(ai.machine)) return
  ai.rated = rateWriters(ai.catalog, ai.hw, { installed: id => isReady(ai, id), measured: id => measuredSpeed(ai, id) })
  ai.artRated = rateArt(ai.catalog, ai.hw, { installed: id => isArtReady(ai, id) })
}

/** Never fails: a speed only improves a guess. */
export function noteSpeed(ai: State, id: string, { usage, seconds }: Pick<Written, 'usage' | 'seconds'>) {
  const tokens = usage.completion_tokens
  if (tokens < COUNTED_FROM.tokens || seconds < COUNTED_FROM.seconds) return
  const old = speeds(ai).get(id) ?? { tps: 0, n: 0 }
  const n = Math.min(MOST_COUNTED, old.n + 1)
  speeds(ai).set(id, { tps: oneDecimal(old.tps + (tokens / seconds - old.tps) / n), n, at: Date.now() })
  try {
    writeFileAtomic(speedFile(ai), JSON.stringify(Object.fromEntries(speeds(ai))))
  } catch {}
  if (n < TRUSTED_FROM) return
  try {
    const before = ratedRow(ai, id)?.chapterMinutes
    rate(ai)
    if (ratedRow(ai, id)?.chapterMinutes !== before) ai.emit('change')
  } catch {}
}
