// The local writer reads a manuscript in the background, passage by passage: for mistakes, or for what it says of its
// people. Each chapter is kept as soon as it is through, so a Stop loses none that was finished.

import { PersonError, stackOf } from '../../../common/errors.ts'
import { asNumber } from '../../../common/given.ts'
import type { BookRecord, Source } from '../../../common/records/book-record.ts'
import { listOf, recordOf } from '../../../common/values.ts'
import type { ModelKind } from '../../../local-ai/types.ts'
import { saysNothingFound } from '../../ai/nothing-found.ts'
import { askPatiently, makeWriter, NO_WRITER, type WriterFailure } from '../../ai/writer-queue.ts'
import type { Piece } from '../../book-rules/text.ts'
import type { ReadKind, ReadNews } from '../events.ts'
import { tell, titleOf } from '../title.ts'
import { bookNow, isOf, shownChapters } from './book-now.ts'
import { type Desk, runCheck } from './check.ts'
import { pieces, QUESTIONS } from './questions.ts'
import { namesFacts, readFacts } from './read-facts.ts'
import { namesFixes, readFixes } from './read-fixes.ts'
import { putFacts, putFixes } from './read-results.ts'
import { hashesOf, sourceKey } from './source.ts'
import type { Running } from './types.ts'

interface Job {
  /** As it was when the read began. */
  record: BookRecord
  progress: Running
  stop: AbortController
  began: number
  /** The book was changed and checked while the AI read on. */
  isOutdated: boolean
  /** Titles of chapters of which not all was answered. */
  unread: string[]
}

/** A chapter to read, counted from 0. */
interface Planned {
  chapter: number
  pieces: Piece[]
}

interface Answered extends Piece {
  answer: string
}

const QUESTION_MS = 300_000
const CHANGED = 'The book has changed meanwhile. Choose the chapters again.'
const STOPPED: WriterFailure = { ok: false, code: 'stopped' }
const ENDINGS = { done: 'finished', stopped: 'was stopped', failed: 'could not go on' }

/** A writer that refuses, or answers otherwise than it was asked, has read nothing. */
const isAnswer = (what: ReadKind, answer: string) =>
  (what === 'facts' ? namesFacts : namesFixes)(answer) || saysNothingFound(answer)

