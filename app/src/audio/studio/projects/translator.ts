// Asks the text AI for a translation of hours, and outlives what disturbs it: a busy service and a lost connection are
// waited for, and what the person has to see to pauses it. Every answer is kept on the disk as it comes.

import { appendFileSync, readFileSync, rmSync } from 'node:fs'
import { isCancelled, messageOf, throwIfStopped } from '../../../common/errors.ts'
import { parseJson } from '../../../common/files/json.ts'
import { disturbance, patiently, WAITING } from '../../../common/patience.ts'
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

/** Why nothing comes for now. */
export type Waiting = { paused?: true; note?: string }
type Tell = (waiting?: Waiting) => void

/**
 * The answers of a translation, in a file: one that was cut off goes on with them. Each serves once, since the same words
 * may be translated in two ways.
 */
export function keptAnswers(file: string) {
  const known = new Map<string, string[]>()
  let lines: string[] = []
  try {
    lines = readFileSync(file, 'utf8').split('\n')
  } catch {}
  for (const line of lines) {
    const { of, text } = recordOf(parseJson(line))
    if (typeof of === 'string' && typeof text === 'string') known.set(of, [...(known.get(of) ?? []), text])
  }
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
  return {
    take: (paragraph: string) => known.get(sha(paragraph))?.shift(),
    add(paragraph: string, text: string) {
      // On a line of its own, also after one that a power cut left unfinished.
      unwritten += `\n${JSON.stringify({ of: sha(paragraph), text })}`
      return write()
    },
    write,
    forget: () => rmSync(file, { force: true }),
  }
}

interface Task {
  studio: StudioCore
  answers: ReturnType<typeof keptAnswers>
  language: string
  names: readonly NameAbroad[]
  signal: AbortSignal
}

const isForAll = (error: unknown) =>
  isCancelled(error) || disturbance(error) !== null || LASTING.has((error as { code?: unknown }).code)

export class Translator {
  private task: Task
  /** Settled once: another choice for the suite, or another person, doesn't reach work that is under way. */
  private route: string
  /** Until something is translated there is nothing to keep, and a failure is told at once. */
  private hasBegun = false
  /** Why it paused by itself. */
  private problem: string | undefined

  constructor(task: Task) {
    this.task = task
    this.route = task.studio.textAi.route()
  }

  /** Settles how names are written that are in other letters than the language's, before any text has them. */
  async spell(names: readonly string[], isRight: (written: string) => boolean, tell: Tell) {
    const written = await this.translate(names, tell)
    const found = names.flatMap((name, n) => (isRight(written[n]) ? [[name, written[n]] as const] : []))
    this.task = { ...this.task, names: [...this.task.names, ...found] }
    return new Map(found)
  }

  /** One answer for each paragraph. Fails only by a Stop, or before anything was translated. */
  async translate(paragraphs: readonly string[], tell: Tell) {
    const { answers, signal } = this.task
    const made = paragraphs.map(answers.take)
    const missing = () => [...made.keys()].filter(n => made[n] === undefined)
    this.hasBegun ||= missing().length < made.length
    const keep = (n: number, text: string) => {
      made[n] = text
      this.hasBegun = true
      return answers.add(paragraphs[n], text)
    }
    throwIfStopped(signal)
    while (missing().length) {
      await this.whilePaused(tell)
      try {
        await this.fill(paragraphs, missing(), keep, tell)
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
    return made.map(text => text ?? '')
  }

  /** All in one question; one by one when its answer doesn't line up. */
  private async fill(
    paragraphs: readonly string[],
    open: readonly number[],
    keep: (n: number, text: string) => boolean,
    tell: Tell,
  ) {
    try {
      const texts = await this.ask(
        open.map(n => paragraphs[n]),
        {},
        tell,
      )
      for (const [at, n] of open.entries()) keep(n, texts[at])
      return
    } catch (error) {
      if (isForAll(error)) throw error
    }
    for (const n of open) if (!keep(n, await this.translateAlone(paragraphs[n], tell))) return
  }

  private async translateAlone(paragraph: string, tell: Tell) {
    let failure: unknown
    for (const temperature of TEMPERATURES) {
      try {
        return (await this.ask([paragraph], { temperature }, tell))[0]
      } catch (error) {
        if (isForAll(error)) throw error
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
      return studio.textAi.translate(paragraphs, language, names, { ...options, route: this.route, signal })
    }
    return patiently(translate, {
      signal,
      onWait(why, line) {
        if (line) studio.logger.log('info', 'translate', line)
        tell(why && { note: WAITING[why] })
      },
    })
  }

  private pauseFor(error: unknown, tell: Tell) {
    const { studio } = this.task
    studio.logger.log('warn', 'translate', `Paused: ${messageOf(error)}`)
    if (studio.translating) studio.translating.paused = true
    this.problem = messageOf(error)
    tell({ paused: true, note: this.problem })
  }

  private async whilePaused(tell: Tell) {
    const { studio, signal } = this.task
    if (studio.translating?.paused) {
      tell({ paused: true, note: this.problem })
      while (studio.translating?.paused) await sleep(PAUSE_LOOK_MS, signal)
      // The person may have chosen another AI because of it.
      const chosen = this.problem ? studio.textAi.route() : 'none'
      if (chosen !== 'none') this.route = chosen
      this.problem = undefined
      tell()
    }
    throwIfStopped(signal)
  }
}
