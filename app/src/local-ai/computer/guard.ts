import type { ChildProcess } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { constants, cpus, setPriority } from 'node:os'
import type { MemoryReading } from '../types.ts'
import { oneDecimal } from '../units.ts'
import { floorGB, startShare } from './memory-floor.ts'
import { commitFreeGB, memory } from './memory-reading.ts'

export { floorGB, startShare } from './memory-floor.ts'
export { commitFreeGB, memory } from './memory-reading.ts'

type Soon<T> = T | Promise<T>
export type MemoryReader = (platform?: string) => Soon<MemoryReading>
/** GB that Windows may still give programs, or null. */
export type CommitReader = () => Soon<number | null>

/** Take the place of the computer's own readings, wherever the suite judges its memory. */
export const hooks: { reader: MemoryReader | null; commit: CommitReader | null } = { reader: null, commit: null }

/** This computer's memory as the suite judges it. */
export const readMemory: MemoryReader = platform => (hooks.reader ?? memory)(platform)
const readCommit: CommitReader = () => (hooks.commit ?? commitFreeGB)()

/** Under this much free memory Windows is short, whatever its page file says. */
const WIN_HARD_GB = 0.5

export const TRIP_MESSAGE =
  'Stopped to keep your computer responsive: it was running out of memory. Free up memory shows what is using it, or choose a smaller model in Local AI.'

/** The start rule's first test: is there room above the floor for this need? */
export function enoughFor(reading: MemoryReading, needGB: number, platform: string = process.platform) {
  const room = reading.availableGB - floorGB(reading.totalGB, platform)
  return reading.pressure !== 'critical' && room >= needGB * startShare(platform, reading.pressure)
}

export type Preflight =
  | { ok: true; availableGB: number; needGB: number; nearMiss?: true }
  | { ok: false; availableGB: number; needGB: number; roomGB: number; lowMemory: true; userMessage: string }

interface PreflightOptions {
  kind?: 'text' | 'art'
  platform?: string
  /** Used instead of reading now. */
  memory?: MemoryReading
  commit?: CommitReader
}

/** Whether there is memory for a model right now, or the sentence that says why not. */
export async function preflight(needGB: number, options: PreflightOptions = {}): Promise<Preflight> {
  const { kind = 'art', platform = process.platform, commit = readCommit } = options
  const reading = options.memory ?? (await readMemory(platform))
  const { availableGB, pressure } = reading
  const floor = floorGB(reading.totalGB, platform)
  const room = oneDecimal(availableGB - floor)
  if (pressure !== 'critical' && room >= needGB * startShare(platform, pressure))
    return { ok: true, availableGB, needGB }
  if (platform === 'win32' && pressure !== 'critical' && availableGB >= needGB) {
    const free = await commit()
    if (free !== null && free >= needGB + floor) return { ok: true, availableGB, needGB, nearMiss: true }
  }
  const roomGB = Math.max(0, room)
  const what = kind === 'text' ? 'load this writing model' : 'draw with this model'
  return {
    ok: false,
    availableGB,
    needGB,
    roomGB,
    lowMemory: true,
    // Free memory above the need would read as a mistake if the floor went unsaid.
    userMessage: `Not enough free memory to ${what} right now: it needs about ${needGB} GB. ${availableGB} GB is free, but about ${floor} GB is kept for the system so the computer stays responsive, which leaves ${roomGB} GB. Free up memory shows what is using it, or choose a smaller model in Local AI.`,
  }
}

/** How bad one reading is: nothing, one strike of several, or reason to stop the engine at once. */
type Judgement = 'fine' | 'strike' | 'stop'

/** Bad readings in a row that stop an engine. */
const STRIKES: Readonly<Record<string, number>> = { darwin: 3, win32: 5 }
const OTHER_STRIKES = 2

/** macOS compresses memory as designed and passes short peaks: only its own 'critical' counts, when it lasts. */
const judgeMac = ({ pressure, freePct }: MemoryReading): Judgement =>
  pressure !== 'critical' ? 'fine' : freePct !== null && freePct < 3 ? 'stop' : 'strike'