export function readsOf(desk: Desk) {
  const { ctx, sources, checks } = desk
  const writer = makeWriter(ctx, 'proof')
  const jobs = new Map<string, Job>()

  const say = ({ record, progress }: Job, news: ReadNews) =>
    tell(ctx, { type: 'check', id: record.id, what: progress.what, ...news })

  /** False once the title is gone or has another manuscript. */
  function isWanted({ record }: Job) {
    const now = ctx.records.read(record.id)
    return !!now && sourceKey(now) === sourceKey(record)
  }

  function ask(job: Job, piece: Piece) {
    const { what, eta, ...counts } = job.progress
    const { system, user, max } = QUESTIONS[what]
    say(job, { state: 'reading', ...counts, eta })
    const question = {
      max,
      temperature: 0.1,
      ms: QUESTION_MS,
      group: `read:${job.record.id}`,
      signal: job.stop.signal,
      onWait: (holder: ModelKind) => say(job, { state: 'waiting', holder, ...counts }),
    }
    // Before it has begun the person hears that something is recorded, and may do without.
    return counts.done
      ? askPatiently(writer, system, user(piece.text), question)
      : writer.ask(system, user(piece.text), question)
  }

  /** One piece that fails is passed over; `ends` is the answer that the read can't go on after. */
  async function readChapter(job: Job, planned: Planned) {
    const { progress } = job
    const answered: Answered[] = []
    let failure: WriterFailure | undefined
    let isWhole = true
    progress.chapter = planned.chapter
    for (const piece of planned.pieces) {
      const answer = await ask(job, piece)
      if (!isWanted(job)) return { ends: STOPPED }
      if (answer.ok && isAnswer(progress.what, answer.text)) answered.push({ ...piece, answer: answer.text })
      else if (answer.ok || answer.code === 'empty') isWhole = false
      else if (failure || answer.lowMemory || ['stopped', 'no_writer', 'recording'].includes(answer.code))
        return { ends: answer }
      else failure = answer
      progress.done++
      const each = (Date.now() - job.began) / progress.done
      if (answer.ok) progress.eta = Math.round(((progress.total - progress.done) * each) / 1000)
    }
    return { answered, failure, isWhole: isWhole && !failure }
  }

  function keepChapter(job: Job, read: Source, place: number, answered: readonly Answered[]) {
    const { record, progress } = job
    const state = checks.load(record.id)
    const chapter = { text: read.chapters[place].text, hash: hashesOf(read)[place] }
    if (progress.what === 'facts') {
      const facts = answered.flatMap(({ answer, text }) => readFacts(answer, text))
      // The book may have been read anew meanwhile: findings stand in the text that the check is of.
      const book = [sources.latest(record), read].find(one => one && isOf(state, one))
      progress.found = putFacts(state, book, chapter.hash, facts)
      job.isOutdated ||= !book
    } else {
      const fixes = answered.flatMap(({ answer, text, at }) =>
        readFixes(answer, text).map(fix => ({ ...fix, at: at + fix.at })),
      )
      progress.found += putFixes(state, chapter, fixes)
      job.isOutdated ||= !state.chapters.some(({ hash }) => hash === chapter.hash)
    }
    checks.keep(record.id, state)
    const { what: _, ...counts } = progress
    say(job, { state: 'chapter', ...counts })
  }

  /** The answer that ended it early, if one did. A chapter of which nothing was answered stays unread. */
  async function readAll(job: Job, book: Source, plan: readonly Planned[]) {
    let unanswered = false
    for (const planned of plan) {
      const { ends, answered, failure, isWhole } = await readChapter(job, planned)
      if (ends) return ends
      const isLost = !isWhole && !answered.length
      if (isLost && failure && (unanswered || plan.length === 1)) return failure
      unanswered = isLost && !!failure
      if (!isWhole) job.unread.push(book.chapters[planned.chapter].title)
      if (!isLost) keepChapter(job, book, planned.chapter, answered)
    }
    return undefined
  }

  function stayAwake() {
    try {
      const blocker = ctx.desktop.power.start('The AI is reading a manuscript')
      return () => ctx.desktop.power.stop(blocker)
    } catch {
      return () => {}
    }
  }

  async function work(job: Job, book: Source, plan: readonly Planned[]) {
    const { progress, unread } = job
    const maySleep = stayAwake()
    try {
      const early = await readAll(job, book, plan)
        // What was read of a chapter that changed meanwhile finds its place in the text as it is now.
        .finally(() => job.isOutdated && isWanted(job) && runCheck(desk, job.record.id).catch(() => {}))
        .finally(() => jobs.delete(job.record.id))
      const state = !early ? 'done' : early.code === 'stopped' ? 'stopped' : 'failed'
      const { error = '', code = '' } = state === 'failed' ? (early ?? {}) : {}
      say(job, { state, error, code, found: progress.found, unread })
      const passages = `${progress.done} of ${progress.total} passages`
      ctx.logger.log('info', 'publish', `The AI ${ENDINGS[state]} reading (${progress.what}, ${passages}).`)
    } catch (error) {
      ctx.logger.log('error', 'publish', stackOf(error))
      const told = 'The AI couldn’t go on. Try again.'
      say(job, { state: 'failed', error: told, code: '', found: progress.found, unread })
    } finally {
      maySleep()
    }
  }

  async function prepare({ record, progress: { what } }: Job, options: Record<string, unknown>) {
    const { id } = record
    const shown = checks.load(id)
    if (options.ranAt && options.ranAt !== shown.ranAt) throw new PersonError(CHANGED, { code: 'changed' })
    const now = await bookNow(desk, id)
    const { source: book, state } = now.state.ranAt ? now : await runCheck(desk, id, now.source)

    const hashes = hashesOf(book)
    const named = listOf(options.chapters).map(n => asNumber(n) - 1)
    const chosen = named.length
      ? [...new Set(named)].map(shownChapters(shown.ranAt ? shown : state, state)).filter(chapter => chapter >= 0)
      : [...hashes.keys()].filter(chapter => options.again || !state[what].has(hashes[chapter]))
    const plan = chosen.map(chapter => ({
      chapter,
      pieces: pieces(book.chapters[chapter].text, QUESTIONS[what].words),
    }))
    return { book, plan }
  }

  /** False when there is no chapter to read. */
  async function start(id: string, what: ReadKind, options: unknown) {
    const record = titleOf(ctx, id)
    if (jobs.has(id))
      throw new PersonError('The AI is already reading this book. Stop it first, or wait.', { code: 'busy' })
    if (!writer.who()) throw new PersonError(NO_WRITER, { code: 'no_writer' })
    const progress = { what, done: 0, total: 0, chapter: 0, found: 0, eta: 0 }
    const job: Job = { record, progress, stop: new AbortController(), began: 0, isOutdated: false, unread: [] }
    // Entered before the first wait: a second press finds it, and so does a Stop.
    jobs.set(id, job)
    try {
      const { book, plan } = await prepare(job, recordOf(options))
      if (!plan.length) return false
      progress.total = plan.reduce((sum, { pieces }) => sum + pieces.length, 0)
      job.began = Date.now()
      ctx.logger.log('info', 'publish', `The AI began to read ${plan.length} chapter(s) (${what}).`)
      void work(job, book, plan)
      return true
    } finally {
      if (!job.began) jobs.delete(id)
    }
  }

  return {
    start,
    who: writer.who,
    /** Null too while a read is still getting its text: nothing could be shown of it, and it may never begin. */
    running(id: string): Running | null {
      const job = jobs.get(id)
      return job?.began ? { ...job.progress } : null
    },
    stop: (id: string) => jobs.get(id)?.stop.abort(),
    stopAll() {
      for (const job of jobs.values()) job.stop.abort()
    },
    busy: () => jobs.size > 0,
  }
}
