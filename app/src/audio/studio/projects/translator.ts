// Asks the text AI for a translation of hours, and outlives what disturbs it: a busy service and a lost connection are
// waited for, and what the person has to see to pauses it. Every answer is kept on the disk as it comes.

import { appendFileSync, existsSync, readFileSync, rmSync } from 'node:fs'
import { isCancelled, messageOf, PersonError, throwIfStopped } from '../../../common/errors.ts'
import { parseJson } from '../../../common/files/json.ts'
import { wordsOf } from '../../../common/language/book-language.ts'
import { disturbance, patiently, SMALL_TALK, WAITING } from '../../../common/patience.ts'
import { sharedAfter } from '../../../common/records/shared-words.ts'
import { sleep } from '../../../common/time.ts'
import { recordOf } from '../../../common/values.ts'
import type { JobOptions } from '../../ai/ask.ts'
import type { NameAbroad } from '../../ai/reading-jobs.ts'
import { sha } from '../../book/project/project-files.ts'
import { fullDisk, isDiskFull } from '../../sound/failure.ts'
import type { StudioCore } from '../core.ts'

const TEMPERATURES = [0.2, 0.5, 0.8]
const PAUSE_LOOK_MS = 300

/** Failures that have nothing to do with the question: the person has to see to them. */
const LASTING = new Set<unknown>(['no_ai', 'key', 'credit', 'no model', 'memory'])
/** So many paragraphs refused one after another are no matter of the paragraphs. */
const MOST_REFUSED = 5
const MOST_NAMED = 3
/** The code of an answer that is the paragraph itself. */
const LEFT = 'left'
/** The words that a paragraph is known by. */
const BEGINNING = /^(?:\S+\s+){0,7}\S{1,40}/

/** Why nothing comes for now. */
export type Waiting = { paused?: true; note?: string }
type Tell = (waiting?: Waiting) => void

/** Whether an answer is the paragraph itself, or most of it. No excuse is. */
function isLeft(paragraph: string, answer: string) {
  const [was, is] = [wordsOf(paragraph), wordsOf(answer)]
  return 2 * sharedAfter(was, is)(0, 0) > Math.max(was.length, is.length)
}

/**
 * The answers of a translation, in a file: one that was cut off goes on with them. Each serves once, since the same words
 * may be translated in two ways. After a Stop they serve the AI that gave them: who chooses another one wants its own.
 */
export function keptAnswers(file: string, who: string) {
  let answers: { of: string; text: string; by: unknown }[] = []
  let lines: string[] = []
  try {
    lines = readFileSync(file, 'utf8').split('\n')
  } catch {}
  for (const line of lines) {
    const { of, text, by, stopped } = recordOf(parseJson(line))
    if (stopped) answers = answers.filter(answer => answer.by === who)
    if (typeof of === 'string' && typeof text === 'string') answers.push({ of, text, by })
  }
  const known = new Map<string, string[]>()
  for (const { of, text } of answers) known.set(of, [...(known.get(of) ?? []), text])
  let unwritten = ''
  /** False when the disk is full: it all goes with the next try. */
  function write() {
    try {
      if (unwritten) appendFileSync(file, unwritten)
    } catch (error) {
      if (isDiskFull(error)) return false
    }
    unwritten = ''
    return true
  }
  /** On a line of its own, also after one that a power cut left unfinished. */
  const note = (entry: object) => {
    unwritten += `\n${JSON.stringify(entry)}`
    return write()
  }
  return {
    take: (paragraph: string) => known.get(sha(paragraph))?.shift(),
    add: (paragraph: string, text: string, by: string) => note({ of: sha(paragraph), text, by }),
    write,
    stopped: () => (unwritten || existsSync(file)) && note({ stopped: true }),
    forget: () => rmSync(file, { force: true }),
  }
}

interface Task {
  studio: StudioCore
  answers: ReturnType<typeof keptAnswers>
  isAnswer: (paragraph: string, answer: string) => boolean
  /** Settled once: another company doesn't get work that is under way. Where none is wanted any more, it ends. */
  route: string
  language: string
  names: readonly NameAbroad[]
  signal: AbortSignal
}

/** A paragraph that the AI has no translation for, as far as it was asked. */
interface Refused {
  paragraph: string
  /** The chapter's title. */
  where: string
  put: (text: string) => void
  /** The AI that refused it; '' where a company only failed at it, which may have passed. */
  by: string
  /** That AI gave it back as it is. */
  isLeft: boolean
}

