import type { ChapterText, Finding } from '../../common/records/finding.ts'
import { gather } from './gather.ts'
import { sentencesIn } from './sentences.ts'
import { chaptersOf, fillsLine, lineEnd, lineStart, wordKey } from './text.ts'

/** What `apply` reads of a finding. */
export type Change = Pick<Finding, 'chapter' | 'at' | 'quote'> & Partial<Pick<Finding, 'kind' | 'fix' | 'cut'>>

const insideWord = (text: string, at: number) => /^[\p{L}\p{M}\p{Nd}_]{2}$/u.test(text.slice(at - 1, at + 1))

/** Whether all that stands there can be read elsewhere too: of what stood twice, the other copy may be gone by now. */
function hasCopy(text: string, from: number, to: number) {
  const [before, quote, after] = [text.slice(0, from), text.slice(from, to), text.slice(to)]
  if (before.includes(quote) || after.includes(quote)) return true
  const lines = `${before}\n${after}`.toLowerCase().split('\n')
  return sentencesIn(quote).every(sentence => {
    const words = wordKey(sentence.text)
    // Few lines of a long chapter have it, and only those are read.
    const longest = words.split(' ').reduce((one, other) => (other.length > one.length ? other : one))
    return !words || lines.some(line => line.includes(longest) && ` ${wordKey(line)} `.includes(` ${words} `))
  })
}

/**
 * Whether the words found are still those the person said yes to. Once a text was edited, the same words may stand
 * there as part of something else, or be the only copy left of what was there twice.
 */
function holds(text: string, at: number, change: Change, moved: boolean) {
  const end = at + change.quote.length
  if (change.cut && change.kind === 'leftover') return fillsLine(text, at, end)
  if (change.cut && change.kind === 'repeat') return !moved && hasCopy(text, at, end)
  // A 'spacing' quote ends on the first letter of the next word by its nature.
  const wholeWords = change.kind === 'double-word' || (moved && change.kind !== 'spacing')
  return !wholeWords || !(insideWord(text, at) || insideWord(text, end))
}

const standsAt = (text: string, at: number, change: Change) =>
  at >= 0 && text.startsWith(change.quote, at) && holds(text, at, change, false)

function placeOf(text: string, change: Change) {
  if (standsAt(text, change.at, change)) return change.at
  const only = text.indexOf(change.quote)
  if (only < 0 || text.indexOf(change.quote, only + 1) >= 0) return -1
  return holds(text, only, change, true) ? only : -1
}

interface Edit {
  from: number
  to: number
  put: string
}

function editAt(text: string, at: number, { quote, fix = '', cut }: Change): Edit {
  const end = at + quote.length
  if (!cut) return { from: at, to: end, put: fix }
  if (!fillsLine(text, at, end)) {
    // Of the spaces on either side of what goes, one is enough, and at a line's end none.
    if (text[at - 1] === ' ' && end === lineEnd(text, end)) return { from: at - 1, to: end, put: '' }
    const spare = text[end] === ' ' && /[ \n]/.test(text[at - 1] ?? '\n')
    return { from: at, to: spare ? end + 1 : end, put: '' }
  }
  let from = lineStart(text, at)
  let to = lineEnd(text, end)
  while (text[from - 1] === '\n') from--
  while (text[to] === '\n') to++
  return { from, to, put: from > 0 && to < text.length ? '\n\n' : '' }
}

/**
 * How far a change at its place looks ahead: to the next character, or past its line when it may take that out. Of what
 * stands twice only the first copy looks for the other, to the chapter's end.
 */
function looksTo(text: string, { at, quote, cut, kind }: Change) {
  let end = at + quote.length
  if (cut && kind === 'repeat' && !text.slice(0, at).includes(quote)) return text.length
  if (cut) end = lineEnd(text, end)
  while (cut && text[end] === '\n') end++
  return end
}

