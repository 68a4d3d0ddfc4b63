import { messageOf, PersonError } from '../../../common/errors.ts'
import { countWords } from '../../../common/language/every-script.ts'
import { sleep } from '../../../common/time.ts'
import type { Project } from '../../book/project/project.ts'
import type { Chapter, Line, Take } from '../../book/project/records.ts'
import { saidOf } from '../../book/project/to-record.ts'
import { checkLines, checkTakes, type Pair, saveNow } from './listen.ts'
import { isWholeChapter, linesToSpeak } from './plan.ts'
import type { Booth, RecordingJob } from './recording.ts'
import { type Spoken, speak } from './speak.ts'
import { addSpoken, chooseBest, chosen, sameFlagTwice } from './takes.ts'

/** Sentences spoken at once; a pause or a stop acts between batches. */
const CHUNK = 24
const FIX_ROUNDS = 2
/** A sentence this short is often read wrong: it gets a second take in any case. */
const SHORT_TEXT = 30
/** Finished sentences are written at most so often. */
const SAVE_MS = 3_000

interface Session {
  booth: Booth
  job: RecordingJob
  project: Project
  chapter: Chapter
  /** Sentences that were sent out and became no sound yet. */
  silent: Set<string>
  /** Why a service would not read one of them. */
  refusals: Map<string, string>
  /** Refusals since a sentence was read; null until one is. */
  inARow: number | null
  /** Voices whose speed was asked for. */
  dialled: Set<string>
}

/** So many refusals one after another are no matter of the sentences: with nothing read before them, and else. */
const MOST_REFUSALS = { first: 5, later: 25 }
const secondsSince = (start: number) => Math.round((Date.now() - start) / 1000)

function engineOf({ data }: Project) {
  if (!data.settings.engine) throw new PersonError('Choose voices first.')
  return data.settings.engine
}

/** The chapter's lines with these ids, as they are now: an edit may have dropped some. */
function linesNow(chapter: Chapter, ids: readonly string[]) {
  const known = new Map(chapter.lines.map(line => [line.id, line]))
  return ids.flatMap(id => known.get(id) ?? [])
}

const isUnjudged = (take: Take | undefined) => !!take && !(take.m && take.flag)

function plan(chapter: Chapter, job: RecordingJob) {
  const toSpeak = linesToSpeak(chapter, job)
  const spoken = new Set(toSpeak)
  // Their listen-back did not finish in an earlier job.
  const toHear = chapter.lines.filter(
    line =>
      !spoken.has(line) && !line.locked && isUnjudged(chosen(line)) && (!job.lineIds || job.lineIds.includes(line.id)),
  )
  return { toSpeak: toSpeak.map(({ id }) => id), toHear: toHear.map(({ id }) => id) }
}

/** Sentences that the chapter didn't have when its recording began: reworded since then, or given to somebody else. */
function cameSince({ chapter, job }: Session, planned: readonly string[]) {
  if (!isWholeChapter(job)) return []
  const known = new Set(planned)
  return linesToSpeak(chapter, job).filter(({ id, status }) => status === 'new' && !known.has(id))
}

async function dialsFor({ options, logger }: Booth, project: Project) {
  try {
    return (await options.dials?.(project)) ?? {}
  } catch (error) {
    logger.log('warn', 'recorder', `Auto-dial skipped: ${messageOf(error)}`)
    return {}
  }
}

/** Also for a voice that was chosen while the chapter records; the others keep the speed they began with. */
async function dialVoices({ booth, job, project, dialled }: Session, lines: readonly Line[]) {
  const voices = lines.map(line => project.lineSpec(line).voice ?? '')
  if (voices.every(voice => dialled.has(voice))) return
  job.dials = { ...(await dialsFor(booth, project)), ...job.dials }
  for (const voice of [...voices, ...Object.keys(job.dials)]) dialled.add(voice)
}

function noteRefusal(session: Session) {
  const { refusals } = session
  return ({ id }: Line, why: string) => {
    refusals.set(id, why)
    if (session.inARow === null) return refusals.size < MOST_REFUSALS.first
    return ++session.inARow < MOST_REFUSALS.later
  }
}

