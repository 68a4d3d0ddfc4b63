// The recording queue as the page shows and steers it.

import { PersonError } from '../../../common/errors.ts'
import { stringOf } from '../../../common/values.ts'
import type { RecordingJob } from '../../render/record/recorder.ts'
import type { StudioCore } from '../core.ts'
import type { Amount } from '../projects/digest.ts'
import { openBook } from '../projects/shelf.ts'
import { queueBooks, queuedBooks, reviewHolds } from '../review/states.ts'
import type { QueuedJob, QueueView } from '../types.ts'
import { hardwareInfo } from '../voices/computer.ts'
import { minutesLeft, sumOf, wholeMinutes, wordsToRecord } from './estimates.ts'

const WORDS_A_SENTENCE = 12

function rowOf(studio: StudioCore, job: RecordingJob): QueuedJob {
  const { id, pid, cid, label = '', state, phase, done, of, review = false, lineIds, started = null } = job
  const held = state === 'queued' && reviewHolds(studio, job)
  return {
    id,
    pid,
    cid,
    label,
    state,
    phase,
    done,
    of,
    held,
    review,
    lines: lineIds?.length ?? null,
    started,
    todo: null,
  }
}

/** A job that is speaking knows better than its chapter, whose lines are only brought up to date now and then. */
function stillToDo({ state, phase, done = 0, of }: RecordingJob, counted: Amount): Amount {
  if (state !== 'running' || phase !== 'recording' || !of) return counted
  const lines = Math.max(0, of - done)
  return { lines, words: lines * WORDS_A_SENTENCE }
}

/** Gives each row its `todo`, and answers the minutes that all of them take. */
function countWork(studio: StudioCore, jobs: readonly RecordingJob[], rows: QueuedJob[]) {
  let engine: string | null = null
  // Most chapters have one job, whose figures are known.
  const chapters = jobs.map(({ cid }) => cid)
  const shared = new Map(chapters.filter((cid, n) => chapters.indexOf(cid) !== n).map(cid => [cid, new Set<string>()]))
  const amounts = jobs.map((job, n) => {
    const book = openBook(studio, job.pid)
    engine ??= book.data.settings.engine
    const amount = wordsToRecord(book, job, shared.get(job.cid))
    const place = book.data.chapters.findIndex(({ id }) => id === job.cid)
    rows[n].todo = { ...amount, chapter: book.titleOf(job.cid), n: place + 1, minutes: null }
    return stillToDo(job, amount)
  })
  for (const { todo } of rows) if (todo) todo.minutes = wholeMinutes(minutesLeft(studio, engine, todo))
  const all = sumOf(amounts)
  return all.lines ? wholeMinutes(minutesLeft(studio, engine, all)) : null
}

export async function queue(studio: StudioCore): Promise<QueueView> {
  const { recorder } = studio
  if (recorder.jobs.length) await hardwareInfo(studio)
  const books = await queuedBooks(studio)
  // From here on without a wait: the view is of one moment.
  const { jobs, paused, running } = recorder
  const rows = jobs.map(job => rowOf(studio, job))
  let left: number | null = null
  try {
    left = countWork(studio, jobs, rows)
  } catch {
    // A book or a chapter is gone: no time can be given.
  }
  const failed = recorder
    .failedList()
    .map(({ id, pid, cid, label = '', error = '' }) => ({ id, pid, cid, label, error }))
  return {
    jobs: rows,
    books: queueBooks(books.filter(({ removed }) => !removed.aborted)),
    failed,
    paused,
    running: running?.id ?? null,
    left,
  }
}

export function pause(studio: StudioCore) {
  studio.recorder.pause()
  return queue(studio)
}

export function resume(studio: StudioCore) {
  studio.recorder.resume()
  return queue(studio)
}

export function stop(studio: StudioCore, jobId?: unknown) {
  studio.recorder.stop(stringOf(jobId))
  return queue(studio)
}

export async function retry(studio: StudioCore, jobId: unknown) {
  if (!studio.recorder.retry(stringOf(jobId))) throw new PersonError('That chapter is no longer in the list.')
  return queue(studio)
}
