// Lays the accepted changes of one chapter on its text.

import { putIn } from '../book-rules/apply.ts'
import { stretches } from '../book-rules/stretches.ts'
import { adds, replacesParagraph } from './findings.ts'
import { opensOnce, paragraphNow } from './moved-findings.ts'
import type { BookFinding } from './types.ts'

/**
 * Of changes to the same words only one can go in: a reworded paragraph first, then what continuity asks, then what is
 * taken out, and with it all that stands inside.
 */
function withoutOverlaps(changes: readonly BookFinding[]) {
  const taken = stretches()
  const goes = stretches()
  for (const { at, quote } of changes.filter(replacesParagraph)) taken.add(at, at + quote.length)
  const order = ({ kind, cut }: BookFinding) => (kind === 'continuity' ? 0 : cut ? 1 : 2)
  const words = changes.filter(change => !adds(change)).sort((one, other) => order(one) - order(other))
  return words.filter(({ at, quote, cut }) => {
    const end = at + quote.length
    if (goes.holds(at, end)) return true
    if (taken.meets(at, end)) return false
    taken.add(at, end)
    if (cut) goes.add(at, end)
    return true
  })
}

/** Nothing when the paragraph that they follow can't be told any more. */
function withParagraphs(text: string, finding: BookFinding) {
  const now = paragraphNow(text, finding)
  if (!now) return
  if (replacesParagraph(finding)) return text.slice(0, now.at) + finding.fix + text.slice(now.end)
  const added = finding.fix.slice(finding.quote.length)
  return text.startsWith(added, now.end) ? text : text.slice(0, now.end) + added + text.slice(now.end)
}

/** `done` are the ids of exactly those changes that the new text holds. Titles are not for here. */
export function layChanges(text: string, changes: readonly BookFinding[]) {
  const worded = putIn(
    [{ text }],
    withoutOverlaps(changes).map(change => ({ ...change, chapter: 0 })),
  )
  const laid = { text: worded.chapters[0].text, done: worded.done.map(({ id }) => id) }
  // Their paragraph is known before the changes above reword how it opens.
  for (const finding of changes.filter(change => adds(change) && opensOnce(text, change))) {
    const longer = withParagraphs(laid.text, finding)
    if (longer === undefined) continue
    laid.text = longer
    laid.done.push(finding.id)
  }
  return laid
}
