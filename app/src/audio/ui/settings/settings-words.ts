// The sums and sentences of the settings' tabs.

import type { DownloadView } from '../../../local-ai/types.ts'
import type { AbsLibrary } from '../../host/abs/abs.ts'
import { dotted, fmtDur, GB, gb, MB, percent } from '../kit/format.ts'

export const size = (bytes: number) =>
  bytes >= GB ? `${(bytes / GB).toFixed(1)} GB` : `${Math.max(0, Math.round(bytes / MB))} MB`

/** A bar that shows something has begun. */
const BEGUN = 2

/** Null for a download that has ended. */
export function downloadProgress({ state, received, total, bytesPerSec }: DownloadView) {
  const amount = total > 0 && `${gb(received)} of ${gb(total)}`
  if (state === 'paused' || state === 'error')
    return { pct: percent(received, total), text: dotted(state === 'paused' ? 'Paused' : 'Stopped', amount) }
  if (state !== 'queued' && state !== 'downloading' && state !== 'verifying') return null
  const pct = total ? percent(received, total) : BEGUN
  if (state === 'verifying') return { pct, text: 'Checking the download…' }
  const left = bytesPerSec > 0 && `about ${fmtDur((total - received) / bytesPerSec)} left`
  return { pct, text: amount ? dotted(amount, left) : 'Starting…' }
}

export const booksStay = (count: number) =>
  count === 1
    ? 'Your 1 audiobook stays in the old folder. Move it to the new one yourself before restarting the app, or it won’t show in the library.'
    : `Your ${count} audiobooks stay in the old folder. Move them to the new one yourself before restarting the app, or they won’t show in the library.`

/** Where an audiobook server can take a book: one for each folder of each library. */
export const destinations = (libraries: readonly AbsLibrary[]) =>
  libraries.flatMap(library =>
    library.folders.map(folder => ({
      value: `${library.id}|${folder.id}`,
      label: library.folders.length > 1 ? `${library.name} › ${folder.path}` : library.name,
      library,
      folder,
    })),
  )
