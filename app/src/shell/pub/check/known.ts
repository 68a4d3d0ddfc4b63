// What an open desk knows of its title's check. It outlives the section: a check that ends while the person is elsewhere
// still reaches the rail, and coming back shows the findings at once.

import type { CheckView } from '../../../main/publish/manuscript/types.ts'
import { QF } from '../../lib.ts'
import type { Desk } from '../desk.ts'

interface Known {
  state: CheckView | null
  /** How many requests were sent, and which of them answered the state. */
  asked: number
  taken: number
  /** The section's, while it is shown. */
  onChange?(): void
}

const ofDesks = new WeakMap<Desk, Known>()

export function knownOf(desk: Desk) {
  const known = ofDesks.get(desk) ?? { state: null, asked: 0, taken: 0 }
  ofDesks.set(desk, known)
  return known
}

function keep(desk: Desk, turn: number, state: CheckView) {
  const known = knownOf(desk)
  known.taken = turn
  if (JSON.stringify(state) === JSON.stringify(known.state)) return
  known.state = state
  const { ranAt, counts, stats } = state
  desk.facts.check = { ranAt, hard: counts.hard, fixes: counts.fixes, words: stats?.words ?? 0 }
  desk.railAgain()
  known.onChange?.()
}

/** Answers whether the state could be had. An answer that a later request has overtaken is dropped. */
export async function askState(desk: Desk) {
  const known = knownOf(desk)
  const turn = ++known.asked
  const answer = await QF.call('pub.checkState', desk.rec.id).catch(() => null)
  if (answer?.ok && turn > known.taken) keep(desk, turn, answer)
  return !!answer?.ok
}

/**
 * For a request that changes the check and answers its state; null when the call fails. Overtaken by a later one, it
 * may hold the newer state or the older, so the state is asked for again.
 */
export async function changeState<Answer extends CheckView | { ok: false }>(desk: Desk, request: Promise<Answer>) {
  const known = knownOf(desk)
  const turn = ++known.asked
  const answer = await request.catch(() => null)
  if (!answer?.ok) return answer
  if (turn > known.taken) keep(desk, turn, answer)
  else await askState(desk)
  return answer
}

/** The words come from elsewhere now. */
export function forgetState(desk: Desk) {
  const known = knownOf(desk)
  Object.assign(known, { state: null, taken: known.asked })
  delete desk.facts.check
  desk.railAgain()
}
