// Where the stored findings of a book stand in its text as it is now: after a save, after the person wrote on, after a
// chapter was put in or moved.

import { type KnownChapter, placesNow } from '../../common/records/same-chapters.ts'
import { type ChapterNow, findingsNow } from '../../common/records/same-findings.ts'
import { hashText } from '../book-rules/ids.ts'
import { around, fillsLine, lineEnd, lineStart } from '../book-rules/text.ts'
import { clip } from './ai-read/compare-words.ts'
import { adds, replacesParagraph } from './findings.ts'
import type { BookFinding, Check, WriteChapter } from './types.ts'

type Known = KnownChapter & Pick<WriteChapter, 'id'>
type Now = ChapterNow & Pick<WriteChapter, 'id' | 'title'>

/** For each chapter, its place now: by the site's own id, else by its words, as when it was put into a new chapter. */
export function chaptersNow(was: readonly Known[], now: readonly Known[]) {
  const byId = new Map(now.map(({ id }, at) => [String(id), at]))
  const places = was.map(({ id }) => byId.get(String(id)) ?? -1)
  const held = new Set(places)
  const lost = [...was.keys()].filter(at => places[at] < 0)
  const free = [...now.keys()].filter(at => !held.has(at))
  const found = placesNow(
    lost.map(at => was[at]),
    free.map(at => now[at]),
  )
  for (const [n, at] of lost.entries()) places[at] = free[found[n]] ?? -1
  return places
}

/** Where words stand that a text has only once, else -1. */
function onlyPlace(text: string, words: string) {
  const at = text.indexOf(words)
  return text.includes(words, at + 1) ? -1 : at
}

/** A paragraph is known as long as it opens as it did, or still ends so: its words may have been touched up since. */
function knownParagraph(text: string, quote: string) {
  const opening = quote.slice(0, 60)
  if (text.includes(opening)) {
    const at = onlyPlace(text, opening)
    return at < 0 ? undefined : { at, end: lineEnd(text, at) }
  }
  const ending = quote.slice(-60)
  const last = onlyPlace(text, ending)
  const end = last + ending.length
  return last < 0 || end !== lineEnd(text, last) ? undefined : { at: lineStart(text, last), end }
}

/**
 * The paragraph that new ones follow. What is to take its place would undo what was touched up, so that only goes where
 * the very words stand that it was made from.
 */
export function paragraphNow(text: string, finding: BookFinding) {
  if (!replacesParagraph(finding)) return knownParagraph(text, finding.quote)
  const { quote, madeFrom = quote } = finding
  const at = onlyPlace(text, madeFrom)
  const end = at + madeFrom.length
  return at >= 0 && fillsLine(text, at, end) ? { at, end } : undefined
}

/** What is shown ahead of new paragraphs. */
export const paragraphAhead = (quote: string) => ({ before: '', hit: clip(quote, 220), after: '' })

function afterParagraph(finding: BookFinding, text: string) {
  const now = knownParagraph(text, finding.quote)
  if (!now) return
  const quote = text.slice(now.at, now.end)
  const moved = { at: now.at, quote, ctx: paragraphAhead(quote) }
  return replacesParagraph(finding)
    ? { ...moved, madeFrom: finding.madeFrom ?? finding.quote }
    : { ...moved, fix: quote + finding.fix.slice(finding.quote.length) }
}

/**
 * For each finding, itself as it stands in the chapters `now`; nothing when its words are gone. `decided` are the person's
 * verdicts.
 */
export function movedFindings(
  findings: readonly BookFinding[],
  was: readonly Known[],
  now: readonly Now[],
  decided: Check['decided'] = {},
) {
  const places = chaptersNow(was, now)
  const spots = findingsNow(findings, was, now, places, ({ id }) => decided[id])
  return findings.map((finding, n): BookFinding | undefined => {
    const place = spots[n] ?? { chapter: places[finding.chapter] ?? -1, at: -1 }
    const chapter = now[place.chapter]
    if (!chapter) return spots[n] && { ...finding, ...place }
    const { text, hash, title } = chapter
    if (finding.title)
      return title === finding.quote ? { ...finding, ...place, hash: hashText(`${title}\n${text}`) } : undefined
    // Words written at its end since belong to its paragraph too.
    if (adds(finding) && !(spots[n] && fillsLine(text, place.at, place.at + finding.quote.length))) {
      const after = afterParagraph(finding, text)
      if (after) return { ...finding, ...after, chapter: place.chapter, hash }
    }
    if (!spots[n]) return undefined
    const ctx = place.at < 0 || adds(finding) ? finding.ctx : around(text, place.at, finding.quote.length)
    return { ...finding, ...place, hash, ctx }
  })
}
