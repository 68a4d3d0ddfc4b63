// Records one chapter, or some of its sentences: speaks them, listens back, retakes what came out wrong, and tells what the
// voice had no sound for.

import { messageOf, PersonError } from '../../../common/errors.ts'
import { countWords } from '../../../common/language/every-script.ts'
import { sleep } from '../../../common/time.ts'
import type { Line } from '../../book/project/records.ts'
import { saidOf } from '../../book/project/to-record.ts'
import { speakAll } from './first-takes.ts'
import { checkLines, saveNow } from './listen.ts'
import { isWholeChapter, linesToSpeak } from './plan.ts'
import type { Booth, RecordingJob } from './recording.ts'
import { retake } from './retakes.ts'
import { engineNow, linesNow, newSession, type Session, secondsSince } from './session.ts'
import { chosen } from './takes.ts'

const idsOf = (lines: readonly Line[]) => lines.map(({ id }) => id)

/** Takes whose listen-back did not finish in an earlier job. */
function linesToHear({ chapter, job }: Session, toSpeak: readonly Line[]) {
  const spoken = new Set(toSpeak)
  const isUnjudged = (line: Line) => {
    const take = chosen(line)
    return !!take && !(take.m && take.flag)
  }
  return chapter.lines.filter(
    line => !spoken.has(line) && !line.locked && isUnjudged(line) && (!job.lineIds || job.lineIds.includes(line.id)),
  )
}

/** Sentences that the chapter didn't have when its recording began: reworded since then, or given to somebody else. */
function cameSince({ chapter, job }: Session, planned: readonly string[]) {
  if (!isWholeChapter(job)) return []
  const known = new Set(planned)
  return linesToSpeak(chapter, job).filter(({ id, status }) => status === 'new' && !known.has(id))
}

/** An online voice speaks where the voice server, which listens, doesn't start. The other voices need it themselves. */
const hasNothingToHearWith = (session: Session, error: unknown): error is PersonError =>
  error instanceof PersonError &&
  (error.code === 'no_model' || (error.code === 'no_engine' && engineNow(session).startsWith('service:')))

/** False when this computer has nothing to listen with: the takes wait for a later job. */
async function listenBack(session: Session, ids: readonly string[]) {
  const { booth, job, project, chapter } = session
  const started = Date.now()
  const lines = linesNow(session, ids).filter(chosen)
  try {
    await checkLines(booth, project, chapter, lines, job)
  } catch (error) {
    if (!hasNothingToHearWith(session, error)) throw error
    booth.logger.log('warn', 'recorder', `Not listened back: ${error.message}`)
    return false
  }
  booth.logger.log('info', 'recorder', `Checked ${lines.length} lines in ${secondsSince(started)} s`)
  return true
}

const noSound = (count: number) =>
  new PersonError(
    `The voice made no sound for ${count === 1 ? 'a sentence' : `${count} sentences`}. Change the words or choose another voice, then record again.`,
  )

/** Told only at the end: one sentence that the voice can't say must not keep the rest of the chapter from being recorded. */
function tellUnsaid(session: Session) {
  const { job, project, chapter, silent, refusals } = session
  const unsaid = linesNow(session, [...silent])
  for (const line of unsaid) line.refused = { fp: line.fp ?? '', why: refusals.get(line.id) ?? '' }
  saveNow(project, chapter)
  job.unsaid = unsaid.length
  if (unsaid.length) throw noSound(unsaid.length)
}

const wordsIn = (lines: readonly Line[]) => lines.reduce((sum, line) => sum + countWords(saidOf(line)), 0)

async function record(session: Session) {
  const { booth, job, project, chapter } = session
  project.refreshFingerprints(chapter)
  project.findLostSound(chapter)
  const engineId = engineNow(session)

  const toSpeak = linesToSpeak(chapter, job)
  const toHear = linesToHear(session, toSpeak)
  job.made = toSpeak.length + toHear.length
  job.spoken = toSpeak.length
  job.spokenWords = wordsIn(toSpeak)
  job.heardOnly = toHear.length
  if (!job.made) return booth.progress(job, 'done', 0, 0)

  const [spoken, heardOnly] = [idsOf(toSpeak), idsOf(toHear)]
  job.dials = {}
  await speakAll(session, spoken)
  const more = cameSince(session, spoken)
  if (more.length) {
    job.made += more.length
    job.spoken += more.length
    job.spokenWords += wordsIn(more)
    spoken.push(...idsOf(more))
    await speakAll(session, idsOf(more))
  }

  const all = [...spoken, ...heardOnly]
  const isHeard = booth.options.checkAvailable?.(engineId) !== false && (await listenBack(session, all))
  if (isHeard && project.data.settings.autoFix !== false && !job.noFix) await retake(session, all, heardOnly)
  tellUnsaid(session)
  if (isHeard) booth.progress(job, 'done', job.made, job.made)
}

async function readHardware({ options, hw, logger }: Booth) {
  if (!options.hardware || hw.gpus?.length || hw.appleSilicon) return
  try {
    await options.hardware()
  } catch (error) {
    logger.log('warn', 'recorder', `Hardware check failed: ${messageOf(error)}`)
  }
}

export async function runJob(booth: Booth, job: RecordingJob) {
  await readHardware(booth)
  // Reading the chapter is not added to the work of whoever queued it.
  await sleep(1)
  const project = booth.options.openProject(job.pid)
  const chapter = project.chapter(job.cid)
  booth.save = () => saveNow(project, chapter)
  try {
    await record(newSession(booth, job, project, chapter))
  } catch (error) {
    try {
      // Whatever was finished since the last save stays.
      saveNow(project, chapter)
    } catch (failure) {
      // Nothing else matters once the chapter was removed.
      if (failure instanceof PersonError) throw failure
    }
    throw error
  } finally {
    booth.save = null
  }
}