const isForAll = (error: unknown) => {
  const why = disturbance(error)
  return isCancelled(error) || (why !== null && why !== 'fault') || LASTING.has((error as { code?: unknown }).code)
}

function refusedWords(refused: readonly Refused[]) {
  const named = refused.slice(0, MOST_NAMED).map(({ paragraph, where }) => {
    const text = paragraph.trim()
    const beginning = BEGINNING.exec(text)?.[0] ?? ''
    return `“${beginning}${beginning === text ? '' : '…'}”${where && ` in “${where}”`}`
  })
  const more = refused.length > MOST_NAMED ? ` and ${refused.length - MOST_NAMED} more` : ''
  const stays = refused.some(({ isLeft }) => isLeft)
    ? ' If you carry on with the same AI, what it leaves as it is again stays so.'
    : ''
  return `The AI gave no translation for ${named.join(', ')}${more}. Choose another AI in Settings › Text AI and carry on. Or stop, change those words in the book and translate it again: the rest is kept.${stays}`
}

export class Translator {
  private task: Task
  /** Until something is translated there is nothing to keep, and a failure is told at once. */
  private hasBegun = false
  /** Why it paused by itself. */
  private problem: string | undefined
  private readonly refused: Refused[] = []
  /** Refusals since the last answer. */
  private inARow = 0

  constructor(task: Task) {
    this.task = task
  }

  /** Settles how names are written that are in other letters than the language's, before any text has them. */
  async spell(names: readonly string[], isRight: (written: string) => boolean, tell: Tell) {
    const written = await this.translate(names, '', tell)
    // One without an answer stays as it is written.
    this.refused.length = 0
    const found = names.flatMap((name, n) => (written[n] && isRight(written[n]) ? [[name, written[n]] as const] : []))
    this.task = { ...this.task, names: [...this.task.names, ...found] }
    return new Map(found)
  }

  /**
   * One answer for each paragraph, but '' for those that the AI refuses: they hold up no others, and `finish` puts them into
   * the same list. Fails only by a Stop, or before anything was translated.
   */
  async translate(paragraphs: readonly string[], where: string, tell: Tell) {
    const missing = new Set<number>()
    const made = paragraphs.map((paragraph, n) => {
      const known = this.task.answers.take(paragraph)
      if (known === undefined) missing.add(n)
      else this.inARow = 0
      return known ?? ''
    })
    this.hasBegun ||= missing.size < made.length
    const put = (n: number, text: string) => {
      made[n] = text
      missing.delete(n)
    }
    const keep = (n: number, text: string) => {
      put(n, text)
      return this.keep(paragraphs[n], text)
    }
    const refuse = (n: number, error: unknown) => {
      put(n, '')
      const by = disturbance(error) ? '' : this.who()
      const isLeft = (error as { code?: unknown }).code === LEFT
      this.refused.push({ paragraph: paragraphs[n], where, put: text => put(n, text), by, isLeft })
    }
    throwIfStopped(this.task.signal)
    while (missing.size) await this.orPause(tell, () => this.fill(paragraphs, [...missing], { keep, refuse }, tell))
    return made
  }

  /** Asks again for what this AI has not refused itself, and for all of it each time that the person carries on. */
  async finish(tell: Tell) {
    /** The AI that the person knows of as the one that gave none for what is left. */
    let told = ''
    while (this.refused.length) {
      const one = this.refused.find(({ by }) => by !== this.who())
      if (one) await this.orPause(tell, () => this.askAgain(one, told, tell))
      else {
        this.pause(refusedWords(this.refused), `${this.refused.length} paragraph(s) without a translation`, tell)
        told = this.who()
        await this.whilePaused(tell)
        for (const each of this.refused) each.by = ''
      }
    }
  }

  private async askAgain(one: Refused, told: string, tell: Tell) {
    const { paragraph } = one
    const [answer] = await this.ask([paragraph], { isTried: true }, tell).catch(error => {
      if (isForAll(error)) throw error
      return ['']
    })
    const by = this.who()
    const isAnswer = answer && this.task.isAnswer(paragraph, answer)
    one.isLeft = !isAnswer && isLeft(paragraph, answer)
    // Titles and verses may rightly stay: the person knows of it, and went on with the same AI.
    if (!isAnswer && !(one.isLeft && told === by)) {
      one.by = by
      return
    }
    const text = isAnswer ? answer : paragraph
    this.refused.splice(this.refused.indexOf(one), 1)
    one.put(text)
    this.keep(paragraph, text)
  }

  private who() {
    return this.task.studio.textAi.who(this.task.route)
  }

