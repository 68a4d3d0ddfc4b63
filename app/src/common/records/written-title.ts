// Whether somebody has written in a title of the Publish desk. The desk begins one by itself as soon as a book is opened
// there, and notes that in its record until somebody changes anything.

import { recordOf } from '../values.ts'

/** Of what a title's check.json says, what somebody decided and what the AI has read. All else is found anew at each look. */
export function workInCheck(check: unknown) {
  const { decided, proof, facts } = recordOf(check)
  return { decided: recordOf(decided), read: [recordOf(proof), recordOf(facts)] }
}

export function isWorkedOn(check: unknown) {
  const { decided, read } = workInCheck(check)
  return [decided, ...read].some(each => Object.keys(each).length)
}

/** `check` is what the title's check.json says. */
export function isWrittenIn(title: unknown, check?: unknown) {
  const { begun, created, updated } = recordOf(title)
  // Those from before this was noted show only whether anything ever changed in them.
  const isBegun = typeof begun === 'boolean' ? begun : created !== undefined && created === updated
  return !isBegun || isWorkedOn(check)
}
