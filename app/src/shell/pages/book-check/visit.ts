// One visit to the screen: what it keeps, and how it asks the main process.

import { type Refusal, refusal } from '../../../common/result.ts'
import type { CheckState } from '../../../main/book-check/types.ts'
import type { Api } from '../../../main/context.ts'
import { QF } from '../../lib.ts'
import { type Filter, type Said, withVerdicts } from './sorting.ts'

export interface Book {
  id: string
  title: string
}

export interface Visit {
  readonly book: Book
  /** The last state that came; null until the book has been checked by rule. */
  kept: CheckState | null
  /** Verdicts on their way, by finding: a long book's state takes a moment to come back. */
  said: Map<string, { verdict: Said }>
  hasCover: boolean
  /** What is shown: the kept state with those verdicts. */
  state: CheckState | null
  filter: Filter
  /** How many rows of a group are shown, once more were asked for. */
  rows: Map<string, number>
  notesShown: number
  notesOpen: boolean
  busy: '' | 'rules' | 'save' | 'read'
  /** Stands under the headline until the next check or save. */
  error: string
  /** False once another screen has taken its place. */
  isShown(): boolean
  draw(): void
}

type Request = Extract<keyof Api, `bookcheck.${string}`>
type After<Args> = Args extends [string, ...infer Rest] ? Rest : never

const NO_ANSWER = refusal('The app didn’t answer. Try again.')

/** A request about the visit's book. Never rejects. */
export async function ask<Name extends Request>(visit: Visit, name: Name, ...args: After<Parameters<Api[Name]>>) {
  const all = [visit.book.id, ...args] as unknown as Parameters<Api[Name]>
  const answer = await QF.call(name, ...all).catch(() => null)
  return (answer ?? NO_ANSWER) as ReturnType<Api[Name]> | Refusal
}

export function showKept(visit: Visit) {
  visit.state = visit.kept && withVerdicts(visit.kept, visit.said)
  visit.draw()
}

/** Shows a state that came back. Answers false for a refusal, and when the person has left meanwhile. */
export function take<State extends CheckState>(visit: Visit, answer: State | Refusal): answer is State {
  if (!answer.ok || !visit.isShown()) return false
  if (answer.ranAt) visit.kept = answer
  // The check keeps the name that the book had when it was last checked.
  visit.book.title ||= answer.title
  showKept(visit)
  return true
}

/** Like `take`, and a refusal is told. */
export function takeOrTell<State extends CheckState>(
  visit: Visit,
  answer: State | Refusal,
  otherwise: string,
  ms?: number,
): answer is State {
  if (!answer.ok && visit.isShown()) QF.toast(answer.error || otherwise, ms)
  return take(visit, answer)
}

export const refresh = async (visit: Visit) => take(visit, await ask(visit, 'bookcheck.state'))