/** Speaks the sentences in batches; each is kept the moment it is whole. */
async function speakAll(session: Session, ids: readonly string[]) {
  const { booth, job, project, chapter, silent } = session
  const started = Date.now()
  let saved = 0
  const done = new Set<string>()
  for (let from = 0, to = 0; from < ids.length; from = to) {
    to = Math.min(ids.length, from + CHUNK)
    await booth.waitIfPaused(job)
    const batch = ids.slice(from, to).filter(id => !done.has(id))
    await dialVoices(session, linesNow(chapter, batch))
    // What was changed back or locked meanwhile needs no recording any more.
    const due = new Set(linesToSpeak(chapter, job))
    const lines = linesNow(chapter, batch).filter(line => due.has(line))
    if (!lines.length) continue
    // Read afresh: whoever chose another engine meanwhile wants the rest in it.
    const engineId = engineOf(project)
    for (const { id } of lines) silent.add(id)
    const keep = (spoken: Spoken) => {
      if (!silent.has(spoken.line.id) || !addSpoken(project, chapter, spoken, engineId, booth.now())) return
      silent.delete(spoken.line.id)
      done.add(spoken.line.id)
      session.inARow = 0
      booth.tell('line', { pid: job.pid, cid: job.cid, lineId: spoken.line.id })
    }
    const keepNow = (spoken: Spoken) => {
      keep(spoken)
      if (Date.now() - saved < SAVE_MS) return
      saved = Date.now()
      try {
        saveNow(project, chapter)
      } catch (error) {
        booth.logger.log('warn', 'recorder', `Saving a finished sentence failed: ${messageOf(error)}`)
      }
    }
    const all = await speak(booth, project, chapter, lines, engineId, {
      job,
      round: 0,
      onProgress: done => booth.progress(job, 'recording', from + done, ids.length),
      keep: keepNow,
      refused: noteRefusal(session),
    })
    for (const spoken of all) keep(spoken)
    saveNow(project, chapter)
    // The engine that was left for another one spoke no more of the batch.
    const isOwed = ({ id }: Line) => silent.has(id) && !session.refusals.has(id)
    if (engineOf(project) !== engineId && lines.some(isOwed)) to = from
    booth.progress(job, 'recording', to, ids.length)
  }
  if (ids.length) booth.logger.log('info', 'recorder', `Recorded ${ids.length} lines in ${secondsSince(started)} s`)
}

const isFlagged = (line: Line) => !!chosen(line)?.flag?.length
const wantsSecond = (line: Line) => line.text.length <= SHORT_TEXT && line.takes.length === 1

/** Gives flagged sentences up to two more takes and keeps the best of all. */
async function fix(session: Session, ids: readonly string[]) {
  const { booth, job, project, chapter, silent, refusals } = session
  // Another seed may well bring out a sentence that became no sound; a service stands by its no.
  const isOwed = ({ id }: Line) => silent.has(id) && !refusals.has(id)
  const candidates = linesNow(chapter, ids)
    .filter(line => isOwed(line) || isFlagged(line) || wantsSecond(line))
    .map(({ id }) => id)
  for (let round = 1; round <= FIX_ROUNDS; round++) {
    const again = linesNow(chapter, candidates).filter(
      line => isOwed(line) || (isFlagged(line) && !sameFlagTwice(line)) || (round === 1 && wantsSecond(line)),
    )
    if (!again.length) return
    await booth.waitIfPaused(job)
    await dialVoices(session, again)
    const engineId = engineOf(project)
    const pairs = new Map<string, Pair>()
    // At once: a stop would lose the others, which may be paid for.
    const keep = (spoken: Spoken) => {
      const { id } = spoken.line
      const before = linesNow(chapter, [id])[0]?.take
      const added = pairs.has(id) ? null : addSpoken(project, chapter, spoken, engineId, booth.now())
      if (!added) return
      // Only a better one takes its place.
      if (!silent.delete(id)) added.line.take = before
      pairs.set(id, [added.line, added.take])
    }
    const all = await speak(booth, project, chapter, again, engineId, {
      job,
      round,
      onProgress: done => booth.progress(job, 'fixing', done, again.length),
      keep,
      refused: noteRefusal(session),
    })
    for (const spoken of all) keep(spoken)
    await checkTakes(booth, project, chapter, [...pairs.values()], job, 'fixing')
    const lines = linesNow(
      chapter,
      again.map(({ id }) => id),
    )
    chooseBest(project, chapter, lines)
    for (const { id } of lines) booth.tell('line', { pid: job.pid, cid: job.cid, lineId: id })
    saveNow(project, chapter)
  }
}

