// How much memory a model takes, whether there is room for it, and waiting until the person has made some.

import { stopped } from '../../common/errors.ts'
import { sleep } from '../../common/time.ts'
import { UNKNOWN } from '../choice/art.ts'
import { enoughFor, floorGB, readMemory } from '../computer/guard.ts'
import { pictureNeedGB } from '../drawing/picture-need.ts'
import type { ArtModel, MemoryReading } from '../types.ts'
import type { Writer } from '../writing/text-launch.ts'
import { writerNeedGB } from '../writing/writer-need.ts'
import { log, type State, tell } from './service-parts.ts'
import { stoppable } from './stopping.ts'
import type { LocalAi, LocalAiEvents, MemoryWait } from './types.ts'

/** Waits that one request or one picture may make. */
export const MAX_MEMORY_WAITS = 2
export const MEMORY_WAIT_MS = 10 * 60_000
/** The system's memory does not show when a full graphics card is free again: only another load finds out. */
const CARD_WAIT_MS = 60_000
const LOOK_EVERY_MS = 2_000
const GUARD_FRESH_MS = 60_000
const WINDOWS_STRICT_SHARE = 0.8

type WaitOptions = Parameters<LocalAi['waitForRoom']>[2]
type Outcome = LocalAiEvents['memory-outcome'][0]['outcome']

export const needGB = ({ hw }: State, writer: Writer) => writerNeedGB(hw?.hw ?? UNKNOWN, writer)
export const artNeedGB = ({ hw }: State, model: ArtModel) => pictureNeedGB(hw?.hw ?? UNKNOWN, model)

/** `strict` is for a writer that was stopped mid-answer: what let it start was not enough. */
export function roomFor(reading: MemoryReading, need: number, strict: boolean, platform: string = process.platform) {
  if (!strict) return enoughFor(reading, need, platform)
  const room = reading.availableGB - floorGB(reading.totalGB, platform)
  if (platform === 'win32') return room >= WINDOWS_STRICT_SHARE * need
  return reading.pressure === 'ok' && (platform === 'darwin' ? enoughFor(reading, need, platform) : room >= need)
}

/** Null when the memory can't be read. */
export async function memoryNow({ machine }: State) {
  try {
    return await readMemory(machine.platform)
  } catch {
    return null
  }
}

export const hasRoom = (ai: State, reading: MemoryReading | null, need: number, strict = false) =>
  reading !== null && roomFor(reading, need, strict, ai.machine.platform)

function newWait(ai: State, model: Writer | ArtModel, why: MemoryWait['why'], options: WaitOptions = {}): MemoryWait {
  const kind = options.kind === 'art' ? 'art' : 'text'
  const { needGB: given = 0 } = options
  const { lastGuard } = ai
  const since = Date.now()
  const justRead = kind === 'text' && lastGuard && since - lastGuard.at < GUARD_FRESH_MS
  return {
    cancelled: false,
    kind,
    model: model.id,
    name: model.name,
    needGB: given > 0 ? given : model.kind === 'text' ? needGB(ai, model) : artNeedGB(ai, model),
    strict: kind === 'text' && why === 'tripped',
    why,
    since,
    ...(justRead && { availableGB: lastGuard.availableGB }),
  }
}

const workOf = ({ kind }: MemoryWait) => (kind === 'art' ? 'drawing' : 'writing')

async function watchMemory(ai: State, wait: MemoryWait, ms: number, signal: AbortSignal): Promise<Outcome> {
  const isStopped = () => wait.cancelled || signal.aborted
  while (!isStopped() && Date.now() - wait.since < ms) {
    const reading = await memoryNow(ai)
    if (isStopped()) break
    if (hasRoom(ai, reading, wait.needGB, wait.strict)) {
      const { model } = wait
      log(ai, 'info', `Enough free memory now: ${workOf(wait)}`, { model, availableGB: reading?.availableGB })
      return 'freed'
    }
    await sleep(LOOK_EVERY_MS, signal).catch(() => {})
  }
  return isStopped() ? 'stopped' : 'gave_up'
}

/** False when ten minutes passed without room. With a full card it is worth another try after one. */
export const waitForRoom = (ai: State, model: Writer | ArtModel, why: MemoryWait['why'], options?: WaitOptions) =>
  stoppable(ai, options?.signal, async signal => {
    const wait = newWait(ai, model, why, options)
    const { kind, needGB } = wait
    let outcome: Outcome = 'gave_up'
    ai.memWait = wait
    try {
      log(ai, 'info', `Waiting for free memory before ${workOf(wait)}`, { model: model.id, needGB, why })
      ai.emit('need-memory', wait)
      outcome = await watchMemory(ai, wait, options?.cardIsFull ? CARD_WAIT_MS : MEMORY_WAIT_MS, signal)
    } finally {
      if (ai.memWait === wait) ai.memWait = null
      ai.emit('memory-wait', null)
      const seconds = Math.round((Date.now() - wait.since) / 1000)
      tell(news => ai.emit('memory-outcome', news), { kind, outcome, seconds, needGB })
    }
    if (outcome === 'stopped') throw stopped()
    return outcome === 'freed' || options?.cardIsFull === true
  })

/** The request ends as a Stop at its next look. */
export function cancelMemoryWait({ memWait }: State) {
  if (memWait) memWait.cancelled = true
  return memWait !== null
}
