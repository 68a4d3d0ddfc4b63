// Lays the accepted changes of one chapter on its text.

import { putIn } from '../book-rules/apply.ts'
import { stretches } from '../book-rules/stretches.ts'
import { adds, replacesParagraph } from './findings.ts'
import { paragraphNow } from './moved-findings.ts'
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

/** Each goes in right behind its paragraph, so the last comes first; what replaces a paragraph would hide it from them. */
const additions = (changes: readonly BookFinding[]) => [
  ...changes.filter(change => adds(change) && !replacesParagraph(change)).toReversed(),
  ...changes.filter(replacesParagraph),
]

/** `done` are the ids of exactly those changes that the new text holds. Titles are not for here. */
export function layChanges(text: string, accepted: readonly BookFinding[]) {
  // One that can't take its paragraph's place keeps no others off it.
  const changes = accepted.filter(change => !replacesParagraph(change) || paragraphNow(text, change))
  let words = withoutOverlaps(changes).map(change => ({ ...change, chapter: 0 }))
  let longer = text
  const done: string[] = []
  // First, while their paragraph still reads as the person left it.
  for (const finding of additions(changes)) {
    const now = paragraphNow(longer, finding)
    if (!now || words.some(({ at, quote, cut }) => cut && at <= now.at && at + quote.length >= now.end)) continue
    done.push(finding.id)
    const [from, put] = replacesParagraph(finding)
      ? [now.at, finding.fix]
      : [now.end, finding.fix.slice(finding.quote.length)]
    // They are there already, but a paragraph that is only to be shorter begins so too.
    if (longer.startsWith(put, from) && from + put.length >= now.end) continue
    longer = longer.slice(0, from) + put + longer.slice(now.end)
    const more = put.length - (now.end - from)
    // What was to change inside a replaced paragraph would be looked for elsewhere.
    words = words
      .filter(({ at }) => at < from || at >= now.end)
      .map(change => (change.at >= now.end ? { ...change, at: change.at + more } : change))
  }
  const worded = putIn([{ text: longer }], words)
  return { text: worded.chapters[0].text, done: [...worded.done.map(({ id }) => id), ...done] }
}
