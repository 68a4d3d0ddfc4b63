// One try at a request with one writer: load it, stream the answer, and tell how that went.

import type { ChildProcess } from 'node:child_process'
import { isCancelled, stopped, throwIfStopped } from '../../common/errors.ts'
import { sleep } from '../../common/time.ts'
import { endOf, hasEnded, untilEnd } from '../programs/engine-process.ts'
import type { TextEngine } from '../writing/text-engine.ts'
import type { Writer } from '../writing/text-launch.ts'
import type { Streamed } from './answer-reader.ts'
import { isMemoryStop, LocalAiError } from './failures.ts'
import { isReady } from './in-use.ts'
import type { Shortage } from './ladder.ts'
import { answerAgain, type ChatBody, requestBody } from './request-body.ts'
import { type State, tell } from './service-parts.ts'
import { unlessStopped } from './stopping.ts'
import { streamChat } from './stream.ts'
import type { WritingOptions, WritingRequest, Written } from './types.ts'

/** A shorter load is no load to speak of. */
const LOAD_COUNTS_MS = 1_500
/** How long an engine may take to report its own end. */
const END_MS = 1_500
const OTHER_WRITER_EVERY_MS = 200

/** One request, over all its tries. */
export interface Job {
  readonly request: WritingRequest
  readonly options: WritingOptions & { signal: AbortSignal }
  loadMs: number
  /** It has had its one retry after a crash. */
  retried: boolean
}

type Answer = Streamed & Pick<Written, 'retriedEmpty'>

export type Outcome =
  | { is: 'answered'; answer: Answer }
  | { is: 'short'; why: Shortage; error: unknown }
  /** The engine crashed and is loaded again. */
  | { is: 'reloaded' }
  /** The person took the writer away meanwhile. */
  | { is: 'gone' }

/** Null when the writer is loaded. A Stop ends the wait and leaves the load to the next request. */
async function load(ai: State, job: Job, loading: Promise<void>, since = performance.now()): Promise<Outcome | null> {
  try {
    await unlessStopped(loading, job.options.signal)
  } catch (error) {
    if (isMemoryStop(error, ai.text)) return { is: 'short', why: 'refused', error }
    throw error
  }
  const ms = performance.now() - since
  if (ms >= LOAD_COUNTS_MS) job.loadMs += ms
  return null
}

async function stream(text: TextEngine, { options }: Job, body: ChatBody, room: number): Promise<Answer> {
  const done = text.answering()
  try {
    return await streamChat(text, body, options)
  } catch (error) {
    if (!(error instanceof LocalAiError && error.emptyAtLength)) throw error
    const again = answerAgain(body, room)
    if (!again) throw error
    return { ...(await streamChat(text, again, options)), retriedEmpty: error.diag || true }
  } finally {
    done()
  }
}

/**
 * Notes what becomes of this very process: by the time a request asks the driver, another may have begun the next one.
 */
function follow(text: TextEngine, proc: ChildProcess) {
  let tripped = text.tripped !== null
  let crashed = false
  const guarded = () => {
    tripped ||= text.proc === proc && text.tripped !== null
  }
  // Heard before the driver hears it. A process that the suite ends is forgotten first.
  const ended = () => {
    crashed = text.proc === proc
  }
  text.on('guard', guarded)
  proc.prependListener('exit', ended)
  return {
    fate: () => (tripped ? 'tripped' : crashed ? 'crashed' : text.proc === proc ? 'runs' : 'unloaded'),
    end() {
      text.off('guard', guarded)
      proc.off('exit', ended)
    },
  }
}

/** Loads the writer again, on the processor when it crashed on the graphics card. */
async function afterCrash(ai: State, job: Job, writer: Writer, proc: ChildProcess, error: unknown): Promise<Outcome> {
  if (job.retried) throw error
  job.retried = true
  const onCard = ai.text.lastExit?.gpu
  tell(job.options.onReading, { loading: true })
  const short = await load(ai, job, ai.text.reload(writer, endOf(proc))).catch(failure => {
    throw onCard && !isCancelled(failure) ? error : failure
  })
  if (short && onCard) throw error
  return short ?? { is: 'reloaded' }
}

async function ask(ai: State, job: Job, writer: Writer): Promise<Outcome> {
  const { text } = ai
  const { proc } = text
  const { signal } = job.options
  // Unloaded in the very moment it was ready; its port may soon be another program's.
  if (!proc) throw stopped()
  const { body, room } = requestBody(writer, job.request)
  const engine = follow(text, proc)
  try {
    return { is: 'answered', answer: await stream(text, job, body, room) }
  } catch (error) {
    await unlessStopped(untilEnd(proc, END_MS), signal)
    const fate = engine.fate()
    if (fate === 'runs') throw error
    if (fate === 'unloaded') throw stopped()
    if (fate === 'crashed') return await afterCrash(ai, job, writer, proc, error)
    // The next load must not take the dying process for a writer that is ready.
    if (text.proc === proc && !hasEnded(proc)) await text.stop()
    return { is: 'short', why: 'tripped', error }
  } finally {
    engine.end()
  }
}

/** Loading this writer would cut off an answer that another is at. */
const isTaken = ({ text, atWriter }: State, { id }: Writer) =>
  [...atWriter].some(other => other.id !== id) || (text.busy > 0 && text.modelId !== '' && text.modelId !== id)

/** Rejects with whatever can't be mended by another try. */
export async function attempt(ai: State, job: Job, writer: Writer): Promise<Outcome> {
  const { signal, onReading } = job.options
  tell(onReading, { loading: true })
  let since = performance.now()
  if (!ai.text.proc && ai.beforeTextLoad)
    await unlessStopped(Promise.allSettled([Promise.resolve().then(ai.beforeTextLoad)]), signal)
  while (isTaken(ai, writer)) {
    await sleep(OTHER_WRITER_EVERY_MS, signal)
    since = performance.now()
  }
  throwIfStopped(signal)
  if (!isReady(ai, writer.id)) return { is: 'gone' }
  const place = { id: writer.id }
  ai.atWriter.add(place)
  try {
    return (await load(ai, job, ai.text.ensure(writer), since)) ?? (await ask(ai, job, writer))
  } finally {
    ai.atWriter.delete(place)
  }
}