/** The text with edits made that are given from the last place to the first. */
function withEdits(text: string, edits: readonly Edit[]) {
  const parts: string[] = []
  let end = text.length
  for (const { from, to, put } of edits) {
    parts.push(text.slice(to, end), put)
    end = from
  }
  return text.slice(0, end) + parts.reverse().join('')
}

/** Each change by the accepted cut that takes its words out with all the rest. */
function inCuts<C extends Change>(text: string, changes: readonly C[]) {
  const endOf = ({ at, quote }: C) => at + quote.length
  const within = new Map<C, C>()
  let cut: C | undefined
  // Of those that begin at a place the longest comes first, and of two as long the cut.
  const order = (a: C, b: C) => a.at - b.at || b.quote.length - a.quote.length || Number(!!b.cut) - Number(!!a.cut)
  for (const change of [...changes].sort(order)) {
    if (!text.startsWith(change.quote, change.at)) continue
    const isSame = !!change.cut && change.quote === cut?.quote
    if (cut && endOf(change) <= endOf(cut) && !isSame) within.set(change, cut)
    else if (change.cut && standsAt(text, change.at, change)) cut = change
  }
  return within
}

/**
 * The changes of one chapter. Each is laid on the text as the ones before it left it; the text is only written anew
 * where a change looks at what an earlier one touched, or else a long book would be copied for every comma.
 */
function layOn<C extends Change>(chapter: ChapterText, changes: readonly C[], done: Set<C>) {
  let edits: Edit[] = []
  let gone: C | undefined
  // From the last place to the first, so that no change moves the places still to come.
  for (const change of [...changes].sort((a, b) => (b.at || 0) - (a.at || 0))) {
    // Two rules may cut the same words. What has moved to their place since is another copy.
    if (change.cut && gone?.at === change.at && gone.quote === change.quote) {
      done.add(change)
      continue
    }
    const untouched = edits[edits.length - 1]?.from ?? Number.POSITIVE_INFINITY
    const apart = looksTo(chapter.text, change) < untouched && standsAt(chapter.text, change.at, change)
    if (!apart) {
      chapter.text = withEdits(chapter.text, edits)
      edits = []
    }
    const at = apart ? change.at : placeOf(chapter.text, change)
    if (at < 0) continue
    edits.push(editAt(chapter.text, at, change))
    done.add(change)
    if (change.cut) gone = change
  }
  chapter.text = withEdits(chapter.text, edits)
}

/** A slip mended inside words that go would keep them: such words are no longer those that were to be cut. */
function putInChapter<C extends Change>(chapter: ChapterText, changes: readonly C[], done: Set<C>) {
  const within = inCuts(chapter.text, changes)
  layOn(
    chapter,
    changes.filter(change => !within.has(change)),
    done,
  )
  for (const [change, cut] of within) if (done.has(cut)) done.add(change)
}

/** Puts accepted changes into a book and tells which of them found their words. */
export function putIn<C extends Change>(
  chapters?: readonly Partial<ChapterText>[] | null,
  findings?: readonly C[] | null,
): { chapters: ChapterText[]; done: C[]; missed: C[] } {
  const result = chaptersOf(chapters)
  const done = new Set<C>()
  const changes = new Map<ChapterText, C[]>()
  for (const finding of findings ?? []) {
    const chapter = result[finding.chapter]
    if (chapter && finding.quote && (finding.cut || finding.fix)) gather(changes, chapter, finding)
  }
  for (const [chapter, list] of changes) putInChapter(chapter, list, done)
  const asked = [...changes.values()].flat()
  return { chapters: result, done: [...done], missed: asked.filter(change => !done.has(change)) }
}

/** `putIn` for callers that only tell how many changes were made and how many found their words gone. */
export function apply(chapters?: readonly Partial<ChapterText>[] | null, findings?: readonly Change[] | null) {
  const { chapters: changed, done, missed } = putIn(chapters, findings)
  return { chapters: changed, done: done.length, missed: missed.length }
}
