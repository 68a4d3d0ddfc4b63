// One panel. It does not take the covers' road through the Local AI, so the picture rules are asked here.

import { PROMPT_CHARS } from '../../../local-ai/drawing/draw-files.ts'
import { adultOn, adultRefusal, storeRefusal, withAdults } from '../../../local-ai/drawing/engine-safety.ts'
import { inLine } from '../../../local-ai/service/drawing.ts'
import type { LocalAi, PictureProgress } from '../../../local-ai/service/types.ts'
import type { ArtModel } from '../../../local-ai/types.ts'
import type { PanelProgress, PanelRequest, PanelResult } from '../../host/channels.ts'
import { failure } from './failures.ts'
import { activeArt, artModel, isHere } from './models.ts'

const NO_ART = 'No art model is downloaded yet. In Quillane Forge, open AI set-up › Pictures to download one.'

export interface Job {
  signal: AbortSignal
  /** Settles once the computer has been checked. */
  checked(): Promise<unknown>
}

const queued = (seconds = 0): PanelProgress => ({ stage: 'queued', completed: null, total: null, seconds })

/** The studio knows no other word for waiting. */
const forStudio = (progress: PictureProgress) => (progress.stage === 'waiting' ? queued(progress.seconds) : progress)

/** Just what the engine will read; '' when there is nothing. */
function promptFor(model: ArtModel, request: PanelRequest) {
  const readsTags = model.promptStyle === 'tags'
  const prompt = ((readsTags && request.shortPrompt) || request.prompt).slice(0, PROMPT_CHARS)
  if (!prompt.trim()) return ''
  return adultOn(request) ? withAdults(prompt, readsTags).slice(0, PROMPT_CHARS) : prompt
}

/** Rejects when the drawing fails or is stopped. */
export async function drawPanel(
  ai: LocalAi,
  request: PanelRequest,
  { signal, checked }: Job,
  onProgress: (progress: PanelProgress) => void,
): Promise<PanelResult> {
  const model = artModel(ai, request.model) ?? activeArt(ai)
  if (!model || !isHere(ai, model)) return failure(NO_ART, 'no_model')
  await checked()
  const verdict = ai.hw?.overall
  if (!verdict?.ok)
    return failure(verdict?.reasons[0] || 'This computer can’t draw pictures with Local AI.', 'unsupported')

  const prompt = promptFor(model, request)
  if (!prompt) return failure('Nothing to draw.')
  // Also alone and as it was cut, which can leave a word that the whole one was not.
  const judge = (rule: (...texts: string[]) => string) => rule(request.prompt, request.shortPrompt) || rule(prompt)
  const ofMinors = judge(adultRefusal)
  if (ofMinors) return failure(ofMinors, 'adult_minor')
  const notInStore = judge(storeRefusal)
  if (notInStore) return failure(notInStore, 'store_content')

  const { negative, aspect, seed, refs } = request
  const picture = { prompt, negative, aspect, seed, adult: adultOn(request), refs }
  onProgress({ ...queued(), stage: ai.drawing > 0 ? 'queued' : 'loading' })
  const options = { signal, onProgress: (progress: PictureProgress) => onProgress(forStudio(progress)) }
  const { pngBase64, ...drawn } = await inLine(ai, signal, () => ai.drawOne(model, picture, options))
  return { ...drawn, dataUrl: `data:image/png;base64,${pngBase64}`, note: '' }
}