/** An online voice speaks where the voice server, which listens, doesn't start. The other voices need it themselves. */
const hasNothingToHearWith = (project: Project, error: unknown): error is PersonError =>
  error instanceof PersonError &&
  (error.code === 'no_model' || (error.code === 'no_engine' && engineOf(project).startsWith('service:')))

/**
 * Listens to the takes, and retakes what came out wrong. False when this computer has nothing to listen with: they wait
 * for a later job.
 */
async function listenBack(session: Session, ids: readonly string[]) {
  const { booth, job, project, chapter } = session
  const started = Date.now()
  const lines = linesNow(chapter, ids).filter(chosen)
  try {
    await checkLines(booth, project, chapter, lines, job)
  } catch (error) {
    if (!hasNothingToHearWith(project, error)) throw error
    booth.logger.log('warn', 'recorder', `Not listened back: ${error.message}`)
    return false
  }
  booth.logger.log('info', 'recorder', `Checked ${lines.length} lines in ${secondsSince(started)} s`)
  if (project.data.settings.autoFix !== false && !job.noFix) await fix(session, ids)
  return true
}

const noSound = (count: number) =>
  new PersonError(
    `The voice made no sound for ${count === 1 ? 'a sentence' : `${count} sentences`}. Change the words or choose another voice, then record again.`,
  )

async function record(session: Session) {
  const { booth, job, project, chapter } = session
  project.refreshFingerprints(chapter)
  project.findLostSound(chapter)
  const engineId = engineOf(project)
  const { toSpeak, toHear } = plan(chapter, job)
  const wordsIn = (lines: readonly Line[]) => lines.reduce((sum, line) => sum + countWords(saidOf(line)), 0)
  job.made = toSpeak.length + toHear.length
  job.spoken = toSpeak.length
  job.spokenWords = wordsIn(linesNow(chapter, toSpeak))
  job.heardOnly = toHear.length
  if (!job.made) return booth.progress(job, 'done', 0, 0)

  job.dials = {}
  await speakAll(session, toSpeak)
  const more = cameSince(session, toSpeak)
  if (more.length) {
    const ids = more.map(({ id }) => id)
    toSpeak.push(...ids)
    job.made += ids.length
    job.spoken += ids.length
    job.spokenWords += wordsIn(more)
    await speakAll(session, ids)
  }
  const isHeard =
    booth.options.checkAvailable?.(engineId) !== false && (await listenBack(session, [...toSpeak, ...toHear]))
  const unsaid = linesNow(chapter, [...session.silent])
  for (const line of unsaid) line.refused = { fp: line.fp ?? '', why: session.refusals.get(line.id) ?? '' }
  saveNow(project, chapter)
  // Told only now: one sentence that the voice can't say must not keep the rest of the chapter from being recorded.
  job.unsaid = unsaid.length
  if (job.unsaid) throw noSound(job.unsaid)
  if (isHeard) booth.progress(job, 'done', job.made, job.made)
}

/** Records one chapter, or some of its sentences: speaks, listens back, and retakes what came out wrong. */
export async function runJob(booth: Booth, job: RecordingJob) {
  const { hardware, openProject } = booth.options
  if (hardware && !booth.hw.gpus?.length && !booth.hw.appleSilicon) {
    try {
      await hardware()
    } catch (error) {
      booth.logger.log('warn', 'recorder', `Hardware check failed: ${messageOf(error)}`)
    }
  }
  // Reading the chapter is not added to the work of whoever queued it.
  await sleep(1)
  const project = openProject(job.pid)
  const chapter = project.chapter(job.cid)
  booth.save = () => saveNow(project, chapter)
  try {
    await record({
      booth,
      job,
      project,
      chapter,
      silent: new Set(),
      refusals: new Map(),
      inARow: null,
      dialled: new Set(),
    })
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
