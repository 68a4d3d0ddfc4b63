// What the person says to findings.

import { GROUPS, giveOwnWords, giveToAi, hasChange, isNote, rewritable } from './findings.ts'
import type { BookFinding, Check } from './types.ts'

const MOST_IDS = 10_000
const MOST_HANDED = 80

/** Any verdict but 'yes' and 'no' takes the last one back. `ownWords` count for a single finding only. */
export function decide(check: Check, ids: readonly unknown[], verdict: unknown, ownWords = '') {
  const named = new Set(ids.slice(0, MOST_IDS))
  for (const finding of check.findings) {
    const { id } = finding
    if (!named.has(id) || check.decided[id] === 'done') continue
    if (verdict === 'no' || (verdict === 'yes' && hasChange(finding))) check.decided[id] = verdict
    else if (verdict !== 'yes') delete check.decided[id]
    if (ids.length === 1 && ownWords.trim()) giveOwnWords(finding, ownWords)
  }
}

const rank = ({ group }: BookFinding) => (GROUPS.includes(group) ? GROUPS.indexOf(group) : GROUPS.length)

/** The notes that would go to the AI: of those named, or of all. */
export const notesForAi = (check: Check, ids: readonly unknown[]) =>
  check.findings
    .filter(one => isNote(one) && rewritable(one) && !check.decided[one.id] && (!ids.length || ids.includes(one.id)))
    .sort((a, b) => rank(a) - rank(b))
    .slice(0, MOST_HANDED)

/** Answers how many were handed over. */
export function notesToAi(check: Check, ids: readonly unknown[]) {
  const notes = notesForAi(check, ids)
  for (const note of notes) {
    giveToAi(note)
    check.aiAsked[note.id] = true
    delete check.lineTries[note.id]
  }
  return notes.length
}
