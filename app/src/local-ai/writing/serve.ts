// Work with the loaded writer. It is done once more when the engine ended by itself meanwhile.

import { isCancelled, PersonError, stopped, throwIfStopped } from '../../common/errors.ts'
import { sleep, unlessStopped } from '../../common/time.ts'
import { TRIP_MESSAGE } from '../computer/guard.ts'
import { hasEnded, untilEnd } from '../programs/engine-process.ts'
import type { EngineRun } from '../programs/engine-run.ts'
import type { Writer } from './text-launch.ts'
import type { AnsweringEngine } from './text-types.ts'
import { closedConnection, KILLED, outOfMemory, WriterError } from './writer-error.ts'

/** How long an engine may take to report its own end. */
const END_MS = 1_500
/** What it said before it ended is still read. After a crash something else may hold its connection open for ever. */
const LAST_WORDS_MS = 500

/** Failures that say nothing of the engine's health. */
const ANSWERED = ['too long', 'empty', 'timeout']

/** A GPU that hangs, say. Whoever asks next would wait as long for nothing. */
const isStuck = (error: unknown) => error instanceof PersonError && error.code === 'stalled'

const isShortage = (error: unknown) => error instanceof PersonError && error.memory === true

const isAnswer = (error: unknown) =>
  error instanceof PersonError &&
  (ANSWERED.includes(error.code ?? '') || (error instanceof WriterError && !!error.refused))

export interface ServeOptions {
  /** The person's Stop. */
  signal?: AbortSignal
  /** The answer comes whole, not as a stream. */
  isWhole?: boolean
  /** Waits for a load that became necessary on the way. */
  reloading?: (load: Promise<void>) => Promise<void>
}

/** By run: settles when the last answer that was asked of it is over. */
const lines = new WeakMap<EngineRun, Promise<unknown>>()

/** The engine writes one answer at a time. Those behind wait here, where no time limit on an answer runs yet. */
function inTurn<Made>(run: EngineRun, signal: AbortSignal, work: (signal: AbortSignal) => Promise<Made>) {
  const before = lines.get(run)
  function begin() {
    if (run.ending() !== null) throw closedConnection()
    return work(signal)
  }
  const answered = before ? unlessStopped(before, signal).then(begin) : work(signal)
  // An engine that this one has ended may take a moment to go: nobody is to ask it any more.
  const left = answered.catch(error => (isCancelled(error) || isAnswer(error) ? null : untilEnd(run.proc, END_MS)))
  const over: Promise<void> = Promise.allSettled([before, left]).then(() => {
    if (lines.get(run) === over) lines.delete(run)
  })
  lines.set(run, over)
  return answered
}

/** Runs work with a signal that fires at a Stop, and soon after the engine's end. */
async function whileItRuns<Made>(run: EngineRun, stop: AbortSignal, work: (signal: AbortSignal) => Promise<Made>) {
  const { proc } = run
  const gone = new AbortController()
  const leave = () => gone.abort()
  const ended = () => void sleep(LAST_WORDS_MS, gone.signal).then(leave, () => {})
  stop.addEventListener('abort', leave)
  if (hasEnded(proc)) ended()
  else proc.once('exit', ended)
  try {
    throwIfStopped(stop)
    return await inTurn(run, gone.signal, work)
  } catch (error) {
    throw isCancelled(error) && !stop.aborted ? closedConnection(error) : error
  } finally {
    proc.off('exit', ended)
    stop.removeEventListener('abort', leave)
    leave()
  }
}

/**
 * Rejects as a Stop also when the writer was unloaded meanwhile, and with the code 'memory' and `tripped` when the
 * computer ran out of it.
 */
export async function serve<Made>(
  engine: AnsweringEngine,
  model: Writer,
  work: (signal: AbortSignal) => Promise<Made>,
  { signal, isWhole, reloading = load => load }: ServeOptions = {},
): Promise<Made> {
  const stop = new AbortController()
  const leave = () => stop.abort()
  if (signal?.aborted) leave()
  signal?.addEventListener('abort', leave)
  if (isWhole) engine.whole.add(stop)
  let lost: unknown = null
  /** It was being written when an engine ended, and not only waiting behind another that the engine can't take. */
  let wasWritten = false
  try {
    for (;;) {
      let isWritten = false
      const { run } = engine
      if (!run) throw lost ?? closedConnection()
      engine.aborts.set(stop, run)
      const done = engine.answering()
      try {
        return await whileItRuns(run, stop.signal, answering => {
          isWritten = true
          return work(answering)
        })
      } catch (error) {
        if (isStuck(error)) run.giveUp()
        if (stop.signal.aborted || isAnswer(error) || isStuck(error)) throw error
        if (run.ending() === null) await unlessStopped(untilEnd(run.proc, END_MS), stop.signal)
        const ending = run.ending()
        if (ending === null) throw error
        if (ending === 'stopped') throw stopped()
        if (ending === 'tripped') throw outOfMemory(TRIP_MESSAGE)
        if (isWritten && wasWritten) throw ending === 'killed' ? outOfMemory(KILLED) : error
        wasWritten ||= isWritten
        lost = error
      } finally {
        engine.aborts.set(stop, null)
        done()
      }
      // Another writer was asked for meanwhile: this work ends as if that had come a moment earlier.
      if (engine.writerId && engine.writerId !== model.id) throw stopped()
      await reloading(engine.reload(model, run)).catch(failure => {
        // The crash came first: that is what is told.
        throw isCancelled(failure) || isShortage(failure) ? failure : lost
      })
      throwIfStopped(stop.signal)
    }
  } finally {
    engine.aborts.delete(stop)
    engine.whole.delete(stop)
    signal?.removeEventListener('abort', leave)
  }
}
