// Long work waits for what passes by itself: a connection that is gone, a service that is busy.

import { type ErrorFlags, isCancelled, messageOf, PersonError, throwIfStopped } from './errors.ts'
import { sleep } from './time.ts'
import { recordOf } from './values.ts'

/**
 * Before the second try, the third and so on; the last one stays. Companies count questions by the minute: the first three
 * make one, so that no room is left unused.
 */
export const AGAIN_MS: readonly number[] = [5_000, 15_000, 40_000, 60_000]

/**
 * A line may be down for a night; a service that stays busy for an hour has another reason. What it fails at by itself may
 * be this one question, and the next one is waiting for its turn.
 */
export const PATIENCE_MS = { offline: 6 * 3_600_000, busy: 3_600_000, fault: 120_000 }

/** What the same request may well succeed without in a while; null for any other failure. */
export function disturbance(error: unknown): Disturbance | null {
  const { code, retry } = (error ?? {}) as ErrorFlags & { code?: unknown }
  if (code === 'offline') return 'offline'
  if (retry !== true) return null
  return code === 'fault' ? 'fault' : 'busy'
}

export type Disturbance = keyof typeof PATIENCE_MS

/** What a company answers when it fails at a question by itself, or comes to no end with it; with others it is busy. */
const FAULTS = new Set([500, 504, 524])
export const faultIn = (status: number) => (FAULTS.has(status) ? { code: 'fault' } : {})

/** It may be paid for each time, but the line may soon be back: it is asked for only twice more. */
export function brokenOff(company: string, cause: unknown) {
  const againMs = PATIENCE_MS.fault / 2
  return new PersonError(`The answer from ${company} broke off.`, { code: 'fault', retry: true, againMs, cause })
}

/** Why a request to a company came to nothing: the client has one kind of failure for it. */
export function unreachable(company: string, cause: TypeError) {
  const { code, syscall } = recordOf(cause.cause)
  // Any other reset came before the question was sent.
  if (code === 'UND_ERR_SOCKET' || (code === 'ECONNRESET' && syscall === 'read')) return brokenOff(company, cause)
  const isLate = code === 'UND_ERR_HEADERS_TIMEOUT' || code === 'UND_ERR_BODY_TIMEOUT'
  if (!isLate)
    return new PersonError(`${company} can’t be reached. Check your connection, then try again.`, {
      code: 'offline',
      cause,
    })
  // Each such answer may be paid for: it is asked only once more.
  const againMs = PATIENCE_MS.fault
  return new PersonError(`${company} took too long to answer.`, { code: 'fault', retry: true, againMs, cause })
}

/** What the person reads meanwhile. */
export const WAITING: Readonly<Record<Disturbance, string>> = {
  offline: 'Waiting for the connection',
  busy: 'Waiting for the AI',
  fault: 'Waiting for the AI',
}

export interface Patience {
  signal?: AbortSignal
  /** Told what is waited for, with a line for the log, and nothing once it is tried again. */
  onWait?: (why?: Disturbance, line?: string) => void
  /** A small question to the same company: see `wasDown`. */
  other?: () => Promise<unknown>
  /** The company has failed at it for minutes already. */
  isTried?: boolean
  /** Shared by the questions of one work: a company that was busy for too long is waited for again only after an answer. */
  run?: { isDown?: boolean }
}

/** Any AI that answers at all has an answer to it. */
export const SMALL_TALK = [{ role: 'user', content: 'Say yes.' }] as const

/** A company that fails at most questions still answers one now and then. */
const IN_A_ROW = 3

/**
 * Whether a company that fails at one question fails at another one as well: then that question is not to blame, and this
 * waits, as for a busy company, until it answers again.
 */
export async function wasDown(
  other: () => Promise<unknown>,
  wait: (ask: () => Promise<void>) => Promise<void>,
): Promise<boolean> {
  let isDown = false
  let answers = 0
  await wait(async () => {
    try {
      for (; answers < IN_A_ROW; answers++) await other()
    } catch (error) {
      const why = disturbance(error)
      if (isCancelled(error)) throw error
      // A refusal is an answer too.
      if (!why) return
      // One that allows few questions a minute has answered those before.
      isDown ||= why !== 'busy' || !answers
      if (why !== 'fault') throw error
      answers = 0
      throw new PersonError(messageOf(error), { retry: true, againMs: (error as ErrorFlags).againMs, cause: error })
    }
  })
  return isDown
}

/** Asks an AI until it answers, or until what disturbs it has lasted too long. */
export async function patiently<Made>(
  work: () => Promise<Made>,
  { signal, onWait, other, isTried, run = {} }: Patience,
): Promise<Made> {
  // Not by the clock: a pause, or the computer's sleep, is no waiting.
  const waitedMs = { offline: 0, busy: 0, fault: isTried ? PATIENCE_MS.fault : 0 }
  let test = other
  for (let tries = 0; ; tries++) {
    try {
      const made = await work()
      run.isDown = false
      return made
    } catch (error) {
      throwIfStopped(signal)
      const why = disturbance(error)
      if (!why || (run.isDown && why !== 'offline')) throw error
      const { againMs = AGAIN_MS[Math.min(tries, AGAIN_MS.length - 1)] } = error as ErrorFlags
      if (waitedMs[why] + againMs > PATIENCE_MS[why]) {
        run.isDown = why === 'busy'
        const wait = (ask: () => Promise<void>) => patiently(ask, { signal, onWait, run })
        if (why !== 'fault' || !test || !(await wasDown(test, wait))) throw error
        // The question has its time anew, but only once.
        test = undefined
        waitedMs.fault = 0
        continue
      }
      onWait?.(why, `${messageOf(error)} Next try in ${Math.ceil(againMs / 1000)} s.`)
      await sleep(againMs, signal)
      waitedMs[why] += againMs
      onWait?.()
    }
  }
}
