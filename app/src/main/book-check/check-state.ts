// A book's check as the window sees it.

import { beatsKey } from './brief.ts'
import { GROUPS, hasChange, isNote, rewritable, wordsOfBook } from './findings.ts'
import type { BookFinding, Check, CheckState, Counts, ShownFinding } from './types.ts'

export type Reading = Pick<CheckState, 'ai' | 'waitsFor' | 'running' | 'estimate'>

function shown(finding: BookFinding, { decided }: Check): ShownFinding {
  const note = isNote(finding)
  const verdict: ShownFinding['verdict'] = decided[finding.id] ?? ''
  // Fields added after a spread give every copy a shape of its own: slow to make, and slower to send.
  return Object.assign({}, finding, { verdict, note, canAi: note && rewritable(finding) })
}

export function countsOf({ findings, decided }: Check): Counts {
  const counts = { total: findings.length, yes: 0, no: 0, applied: 0, notes: 0, open: 0, ready: 0, waiting: 0 }
  for (const finding of findings) {
    const verdict = decided[finding.id]
    if (verdict) {
      counts[verdict === 'done' ? 'applied' : verdict]++
      continue
    }
    counts[isNote(finding) ? 'notes' : 'open']++
    if (hasChange(finding)) counts.ready++
    else if (finding.ai) counts.waiting++
  }
  return counts
}

/** The first chapter has nothing before it to be read against. */
export const chaptersShown = ({ chapters, notes, read }: Check) =>
  chapters.map(({ id, n, title, words, hash }, at) => ({
    n,
    title,
    words,
    noted: notes[id]?.hash === hash,
    read: at === 0 || read[id] === hash,
  }))

export function stateOf(id: string, check: Check, reading: Reading): CheckState {
  const { title, ranAt, goal, appliedAt, rounds, brief = '', beats = [] } = check
  return {
    ok: true,
    id,
    title,
    ranAt,
    goal,
    appliedAt,
    rounds,
    words: wordsOfBook(check),
    applied: check.applied.length,
    chapters: chaptersShown(check),
    findings: check.findings.map(finding => shown(finding, check)),
    groups: GROUPS,
    counts: countsOf(check),
    // Those that the AI has not looked for yet are neither in the book nor missing.
    brief: {
      text: brief,
      beats: check.beatsFor === beatsKey(brief) ? [] : beats,
      current: check.beatsFor === beatsKey(brief, check.chapters),
    },
    ...reading,
  }
}
