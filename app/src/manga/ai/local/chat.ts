// One chat of the studio with the writer: a script, ideas, a description of a cast member's picture.

import { messageOf, PersonError, throwIfStopped } from '../../../common/errors.ts'
import { sleep } from '../../../common/time.ts'
import { visionFor } from '../../../local-ai/catalog/catalog.ts'
import { isMemoryStop, outOfMemory } from '../../../local-ai/service/failures.ts'
import { unlessStopped } from '../../../local-ai/service/stopping.ts'
import type { LocalAi } from '../../../local-ai/service/types.ts'
import type { Writer } from '../../../local-ai/writing/text-launch.ts'
import type { ChatRequest, ChatResult } from '../../host/channels.ts'
import { failure } from './failures.ts'
import type { Job } from './panel.ts'
import { visionOf } from './vision.ts'

const NO_WRITER = 'No writing model is downloaded yet. In Quillane Forge, open AI set-up › Pictures to download one.'
const NO_ROOM = 'There isn’t enough free memory for Local AI to write right now. Close other big apps, then try again.'
const OTHER_ANSWER_EVERY_MS = 200

/** Fitted to this computer, once that has been checked. */
const writerFor = (ai: LocalAi, id: string): Writer | null =>
  ai.isReady(id) ? (ai.rated.find(row => row.id === id)?.model ?? ai.model(id)) : ai.active()

/** Loading this writer would end an answer that another workspace is waiting for. */
const wouldCutOff = ({ text }: LocalAi, { id, _mmproj }: Writer) =>
  text.busy > 0 && (text.modelId !== id || (!!_mmproj && _mmproj !== text.mmproj))

async function ask(ai: LocalAi, writer: Writer, request: ChatRequest, signal: AbortSignal) {
  const { text, beforeTextLoad } = ai
  // The voices give up the graphics card first.
  if (!text.proc && beforeTextLoad) await unlessStopped(Promise.allSettled([beforeTextLoad()]), signal)
  while (wouldCutOff(ai, writer)) await sleep(OTHER_ANSWER_EVERY_MS, signal)
  throwIfStopped(signal)
  await unlessStopped(text.ensure(writer), signal)
  throwIfStopped(signal)
  const cancel = () => text.cancel()
  signal.addEventListener('abort', cancel)
  try {
    return await text.chat(writer, request)
  } finally {
    signal.removeEventListener('abort', cancel)
  }
}

/** Short of memory, it waits once for the person to make room. */
async function askInMemory(ai: LocalAi, writer: Writer, request: ChatRequest, signal: AbortSignal) {
  for (let hasWaited = false; ; hasWaited = true) {
    try {
      return await ask(ai, writer, request, signal)
    } catch (error) {
      if (!isMemoryStop(error, ai.text)) throw error
      const why = ai.text.tripped ? 'tripped' : 'refused'
      if (hasWaited || !(await ai.waitForRoom(writer, why, { kind: 'text', signal })))
        throw outOfMemory(error instanceof PersonError ? messageOf(error) : NO_ROOM)
    }
  }
}

/** Rejects when the writing fails or is stopped. */
export async function chatWith(ai: LocalAi, request: ChatRequest, { signal, checked }: Job): Promise<ChatResult> {
  if (!writerFor(ai, request.model)) return failure(NO_WRITER, 'no_model')
  await checked()
  const verdict = ai.hw?.overallText
  if (!verdict?.ok) return failure(verdict?.reasons[0] || 'This computer can’t write with Local AI.', 'unsupported')
  let writer = writerFor(ai, request.model)
  if (!writer) return failure(NO_WRITER, 'no_model')
  const { id, name } = writer
  ai.store.noteUsed(id)

  if (request.messages.some(({ images }) => images.length)) {
    const { ready, canGet, sizeMB } = visionOf(ai, writer)
    const why = canGet ? `needs its vision part (${sizeMB} MB) to read pictures` : 'cannot read pictures'
    if (!ready) return { ...failure(`${name} ${why}.`, 'no_vision'), canGet, sizeMB }
    writer = { ...writer, _mmproj: visionFor(ai.catalog, writer)?.path }
  }

  ai.writing++
  let giveBack = () => {}
  try {
    giveBack = await ai.processorTurn('text', { signal })
    const { text, seconds } = await askInMemory(ai, writer, request, signal)
    return { ok: true, text, seconds, model: id, modelName: name }
  } finally {
    giveBack()
    ai.writing = Math.max(0, ai.writing - 1)
  }
}
