// What a job speaks, and how a new request joins one that waits. The queue's figures go by the same plan.

import type { Chapter, Line } from '../../book/project/records.ts'
import { isSpeakable, isToRecord } from '../../book/project/to-record.ts'
import type { JobRequest, RecordingJob } from './recording.ts'

type Asked = Pick<RecordingJob, 'lineIds' | 'force' | 'added' | 'asked'>

/**
 * A take made since it was asked for is what was asked for, whichever job made it. One from the future is of a time when
 * the computer's clock was wrong.
 */
function isMadeSince(line: Line, asked: number) {
  const now = Date.now() + 1_000
  return line.takes.some(({ at, fp, mute }) => at > asked && at < now && fp === line.fp && !mute)
}

/**
 * The lines that a job has still to speak: those that need it, or, named or forced, those without a fresh take since.
 * However jobs overlap, and wherever one was cut off, a line is spoken once.
 */
export function linesToSpeak({ lines }: Pick<Chapter, 'lines'>, { lineIds, force, added, asked }: Asked) {
  if (!lineIds && !force) return lines.filter(isToRecord)
  const named = lineIds && new Set(lineIds)
  return lines.filter(
    line =>
      isSpeakable(line) &&
      (named ? named.has(line.id) : !line.locked || isToRecord(line)) &&
      (line.status === 'new' || line.status === 'stale' || !isMadeSince(line, asked?.[line.id] ?? added)),
  )
}

export const isWholeChapter = ({ lineIds }: Pick<JobRequest, 'lineIds'>) => !lineIds

/**
 * Adds a request to the job that waits for the same of its chapter; false when the job does all of it already. `at` is
 * when it was asked for.
 */
export function addTo(job: RecordingJob, request: JobRequest, at: number) {
  const { lineIds = [], added, force, noFix, review } = job
  const latest = (id: string) =>
    Math.max(request.asked?.[id] ?? at, lineIds?.includes(id) ? (job.asked?.[id] ?? added) : 0)
  const change: Partial<RecordingJob> = {
    ...(request.lineIds && {
      lineIds: [...new Set([...(lineIds ?? []), ...request.lineIds])],
      asked: { ...job.asked, ...Object.fromEntries(request.lineIds.map(id => [id, latest(id)])) },
    }),
    ...(!request.lineIds && request.force && { force: true, added: force ? Math.max(at, added) : at }),
    ...(request.review && !review && { review: true }),
    ...(noFix && !request.noFix && { noFix: false }),
  }
  Object.assign(job, change)
  return Object.keys(change).length > 0
}
