// A request that comes while the first writer still downloads waits for it, when that won't take long.

import { throwIfStopped } from '../../common/errors.ts'
import { plural } from '../../common/text.ts'
import { sleep } from '../../common/time.ts'
import type { DownloadView } from '../types.ts'
import { downloadOf, shareDone } from './choosing.ts'
import { LocalAiError, NO_WRITER } from './failures.ts'
import { active } from './in-use.ts'
import { type State, tell } from './service-parts.ts'
import type { WritingOptions } from './types.ts'

/** The studio site gives a writer ten minutes to load. */
export const DOWNLOAD_WAIT_MS = 9 * 60_000
const LOOK_EVERY_MS = 2_000
const TELL_EVERY_MS = 10_000
const MINUTE_MS = 60_000

/** 0 when it is not known. */
const minutesLeft = ({ state, received, total, bytesPerSec }: DownloadView) =>
  state === 'downloading' && bytesPerSec > 0 && total > received ? Math.ceil((total - received) / bytesPerSec / 60) : 0

/** Its last byte is here, or will be within that time. */
function endsWithin(job: DownloadView, ms: number) {
  const allHere = job.state === 'downloading' && job.total > 0 && job.received >= job.total
  const minutes = minutesLeft(job)
  return job.state === 'verifying' || (allHere && ms > 0) || (minutes > 0 && minutes * MINUTE_MS <= ms)
}

function stillDownloading(job: DownloadView) {
  const minutes = minutesLeft(job)
  const left = minutes ? `, about ${plural(minutes, 'minute')} left` : ''
  return `Your Local AI writer is still downloading (${shareDone(job)})${left}. It can write as soon as the download finishes.`
}

/** The writer in use, as soon as there is one. */
export async function writerFromDownload(ai: State, { signal, onReading }: WritingOptions) {
  const deadline = Date.now() + DOWNLOAD_WAIT_MS
  let toldAt = Number.NEGATIVE_INFINITY
  for (;;) {
    const writer = active(ai)
    if (writer) return writer
    const job = downloadOf(ai, 'text')
    if (!job) throw new LocalAiError('no model', NO_WRITER)
    throwIfStopped(signal)
    if (!endsWithin(job, deadline - Date.now())) throw new LocalAiError('no model', stillDownloading(job))
    if (Date.now() - toldAt >= TELL_EVERY_MS) {
      toldAt = Date.now()
      tell(onReading, { loading: true })
    }
    await sleep(LOOK_EVERY_MS, signal)
  }
}