async function judge(reading: MemoryReading, platform: string, commit: CommitReader): Promise<Judgement> {
  if (platform === 'darwin') return judgeMac(reading)
  const { availableGB, pressure } = reading
  const floor = floorGB(reading.totalGB, platform)
  const critical = pressure === 'critical'
  let low = availableGB < floor
  if (low && platform === 'win32' && !critical && availableGB >= Math.max(WIN_HARD_GB, floor / 2)) {
    const free = await commit()
    // Paging, not locking up.
    if (free !== null && free >= Math.max(2, 1.5 * floor)) low = false
  }
  if ((critical && availableGB < floor) || (low && availableGB < floor / 2)) return 'stop'
  // Loading from disk counts as pressure on Linux while memory is plentiful.
  return low || (critical && availableGB < 2 * floor) ? 'strike' : 'fine'
}

export type TripReading = Pick<MemoryReading, 'availableGB' | 'pressure'>

export interface WatchOptions {
  platform?: string
  everyMs?: number
  idleEveryMs?: number
  /** Whether the engine is loaded and waiting, which needs fewer readings. */
  idle?: () => boolean
  read?: MemoryReader
  commit?: CommitReader
  /** Told once, after the engine was killed. */
  onTrip?: (reading: TripReading) => void
}

const isIdle = (idle?: () => boolean) => {
  try {
    return idle?.() === true
  } catch {
    return false
  }
}

/** Kills an engine before the computer runs out of memory. Gives the function that ends the watch. */
export function watch(proc: Pick<ChildProcess, 'exitCode' | 'signalCode' | 'kill'> | null, options: WatchOptions = {}) {
  const { platform = process.platform, everyMs = 1_000, idleEveryMs = 5_000, idle, onTrip } = options
  const { read = readMemory, commit = readCommit } = options
  const enough = STRIKES[platform] ?? OTHER_STRIKES
  let strikes = 0
  let readAt = Number.NEGATIVE_INFINITY
  let reading = false
  const running = () => proc !== null && proc.exitCode === null && proc.signalCode === null

  async function look() {
    readAt = performance.now()
    const now = await read(platform)
    const judgement = await judge(now, platform, commit)
    if (stopped || !running()) return
    strikes = judgement === 'fine' ? 0 : strikes + 1
    if (judgement !== 'stop' && strikes < enough) return
    stop()
    try {
      proc?.kill('SIGKILL')
    } catch {
      // Already gone.
    }
    onTrip?.({ availableGB: now.availableGB, pressure: now.pressure })
  }

  const tick = () => {
    if (reading || !running()) return
    if (idle && !strikes && performance.now() - readAt < idleEveryMs && isIdle(idle)) return
    reading = true
    look()
      // A reader that fails tells nothing about the memory.
      .catch(() => {})
      .finally(() => {
        reading = false
      })
  }
  let stopped = false
  const timer = setInterval(tick, everyMs)
  timer.unref()
  const stop = () => {
    stopped = true
    clearInterval(timer)
  }
  return stop
}

/** Processor threads for an engine: some cores stay free for the rest of the computer. */
export function threads(cores = cpus().length || 4) {
  return Math.max(1, cores >= 8 ? cores - 2 : cores - 1)
}

/** Runs an engine below the person's own apps; Linux also ends it first when memory runs out. */
export function calm(pid: number | undefined, platform: string = process.platform) {
  if (!pid) return
  const allowed = (step: () => void) => {
    try {
      step()
    } catch {
      // Not every system lets a program do this.
    }
  }
  allowed(() => setPriority(pid, constants.priority.PRIORITY_BELOW_NORMAL))
  if (platform === 'linux') allowed(() => writeFileSync(`/proc/${pid}/oom_score_adj`, '1000'))
}

const known = (n: number) => (Number.isFinite(n) ? n : 0)

/** Whether there is little room above the floor for this model. */
export const tight = (availableGB: number, needGB: number, totalGB?: number) =>
  known(availableGB) - floorGB(totalGB) < known(needGB) + 4
