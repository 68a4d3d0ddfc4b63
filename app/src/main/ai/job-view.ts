// A model's download in the person's words.

import { plural } from '../../common/text.ts'
import { clamp } from '../../common/values.ts'
import type { LocalAi } from '../../local-ai/service/types.ts'
import type { DownloadView } from '../../local-ai/types.ts'
import { GB, oneDecimal } from '../../local-ai/units.ts'
import { words } from './older-names.ts'
import type { JobView } from './types.ts'

export function timeLeft(seconds: number) {
  if (!Number.isFinite(seconds) || seconds <= 0) return ''
  if (seconds < 60) return 'less than a minute left'
  const minutes = Math.round(seconds / 60)
  return `about ${minutes < 60 ? plural(minutes, 'minute') : plural(oneDecimal(minutes / 60), 'hour')} left`
}

/** Queued, fetching or being checked: a quit would interrupt it. */
export const isMoving = ({ state }: DownloadView) =>
  state === 'queued' || state === 'downloading' || state === 'verifying'

export function jobView({ state, received, total, bytesPerSec, error }: DownloadView): JobView {
  const pct = total ? clamp(oneDecimal((received / total) * 100), 0, 100) : 0
  const sizes = total ? `${(received / GB).toFixed(1)} of ${(total / GB).toFixed(1)} GB` : ''
  switch (state) {
    case 'verifying':
      return { state: 'downloading', pct: 100, text: 'Checking the download…', error: '' }
    case 'queued':
      return { state, pct, text: 'Waiting for another download to finish…', error: '' }
    case 'paused':
      return { state, pct, text: sizes ? `Paused at ${sizes}` : 'Paused', error: '' }
    case 'error':
      return { state, pct, text: '', error: words(error) || 'The download stopped. Try again.' }
    case 'downloading': {
      const known = [sizes, timeLeft((total - received) / bytesPerSec)].filter(Boolean)
      return { state, pct, text: known.join(' · ') || 'Starting…', error: '' }
    }
    default:
      return { state, pct, text: '', error: '' }
  }
}

/** The first writer or art model on its way, as a workspace's line tells it. */
export function comingModel(localAi: LocalAi | null, kind: 'text' | 'art') {
  if (!localAi) return null
  const artModel = (id: string) => localAi.catalog.models.find(model => model.id === id && model.kind === 'art')
  const isOfKind = ({ id }: DownloadView) => (artModel(id) ? 'art' : 'text') === kind
  const job = localAi.dl.list().find(job => (isMoving(job) || job.state === 'paused') && isOfKind(job))
  if (!job) return null
  const name = (artModel(job.id) ?? localAi.model(job.id))?.name.split(' · ')[0] || 'a writing model'
  return { downloading: true as const, model: job.id, name, ...jobView(job) }
}
