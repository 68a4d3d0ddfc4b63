// Puts what the AI read in one chapter into the check's state.

import type { Source } from '../../../common/records/book-record.ts'
import type { Finding } from '../../../common/records/finding.ts'
import { idOf } from '../../book-rules/ids.ts'
import { KINDS } from '../../book-rules/kinds.ts'
import { around } from '../../book-rules/text.ts'
import type { CheckState } from './check-file.ts'
import { continuity } from './continuity.ts'
import type { Suggestion } from './read-fixes.ts'
import { hashesOf } from './source.ts'
import type { Fact, KeptFinding } from './types.ts'

const spotOf = ({ at, quote }: Suggestion) => `${at}:${quote}`

/**
 * In place of the chapter's earlier suggestions, but for those that were decided. A place that has a finding gets no
 * second. Answers how many were added.
 */
export function putFixes(state: CheckState, read: { text: string; hash: string }, suggestions: readonly Suggestion[]) {
  const { text, hash } = read
  const chapter = state.chapters.findIndex(one => one.hash === hash)
  const isReplaced = (finding: Finding) =>
    finding.kind === 'proof' && finding.hash === hash && !state.decided.has(finding.id)
  const others = state.findings.filter(finding => !isReplaced(finding))
  const taken = new Set(others.filter(finding => finding.chapter === chapter).map(spotOf))
  const added: KeptFinding[] = []
  for (const suggestion of suggestions) {
    const { at, quote, fix } = suggestion
    if (taken.has(spotOf(suggestion)) || !text.startsWith(quote, at)) continue
    added.push({
      id: idOf('proof', hash, at, quote, fix),
      kind: 'proof',
      group: KINDS.proof[0],
      chapter,
      hash,
      at,
      quote,
      fix,
      why: 'The AI’s suggestion: read it before you accept it',
      ctx: around(text, at, quote.length),
      ...(chapter < 0 && { gone: 'untold' }),
    })
  }
  state.findings = [...others, ...added]
  state.proof.set(hash, { at: Date.now(), found: suggestions.length })
  return added.length
}

/**
 * In place of the earlier facts of the chapter with that text. `book` is the text that the check is of, when it is at
 * hand: without it, the next check compares the facts. Answers how many continuity findings now stand.
 */
export function putFacts(state: CheckState, book: Source | undefined, hash: string, facts: Fact[]) {
  state.facts.set(hash, facts)
  state.factsAt = Date.now()
  const others = state.findings.filter(({ kind }) => kind !== 'continuity')
  if (book) state.findings = [...others, ...continuity(state.facts, book.chapters, hashesOf(book))]
  return state.findings.length - others.length
}
