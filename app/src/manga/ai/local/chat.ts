// One chat of the studio with the writer: a script, ideas, a description of a cast member's picture.

import { visionFor } from '../../../local-ai/catalog/catalog.ts'
import type { LocalAi } from '../../../local-ai/service/types.ts'
import type { Writer } from '../../../local-ai/writing/text-launch.ts'
import type { ChatRequest, ChatResult } from '../../host/channels.ts'
import { failure } from './failures.ts'
import type { Job } from './panel.ts'
import { visionOf } from './vision.ts'

const NO_WRITER = 'No writing model is downloaded yet. In Quillane Forge, open AI set-up › Pictures to download one.'

/** Fitted to this computer, once that has been checked. */
const writerFor = (ai: LocalAi, id: string): Writer | null =>
  ai.isReady(id) && !ai.needsAge(id) ? (ai.rated.find(row => row.id === id)?.model ?? ai.model(id)) : ai.active()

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

  const { text, seconds } = await ai.chat(writer, request, { signal })
  return { ok: true, text, seconds, model: id, modelName: name }
}
