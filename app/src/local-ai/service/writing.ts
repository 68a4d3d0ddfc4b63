// The one road by which the suite gets text from the writer on this computer.

import type { GpuMover } from '../writing/gpu-move.ts'
import type { Writer } from '../writing/text-launch.ts'
import { attempt, type Job } from './attempt.ts'
import { checkComputer } from './computer-check.ts'
import { writerFromDownload } from './download-wait.ts'
import { active, activeId } from './in-use.ts'
import { climb, FOOT, type Rungs } from './ladder.ts'
import { noteSpeed } from './ratings.ts'
import { messagesOf } from './request-body.ts'
import { hasRoom, memoryNow, needGB, waitForRoom } from './room.ts'
import { log, type State, tell } from './service-parts.ts'
import { memoryGaveUp, smallerWriter, stepDown } from './step-down.ts'
import { stoppable, unlessStopped } from './stopping.ts'
import { processorTurn } from './turns.ts'
import type { TurnOptions, WritingOptions, WritingRequest, Written } from './types.ts'

const WARM_EVERY_MS = 2 * 60_000

type Writing = State & { gpuMove: GpuMover }

function rungsFor(ai: State, { request, options }: Job, writer: Writer, chosen: string): Rungs<Writer> {
  const messages = messagesOf(request)
  return {
    stepDown: () => stepDown(ai, writer, messages),
    smallerWriter: strict => smallerWriter(ai, writer, messages, chosen, strict),
    waitForRoom: why => waitForRoom(ai, writer, why, { signal: options.signal }),
  }
}

async function completeNow(ai: Writing, job: Job): Promise<Written> {
  const { signal } = job.options
  if (!ai.hw) await unlessStopped(checkComputer(ai), signal)
  let writer = await writerFromDownload(ai, job.options)
  const chosen = activeId(ai)
  ai.store.noteUsed(chosen)
  await unlessStopped(ai.gpuMove.check(1), signal)
  let ladder = FOOT
  for (;;) {
    const outcome = await attempt(ai, job, writer)
    if (outcome.is === 'gone') return completeNow(ai, job)
    if (outcome.is === 'reloaded') continue
    if (outcome.is === 'answered') {
      noteSpeed(ai, writer.id, outcome.answer)
      return { ...outcome.answer, loadSeconds: Math.round(job.loadMs / 1000) }
    }
    const next = await unlessStopped(climb(ladder, outcome.why, writer, rungsFor(ai, job, writer, chosen)), signal)
    if (next.do === 'fail as refused') throw outcome.error
    if (next.do === 'give up') throw await memoryGaveUp(ai, writer, messagesOf(job.request))
    writer = next.writer
    ladder = next.ladder
  }
}

/** A request holds its turn and counts as being written for its whole life: loads, waits and retries included. */
export const complete = (ai: Writing, request: WritingRequest, options: WritingOptions = {}) =>
  stoppable(ai, options.signal, async signal => {
    const onWait: TurnOptions['onWait'] = holder => {
      tell(options.onWait, holder)
      tell(options.onReading, { loading: true })
    }
    const giveBack = await processorTurn(ai, 'text', { signal, onWait })
    ai.writing++
    try {
      return await completeNow(ai, { request, options: { ...options, signal }, loadMs: 0, retried: false })
    } finally {
      ai.writing = Math.max(0, ai.writing - 1)
      giveBack()
    }
  })

const isQuiet = (ai: State) => !ai.writing && !ai.drawing && !ai.closing.signal.aborted

async function loadAhead(ai: Writing) {
  if (!ai.hw) await checkComputer(ai)
  const writer = active(ai)
  if (!writer) return false
  if (ai.text.proc && ai.text.state === 'ready') return true
  if (await ai.gpuMove.siblingBusy()) return false
  if (!hasRoom(ai, await memoryNow(ai), needGB(ai, writer))) return false
  // Asking the system took a while.
  if (!isQuiet(ai) || active(ai)?.id !== writer.id) return false
  await ai.text.ensure(writer)
  log(ai, 'info', `writer loaded ahead of the first request: ${writer.id}`)
  return true
}

/** Moves the minutes of a first load to a quiet moment, where that disturbs nothing. Never rejects. */
export async function warm(ai: Writing) {
  if (Date.now() - ai.lastWarm < WARM_EVERY_MS || !isQuiet(ai)) return false
  ai.lastWarm = Date.now()
  return loadAhead(ai).catch(() => false)
}
