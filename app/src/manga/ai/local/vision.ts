// The part of a writer that reads pictures: a download of its own, fetched when the person asks for it.

import { visionFor, visionPart } from '../../../local-ai/catalog/catalog.ts'
import type { LocalAi } from '../../../local-ai/service/types.ts'
import type { DownloadView, WriterModel } from '../../../local-ai/types.ts'
import { GB } from '../../../local-ai/units.ts'
import { isMoving } from '../../../main/ai/job-view.ts'
import type { Vision, VisionResult } from '../../host/channels.ts'
import { failure } from './failures.ts'

export const NO_VISION: Vision = { ready: false, canGet: false, sizeMB: 0, downloading: false, pct: 0, model: '' }

const inMB = (bytes: number) => Math.round(bytes / 1_000_000)

/** Never 100: the last of a download is its check. */
export function percentOf(jobs: readonly DownloadView[]) {
  const sum = (name: 'received' | 'total') => jobs.reduce((bytes, job) => bytes + job[name], 0)
  return sum('total') ? Math.min(99, Math.round((sum('received') * 100) / sum('total'))) : 0
}

export function visionOf({ catalog, store, dl }: LocalAi, writer: WriterModel): Vision {
  const part = visionFor(catalog, writer)
  const reader = visionPart(catalog, writer)
  const jobs = dl.list().filter(job => job.id === reader?.id && isMoving(job))
  return {
    ready: store.hasVision(catalog, writer),
    canGet: part !== null,
    sizeMB: inMB(part?.size ?? 0),
    downloading: jobs.length > 0,
    pct: percentOf(jobs),
    model: writer.name,
  }
}

export async function getVision(ai: LocalAi, checked: () => Promise<unknown>): Promise<VisionResult> {
  const writer = ai.active()
  if (!writer) return failure('No writing model is downloaded yet.', 'no_model')
  const part = visionFor(ai.catalog, writer)
  const reader = visionPart(ai.catalog, writer)
  if (!part || !reader)
    return failure(`${writer.name} cannot read pictures. Choose a Gemma 4 or Qwen3.5 writer in AI set-up.`, 'no_vision')
  if (ai.store.hasVision(ai.catalog, writer)) return { ok: true, ready: true }
  await checked()
  const sizeMB = inMB(part.size)
  const free = (ai.hw?.hw.diskFreeGB ?? 0) * GB
  if (free && free < part.size + GB) return failure(`Not enough disk space: this needs ${sizeMB} MB.`)
  return { ok: true, download: ai.dl.start(ai.catalog, reader), sizeMB }
}
