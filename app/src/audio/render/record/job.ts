import { messageOf, PersonError } from '../../../common/errors.ts'
import { countWords } from '../../../common/every-script.ts'
import { sleep } from '../../../common/time.ts'
import type { Project } from '../../book/project/project.ts'
import type { Chapter, Line, Take } from '../../book/project/records.ts'
import { speakable } from '../../book/speech/segment.ts'
import { checkLines, checkTakes, type Pair, saveNow } from './listen.ts'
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
  /** Voices whose speed was asked for. */
  dialled: Set<string>
}

const said = (line: Line) => line.spoken || line.text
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

function plan({ lines }: Chapter, { lineIds, force }: RecordingJob) {
  const named = lineIds && new Set(lineIds)
  const isMissing = ({ status }: Line) => status === 'new' || status === 'stale'
  const toSpeak = lines.filter(
    line => speakable(said(line)) && (named ? named.has(line.id) : !line.locked && (force || isMissing(line))),
  )
  const spoken = new Set(toSpeak)
  // Their listen-back did not finish in an earlier job.
  const toHear = lines.filter(
    line => !spoken.has(line) && !line.locked && isUnjudged(chosen(line)) && (!named || named.has(line.id)),
  )
  return { toSpeak: toSpeak.map(({ id }) => id), toHear: toHear.map(({ id }) => id) }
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

/** Speaks the sentences in batches; each is kept the moment it is whole. */
async function speakAll(session: Session, ids: readonly string[]) {
  const { booth, job, project, chapter, silent } = session
  const started = Date.now()
  let saved = 0
  for (let from = 0; from < ids.length; from += CHUNK) {
    await booth.waitIfPaused(job)
    const batch = ids.slice(from, from + CHUNK)
    await dialVoices(session, linesNow(chapter, batch))
    const lines = linesNow(chapter, batch)
    if (!lines.length) continue
    // Read afresh: whoever chose another engine meanwhile wants the rest in it.
    const engineId = engineOf(project)
    for (const { id } of lines) silent.add(id)
    const keep = (spoken: Spoken) => {
      if (!silent.has(spoken.line.id) || !addSpoken(project, chapter, spoken, engineId)) return
      silent.delete(spoken.line.id)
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
    })
    for (const spoken of all) keep(spoken)
    saveNow(project, chapter)
    booth.progress(job, 'recording', Math.min(ids.length, from + CHUNK), ids.length)
  }
  if (ids.length) booth.logger.log('info', 'recorder', `Recorded ${ids.length} lines in ${secondsSince(started)} s`)
}

const isFlagged = (line: Line) => !!chosen(line)?.flag?.length
const wantsSecond = (line: Line) => line.text.length <= SHORT_TEXT && line.takes.length < 2

/** Gives flagged sentences up to two more takes and keeps the best of all. */
async function fix(session: Session, ids: readonly string[]) {
  const { booth, job, project, chapter, silent } = session
  const candidates = linesNow(chapter, ids)
    .filter(line => silent.has(line.id) || isFlagged(line) || wantsSecond(line))
    .map(({ id }) => id)
  for (let round = 1; round <= FIX_ROUNDS; round++) {
    const again = linesNow(chapter, candidates).filter(
      line => silent.has(line.id) || (isFlagged(line) && !sameFlagTwice(line)) || (round === 1 && wantsSecond(line)),
    )
    if (!again.length) return
    await booth.waitIfPaused(job)
    await dialVoices(session, again)
    const engineId = engineOf(project)
    const all = await speak(booth, project, chapter, again, engineId, {
      job,
      round,
      onProgress: done => booth.progress(job, 'fixing', done, again.length),
    })
    const pairs = all.flatMap((spoken): Pair[] => {
      const before = linesNow(chapter, [spoken.line.id])[0]?.take
      const added = addSpoken(project, chapter, spoken, engineId)
      if (!added) return []
      // Only a better one takes its place.
      if (!silent.delete(added.line.id)) added.line.take = before
      return [[added.line, added.take]]
    })
    await checkTakes(booth, project, chapter, pairs, job, 'fixing')
    const lines = linesNow(
      chapter,
      again.map(({ id }) => id),
    )
    chooseBest(project, chapter, lines)
    for (const { id } of lines) booth.tell('line', { pid: job.pid, cid: job.cid, lineId: id })
    saveNow(project, chapter)
  }
}

/** Listens to the takes, and retakes what came out wrong. */
async function listenBack(session: Session, ids: readonly string[]) {
  const { booth, job, project, chapter } = session
  const started = Date.now()
  const lines = linesNow(chapter, ids).filter(chosen)
  await checkLines(booth, project, chapter, lines, job)
  booth.logger.log('info', 'recorder', `Checked ${lines.length} lines in ${secondsSince(started)} s`)
  if (project.data.settings.autoFix !== false && !job.noFix) await fix(session, ids)
}

const noSound = (count: number) =>
  new PersonError(
    `The voice made no sound for ${count === 1 ? 'a sentence' : `${count} sentences`}. Change the words or choose another voice, then record again.`,
  )

async function record(session: Session) {
  const { booth, job, project, chapter } = session
  project.refreshFingerprints(chapter)
  const engineId = engineOf(project)
  const { toSpeak, toHear } = plan(chapter, job)
  job.made = toSpeak.length + toHear.length
  job.spoken = toSpeak.length
  job.spokenWords = linesNow(chapter, toSpeak).reduce((sum, line) => sum + countWords(said(line)), 0)
  job.heardOnly = toHear.length
  if (!job.made) return booth.progress(job, 'done', 0, 0)

  job.dials = {}
  await speakAll(session, toSpeak)
  const canHear = booth.options.checkAvailable?.(engineId) !== false
  if (canHear) await listenBack(session, [...toSpeak, ...toHear])
  saveNow(project, chapter)
  // Told only now: one sentence that the voice can't say must not keep the rest of the chapter from being recorded.
  const unsaid = linesNow(chapter, [...session.silent]).length
  if (unsaid) throw noSound(unsaid)
  if (canHear) booth.progress(job, 'done', job.made, job.made)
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
  try {
    await record({ booth, job, project, chapter, silent: new Set(), dialled: new Set() })
  } catch (error) {
    try {
      // Whatever was finished since the last save stays.
      saveNow(project, chapter)
    } catch (failure) {
      // Nothing else matters once the chapter was removed.
      if (failure instanceof PersonError) throw failure
    }
    throw error
  }
}