  private keep(paragraph: string, text: string) {
    this.hasBegun = true
    this.inARow = 0
    return this.task.answers.add(paragraph, text, this.who())
  }

  /** Pauses for what the person has to see to. */
  private async orPause(tell: Tell, work: () => Promise<void>) {
    const { answers, signal } = this.task
    await this.whilePaused(tell)
    try {
      await work()
    } catch (error) {
      throwIfStopped(signal)
      if (!this.hasBegun) throw error
      this.pauseFor(error, tell)
    }
    // Answers that can't be kept may have to be paid for twice.
    while (!answers.write()) {
      this.pauseFor(fullDisk(), tell)
      await this.whilePaused(tell)
    }
  }

  /** All in one question; one by one when its answer doesn't line up, and what it left untranslated. */
  private async fill(
    paragraphs: readonly string[],
    open: readonly number[],
    { keep, refuse }: { keep: (n: number, text: string) => boolean; refuse: (n: number, error: unknown) => void },
    tell: Tell,
  ) {
    const left = new Set(open)
    let isTried = false
    if (open.length > 1)
      try {
        const texts = await this.ask(
          open.map(n => paragraphs[n]),
          {},
          tell,
        )
        for (const [at, n] of open.entries())
          if (this.task.isAnswer(paragraphs[n], texts[at])) {
            keep(n, texts[at])
            left.delete(n)
          }
      } catch (error) {
        if (isForAll(error)) throw error
        isTried = disturbance(error) !== null
      }
    for (const n of left) {
      // What stands before it was answered, now or earlier.
      if (n && !left.has(n - 1)) this.inARow = 0
      try {
        if (!keep(n, await this.translateAlone(paragraphs[n], isTried, tell))) return
      } catch (error) {
        if (isForAll(error) || !this.hasBegun || ++this.inARow >= MOST_REFUSED) throw error
        refuse(n, error)
      }
    }
  }

  private async translateAlone(paragraph: string, isTried: boolean, tell: Tell) {
    let failure: unknown
    for (const temperature of TEMPERATURES) {
      try {
        const [text] = await this.ask([paragraph], { temperature, isTried }, tell)
        if (this.task.isAnswer(paragraph, text)) return text
        failure = new PersonError(
          `The AI gave no whole translation into ${this.task.language}. Choose another AI in Settings › Text AI.`,
          { code: isLeft(paragraph, text) ? LEFT : undefined },
        )
      } catch (error) {
        // The company's own failure was waited for already.
        if (isForAll(error) || disturbance(error)) throw error
        failure = error
      }
    }
    throw failure
  }

  /** Waits for what passes by itself. */
  private ask(paragraphs: readonly string[], options: JobOptions, tell: Tell) {
    const { studio, language, names, signal } = this.task
    const translate = async () => {
      await this.whilePaused(tell)
      // Another AI may have been chosen in the pause.
      const { route, signal } = this.task
      return studio.textAi.translate(paragraphs, language, names, { ...options, route, signal })
    }
    return patiently(translate, {
      signal,
      isTried: options.isTried,
      other: async () => {
        await this.whilePaused(tell)
        return studio.textAi.complete(SMALL_TALK, { route: this.task.route, signal })
      },
      onWait(why, line) {
        if (line) studio.logger.log('info', 'translate', line)
        tell(why && { note: WAITING[why] })
      },
    })
  }

  private pauseFor(error: unknown, tell: Tell) {
    this.pause(messageOf(error), messageOf(error), tell)
  }

  /** The log goes along with a support report: it has none of the book's words. */
  private pause(problem: string, logged: string, tell: Tell) {
    const { studio } = this.task
    studio.logger.log('warn', 'translate', `Paused: ${logged}`)
    if (studio.translating) studio.translating.paused = true
    this.problem = problem
    this.inARow = 0
    tell({ paused: true, note: problem })
  }

  private async whilePaused(tell: Tell) {
    const { studio, signal } = this.task
    if (studio.translating?.paused) {
      tell({ paused: true, note: this.problem })
      while (studio.translating?.paused) await sleep(PAUSE_LOOK_MS, signal)
      // The person may have chosen another AI because of it.
      const chosen = this.problem ? studio.textAi.route() : 'none'
      if (chosen !== 'none') {
        this.task.route = chosen
        this.task.signal = AbortSignal.any([signal, studio.textAi.payerLeaves(chosen)])
      }
      this.problem = undefined
      tell()
    }
    throwIfStopped(signal)
  }
}
