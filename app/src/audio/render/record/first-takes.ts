// Speaks the sentences of a job for the first time, in batches.

import { messageOf } from '../../../common/errors.ts'
import type { Line } from '../../book/project/records.ts'
import { saveNow } from './listen.ts'
import { linesToSpeak } from './plan.ts'
import { dialVoices, engineNow, isOwed, linesNow, noteRefusal, type Session, secondsSince } from './session.ts'
import { type Spoken, speak } from './speak.ts'
import { addSpoken } from './takes.ts'

/** Sentences spoken at once; a pause or a stop acts between batches. */
const BATCH = 24
/** Finished sentences are written at most so often. */
const SAVE_MS = 3_000

/** Writes what is finished, unless that was done just now. */
function savingAtTimes({ booth, project, chapter }: Session) {
  let saved = 0
  return () => {
    if (Date.now() - saved < SAVE_MS) return
    saved = Date.now()
    try {
      saveNow(project, chapter)
    } catch (error) {
      booth.logger.log('warn', 'recorder', `Saving a finished sentence failed: ${messageOf(error)}`)
    }
  }
}

interface BatchOptions {
  engineId: string
  save: () => void
  onProgress: (done: number) => void
}

/** Each sentence is kept the moment it is whole. */
async function speakBatch(session: Session, lines: readonly Line[], { engineId, save, onProgress }: BatchOptions) {
  const { booth, job, project, chapter, silent } = session
  for (const { id } of lines) silent.add(id)
  const keep = (spoken: Spoken) => {
    const { id } = spoken.line
    if (!silent.has(id) || !addSpoken(session, spoken, engineId)) return
    silent.delete(id)
    session.inARow = 0
    booth.tell('line', { pid: job.pid, cid: job.cid, lineId: id })
  }
  const all = await speak(booth, project, chapter, lines, engineId, {
    job,
    round: 0,
    onProgress,
    keep(spoken) {
      keep(spoken)
      save()
    },
    refused: (line, error) => noteRefusal(session, line, error),
  })
  // Not every sentence was whole before the end.
  for (const spoken of all) keep(spoken)
  saveNow(project, chapter)
}

export async function speakAll(session: Session, ids: readonly string[]) {
  const { booth, job, chapter, silent } = session
  const started = Date.now()
  const save = savingAtTimes(session)
  const done = new Set<string>()
  let from = 0
  while (from < ids.length) {
    const to = Math.min(ids.length, from + BATCH)
    await booth.waitIfPaused(job)
    const batch = ids.slice(from, to).filter(id => !done.has(id))
    await dialVoices(session, linesNow(session, batch))
    // What was changed back or locked meanwhile needs no recording any more.
    const due = new Set(linesToSpeak(chapter, job))
    const lines = linesNow(session, batch).filter(line => due.has(line))
    if (!lines.length) {
      from = to
      continue
    }
    const engineId = engineNow(session)
    const onProgress = (count: number) => booth.progress(job, 'recording', from + count, ids.length)
    await speakBatch(session, lines, { engineId, save, onProgress })
    for (const { id } of lines) if (!silent.has(id)) done.add(id)
    // An engine that was left for another one speaks no more of the batch: the new one has its turn at the rest.
    const isLeft = engineNow(session) !== engineId && lines.some(line => isOwed(session, line))
    if (!isLeft) from = to
    booth.progress(job, 'recording', from, ids.length)
  }
  if (ids.length) booth.logger.log('info', 'recorder', `Recorded ${ids.length} lines in ${secondsSince(started)} s`)
}
