// One read of one book, as its stages see it.

import { PersonError, stopped, throwIfStopped } from '../../../common/errors.ts'
import type { Desk, HeldBook } from '../desk.ts'
import type { Check, Stage } from '../types.ts'
import type { Vocabulary } from './compare-words.ts'
import type { Question } from './questions.ts'
import type { Reader } from './reader.ts'

/** `place` counts from 0. */
export type ReadChapter = HeldBook['chapters'][number] & { place: number }

export interface Read {
  desk: Desk
  bookId: string
  /** As they were when the read began: the rules may read a newer book meanwhile. */
  chapters: ReadChapter[]
  vocabulary: Vocabulary
  /** How many tokens the AI reads at once. */
  tokens: number
  /** Characters of notes that fit beside a chapter. */
  budget: number
  /** The only kinds of finding that get new lines. */
  kinds?: readonly unknown[]
  check(): Check
  change(work: (check: Check) => void): Promise<void>
  /** Writes what was made of a chapter, unless it was written anew since. `place` is where it stands now. */
  keep(chapter: ReadChapter, work: (check: Check, place: number) => void): Promise<void>
  /** Nothing for a failed answer; throws when that ends the read. */
  ask(question: Question): Promise<string | undefined>
  /** The same for an answer that can be done without: only a Stop ends the read. */
  askInPassing(question: Question): Promise<string | undefined>
  begin(stage: Stage, total: number): void
  /** Before each unit of work. */
  progress(done: number, place?: number): void
  /** It had chapters to read for continuity. */
  isRound: boolean
  /** Continuity changes that the second opinion didn't back. */
  setAside: number
}

export const COULD_NOT_GO_ON = 'The AI couldn’t go on. Try again.'

const MOST_FAILURES = 4

export function asking(
  reader: Reader,
  signal: AbortSignal,
  onWait: Parameters<Reader['ask']>[2],
): Pick<Read, 'ask' | 'askInPassing'> {
  let failures = 0

  async function answerTo(question: Question) {
    throwIfStopped(signal)
    const answer = await reader.ask(question, signal, onWait)
    if (answer.ok) failures = 0
    else if (answer.code === 'stopped') throw stopped()
    return answer
  }

  return {
    async ask(question) {
      const answer = await answerTo(question)
      if (answer.ok) return answer.text
      if (++failures >= MOST_FAILURES || answer.code === 'no_writer' || answer.lowMemory)
        throw new PersonError(answer.error || COULD_NOT_GO_ON, { code: answer.code })
      return undefined
    },
    async askInPassing(question) {
      const answer = await answerTo(question)
      return answer.ok ? answer.text : undefined
    },
  }
}

/** Where the check has this chapter with this very text; -1 when it doesn't. */
export const placeIn = (check: Check, { id, hash }: ReadChapter) =>
  check.chapters.findIndex(chapter => String(chapter.id) === String(id) && chapter.hash === hash)

/** Those of the read's chapters that the check still has as they were. */
export function unchanged(read: Read) {
  const check = read.check()
  return read.chapters.filter(chapter => placeIn(check, chapter) >= 0)
}
