// The roads by which the suite gets text from the writer on this computer.

import { type PersonError, throwIfStopped } from '../../common/errors.ts'
import { unlessStopped } from '../../common/time.ts'
import type { GpuMover } from '../writing/gpu-move.ts'
import type { ChatAnswer, ChatRequest } from '../writing/text-chat.ts'
import type { Writer } from '../writing/text-launch.ts'
import { asker } from './ask-writer.ts'
import { checkComputer } from './computer-check.ts'
import { writerFromDownload } from './download-wait.ts'
import { aboutCard, isMemoryStop, LocalAiError, NO_WRITER, outOfMemory } from './failures.ts'
import { active, activeId } from './in-use.ts'
import { climb, FOOT, type Rungs } from './ladder.ts'
import { type Errand, errand, withWriter } from './lending.ts'
import { noteSpeed } from './ratings.ts'
import { messagesOf } from './request-body.ts'
import { hasRoom, memoryNow, needGB, waitForRoom } from './room.ts'
import { log, type State, tell } from './service-parts.ts'
import { afterWait, holds, memoryGaveUp, smallerWriter, stepDown } from './step-down.ts'
import { stoppable } from './stopping.ts'
import { processorTurn } from './turns.ts'
import type { TurnOptions, WritingOptions, WritingRequest, Written } from './types.ts'

const WARM_EVERY_MS = 2 * 60_000

type Writing = State & { gpuMove: GpuMover }

/** An errand holds its turn and counts as being written for its whole life: loads, waits and retries included. */
const atWork = <Made>(ai: State, options: WritingOptions, work: (errand: Errand) => Promise<Made>) =>
  stoppable(ai, options.signal, async signal => {
    const onLoading = () => tell(options.onReading, { loading: true })
    const onWait: TurnOptions['onWait'] = holder => {
      tell(options.onWait, holder)
      onLoading()
    }
    const giveBack = await processorTurn(ai, 'text', { signal, onWait })
    ai.writing++
    try {
      return await work(errand(signal, onLoading))
    } catch (error) {
      throw aboutCard(ai, error)
    } finally {
      ai.writing = Math.max(0, ai.writing - 1)
      giveBack()
    }
  })

const whyShort = (error: PersonError) => ((error as { tripped?: boolean }).tripped ? 'tripped' : 'refused')

/** Until there is what the load was refused for: without the card, or with a full one, that is more than it needs there. */
function roomAfter(ai: State, writer: Writer, error: PersonError, signal: AbortSignal) {
  const { needGB: need = 0 } = error as { needGB?: number }
  const cardIsFull = need > needGB(ai, writer)
  return waitForRoom(ai, writer, whyShort(error), { kind: 'text', needGB: need, cardIsFull, signal })
}

function rungsFor(
  ai: State,
  request: WritingRequest,
  signal: AbortSignal,
  writer: Writer,
  chosen: string,
  error: PersonError,
): Rungs<Writer> {
  const messages = messagesOf(request)
  const { needGB: refusedGB } = error as { needGB?: number }
  return {
    stepDown: () => stepDown(ai, writer, messages, refusedGB),
    smallerWriter: strict => smallerWriter(ai, writer, messages, chosen, strict),
    async waitForRoom() {
      if (!(await roomAfter(ai, writer, error, signal))) return null
      // After a stop, or with a full card, the system's free memory can't tell whether more would run.
      return refusedGB === needGB(ai, writer) ? afterWait(ai, writer, messages, chosen) : writer
    },
  }
}

async function completeNow(
  ai: Writing,
  errand: Errand,
  request: WritingRequest,
  options: WritingOptions,
): Promise<Written> {
  const { signal } = errand
  if (!ai.hw) await unlessStopped(checkComputer(ai), signal)
  let writer = await writerFromDownload(ai, { ...options, signal })
  const chosen = activeId(ai)
  ai.store.noteUsed(chosen)
  await unlessStopped(ai.gpuMove.check(1), signal)
  let ladder = FOOT
  let { gpuBroken } = ai
  for (;;) {
    try {
      const answer = await withWriter(ai, errand, writer, asker(ai, writer, request, options))
      if (!answer) return await completeNow(ai, errand, request, options)
      noteSpeed(ai, writer.id, answer)
      return { ...answer, loadSeconds: Math.round(errand.loadMs / 1000) }
    } catch (error) {
      throwIfStopped(signal)
      if (!isMemoryStop(error)) throw error
      const refitted = ai.gpuBroken === gpuBroken ? null : active(ai)
      gpuBroken = ai.gpuBroken
      if (refitted && holds(refitted, messagesOf(request))) {
        // The card failed on the way: the processor takes the writer as it is fitted for that.
        writer = refitted
        continue
      }
      const rungs = rungsFor(ai, request, signal, writer, chosen, error)
      const next = await unlessStopped(climb(ladder, whyShort(error), writer, rungs), signal)
      if (next.do === 'fail as refused') throw error
      if (next.do === 'give up') throw await memoryGaveUp(ai, writer, messagesOf(request))
      writer = next.writer
      ladder = next.ladder
    }
  }
}

export const complete = (ai: Writing, request: WritingRequest, options: WritingOptions = {}) =>
  atWork(ai, options, errand => completeNow(ai, errand, request, options))

/** One whole answer of this very writer, which may be shown pictures. Short of memory, it waits once for room. */
export const chat = (ai: State, writer: Writer, request: ChatRequest, options: TurnOptions = {}) =>
  atWork(ai, options, async (errand): Promise<ChatAnswer> => {
    for (let hasWaited = false; ; hasWaited = true) {
      try {
        const answer = await withWriter(ai, errand, writer, given => ai.text.chat(writer, request, given))
        if (answer) return answer
        throw new LocalAiError('no model', NO_WRITER)
      } catch (error) {
        const { signal } = errand
        throwIfStopped(signal)
        if (!isMemoryStop(error)) throw error
        if (hasWaited || !(await roomAfter(ai, writer, error, signal))) throw outOfMemory(error.message)
      }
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
