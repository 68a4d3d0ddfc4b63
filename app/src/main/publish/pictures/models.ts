// The models that a title's pictures are drawn with, and were.

import { messageOf } from '../../../common/errors.ts'
import { cutText } from '../../../common/given.ts'
import type { BookRecord } from '../../../common/records/book-record.ts'
import type { Context } from '../../context.ts'
import { coverProject } from '../records/companions.ts'
import type { ArtState, ModelName, ModelsBehind } from './types.ts'

const ON_ITS_WAY = ['queued', 'downloading', 'verifying']

/** After a failure, what was learnt before it. */
export function artModelNow(ctx: Context) {
  const state: Pick<ArtState, 'art' | 'downloading'> = { art: null, downloading: false }
  try {
    const ai = ctx.getLocalAi()
    const model = ai.activeArt()
    state.art = model && { name: model.name, id: model.id }
    state.downloading = ai.dl.list().some(job => ON_ITS_WAY.includes(job.state) && ai.artModel(job.id))
  } catch (error) {
    ctx.logger.log('warn', 'publish', `Art state: ${messageOf(error)}`)
  }
  return state
}

function writerNow(ctx: Context): ModelName | null {
  try {
    const writer = ctx.getLocalAi().activeSummary()
    return writer && { id: writer.id, name: writer.label }
  } catch {
    return null
  }
}

function drewOf({ art }: BookRecord) {
  const models = new Map<string, ModelsBehind['drew'][number]>()
  for (const { own, model, modelName } of art) {
    const key = model || modelName
    if (own || !key) continue
    const counted = models.get(key) ?? { id: model, name: modelName || model, n: 0 }
    models.set(key, { ...counted, n: counted.n + 1 })
  }
  return [...models.values()]
}

export function modelsBehind(ctx: Context, record: BookRecord): ModelsBehind {
  const project = coverProject(ctx, record.parts.cover)
  const artwork = project?.arts.find(({ file }) => file === project.art)
  const cover = artwork?.own ? '' : cutText(artwork?.model, 120)
  return { ok: true, writer: writerNow(ctx), art: artModelNow(ctx).art, drew: drewOf(record), cover }
}
