// What the steps of a recording job share. The author goes on working meanwhile: what a chapter says, and who reads it, is
// looked up afresh at every step, and sentences are known by their ids.

import { messageOf, PersonError } from '../../../common/errors.ts'
import type { Project } from '../../book/project/project.ts'
import type { Chapter, Line } from '../../book/project/records.ts'
import type { Booth, RecordingJob } from './recording.ts'

export interface Session {
  booth: Booth
  job: RecordingJob
  project: Project
  chapter: Chapter
  /** Sentences that were sent out and have no sound yet. */
  silent: Set<string>
  /** Why a service would not read one of them. */
  refusals: Map<string, string>
  /** Refusals since a sentence was read; null until one is. */
  inARow: number | null
  /** Voices whose speed was asked for. */
  dialled: Set<string>
  /** Sentences that were locked when the job began. Their lock is no hindrance: they were asked for. */
  wereLocked: Set<string>
}

export const newSession = (booth: Booth, job: RecordingJob, project: Project, chapter: Chapter): Session => ({
  booth,
  job,
  project,
  chapter,
  silent: new Set(),
  refusals: new Map(),
  inARow: null,
  dialled: new Set(),
  wereLocked: new Set(chapter.lines.filter(line => line.locked).map(line => line.id)),
})

/**
 * So many refusals one after another are no matter of the sentences: with nothing read before them, and else. Each fault of
 * the service itself has taken minutes.
 */
const MOST_REFUSALS = { first: 5, later: 25, faults: 5 }

export const secondsSince = (start: number) => Math.round((Date.now() - start) / 1000)

/** Without those that an edit has dropped. */
export function linesNow({ chapter }: Session, ids: readonly string[]) {
  const known = new Map(chapter.lines.map(line => [line.id, line]))
  return ids.flatMap(id => known.get(id) ?? [])
}

export function engineNow({ project: { data } }: Session) {
  if (!data.settings.engine) throw new PersonError('Choose voices first.')
  return data.settings.engine
}

/** It may still be spoken: another try can bring out what became no sound, but a service stands by its no. */
export const isOwed = ({ silent, refusals }: Session, { id }: Line) => silent.has(id) && !refusals.has(id)

/** Notes a sentence that a service won't read, and answers whether the others are worth asking for. */
export function noteRefusal(session: Session, { id }: Line, { message, code }: PersonError) {
  const { refusals } = session
  refusals.set(id, message)
  if (session.inARow === null) return refusals.size < MOST_REFUSALS.first
  return ++session.inARow < MOST_REFUSALS[code === 'fault' ? 'faults' : 'later']
}

async function dialsFor({ booth: { options, logger }, project }: Session) {
  try {
    return (await options.dials?.(project)) ?? {}
  } catch (error) {
    logger.log('warn', 'recorder', `Auto-dial skipped: ${messageOf(error)}`)
    return {}
  }
}

/** Also for a voice that was chosen while the chapter records; the others keep the speed they began with. */
export async function dialVoices(session: Session, lines: readonly Line[]) {
  const { job, project, dialled } = session
  const voices = lines.map(line => project.lineSpec(line).voice ?? '')
  if (voices.every(voice => dialled.has(voice))) return
  job.dials = { ...(await dialsFor(session)), ...job.dials }
  for (const voice of [...voices, ...Object.keys(job.dials)]) dialled.add(voice)
}
