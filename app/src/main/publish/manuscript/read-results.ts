// Puts what the AI read in one chapter into the check's state.

import type { Source } from '../../../common/book-record.ts'
import type { Finding } from '../../../common/finding.ts'
import { around, idOf, KINDS } from '../../book-rules/index.ts'
import type { CheckState } from './check-file.ts'
import { continuity } from './continuity.ts'
import type { Suggestion } from './read-fixes.ts'
import { hashesOf } from './source.ts'
import type { Fact } from './types.ts'

const placeOf = ({ at, quote }: Suggestion) => `${at}:${quote}`

/** In place of the chapter's earlier suggestions; a place that has a finding gets no second. Answers how many were added. */
export function putFixes(state: CheckState, book: Source, chapter: number, suggestions: readonly Suggestion[]) {
  const { text } = book.chapters[chapter]
  const hash = hashesOf(book)[chapter]
  const others = state.findings.filter(finding => finding.kind !== 'proof' || finding.hash !== hash)
  const taken = new Set(others.filter(finding => finding.chapter === chapter).map(placeOf))
  const added: Finding[] = []
  for (const suggestion of suggestions) {
    const { at, quote, fix } = suggestion
    if (taken.has(placeOf(suggestion)) || !text.startsWith(quote, at)) continue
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
    })
  }
  state.findings = [...others, ...added]
  state.proof.set(hash, { at: Date.now(), found: suggestions.length })
  return added.length
}

/** In place of the chapter's earlier facts. Answers how many continuity findings now stand. */
export function putFacts(state: CheckState, book: Source, chapter: number, facts: Fact[]) {
  const hashes = hashesOf(book)
  state.facts.set(hashes[chapter], facts)
  state.factsAt = Date.now()
  const found = continuity(state.facts, book.chapters, hashes)
  state.findings = [...state.findings.filter(({ kind }) => kind !== 'continuity'), ...found]
  return found.length
}
