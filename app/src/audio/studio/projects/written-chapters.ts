// Which chapter of a book in Write is which chapter of its audiobook. They are known by their words: a prologue, a new
// title or a moved chapter changes their numbers, not them.

import { copiedBeginnings, joinedLines } from '../../../common/language/typed-lines.ts'
import { type KnownChapter, placesNow, wordSig } from '../../../common/records/same-chapters.ts'
import { listOf, recordOf, stringOf } from '../../../common/values.ts'
import { sceneBreaks } from '../../book/cleanup/scenes.ts'
import { mergeParagraphs } from '../../book/project/merge-texts.ts'
import { sha } from '../../book/project/project-files.ts'
import type { Chapter } from '../../book/project/records.ts'
import { splitParagraphs } from '../../book/speech/segment.ts'

export interface ReadChapter {
  /** 0 where the library numbers none. */
  n: number
  title: string
  /** Cleaned for listening. */
  text: string
  /** As it was read. */
  written: string
  known: KnownText
  sketch: KnownChapter
}

/** A chapter of the audiobook. */
export interface OwnChapter {
  id: string
  known: KnownText
  /** Not when its author joined or cut chapters for listening. */
  isWhole: boolean
}

const SCENE = '* * *'
/** So much of a chapter's wording is kept of those that the audiobook has seen. */
const SKETCH = 24

const lettersOf = (text: string) => text.toLowerCase().replace(/[^\p{L}\p{M}\p{N}]+/gu, '')

interface KnownText extends KnownChapter {
  letters: string
}

export function knownBy(title: string, text: string): KnownText {
  const letters = lettersOf(text)
  return { title, hash: sha(letters), sig: wordSig(text), letters }
}

/** What a chapter is known by that the audiobook took or left out, small enough for the book's record. */
export function sketchOf({ title, text }: { title: string; text: string }): KnownChapter {
  const { hash, sig } = knownBy(title, text)
  return { title, hash, sig: sig.toSorted().slice(0, SKETCH) }
}

/** Whether a chapter's wording stood in one that was seen before, as when that was cut in two since. */
export function isPartOf({ sig }: KnownChapter, seen: KnownChapter) {
  const held = new Set(seen.sig)
  // A full sketch holds the first entries alone.
  const last = seen.sig.length < SKETCH ? null : seen.sig[SKETCH - 1]
  const within = sig.filter(entry => last === null || entry <= last)
  return within.length > 2 && 2 * within.filter(entry => held.has(entry)).length > within.length
}

/** Whether a chapter of the audiobook stands in one of the book's, as when that was cut in two at its import. */
export const isWithin = ({ known }: OwnChapter, read: readonly ReadChapter[]) =>
  read.some(chapter => chapter.known.letters.includes(known.letters) || isPartOf(known, chapter.sketch))

/** Those that an audiobook of these chapters has not, neither whole nor as a part of one. */
export function leftOutOf(sketches: readonly KnownChapter[], own: readonly OwnChapter[]) {
  const left = new Map<string, number>()
  for (const { known } of own) left.set(known.hash, (left.get(known.hash) ?? 0) + 1)
  let held: Set<string>[] | undefined
  return sketches.filter(({ hash, sig }) => {
    const same = left.get(hash)
    if (same !== undefined) {
      // Of two that say the same, one may have been left out.
      left.set(hash, same - 1)
      return same < 1
    }
    held ??= own.flatMap(({ known, isWhole }) => (isWhole ? new Set(known.sig) : []))
    return sig.length < 3 || !held.some(entries => 2 * sig.filter(entry => entries.has(entry)).length > sig.length)
  })
}

/** The sketches in a book's record; null for an audiobook from before there were any. */
export const sketchesIn = (seen: unknown): KnownChapter[] | null =>
  Array.isArray(seen)
    ? seen.map(recordOf).map(({ title, hash, sig }) => ({
        title: stringOf(title),
        hash: stringOf(hash),
        sig: listOf(sig).map(stringOf),
      }))
    : null

export const ownText = ({ paragraphs, scenes = [] }: Pick<Chapter, 'paragraphs' | 'scenes'>) =>
  paragraphs.flatMap((text, n) => (scenes.includes(n) ? [SCENE, text] : text)).join('\n\n')

const marked = (text: string) => splitParagraphs(ownText(sceneBreaks(splitParagraphs(text))))

/** Whether the author changed a chapter in the audiobook since `taken`. */
export const hasOwnWords = (chapter: Chapter, taken: string) =>
  marked(ownText(chapter)).join('\n\n') !== marked(taken).join('\n\n')

/** The audiobook's text with the changes that were made in Write since `taken`. */
export const withChanges = (chapter: Chapter, taken: string, text: string) =>
  mergeParagraphs(marked(taken), marked(ownText(chapter)), marked(text)).join('\n\n')

const sizeOf = (text: string) => text.replace(/\s/g, '').length

/**
 * The text of a chapter, with its paragraphs parted as the audiobook took them: of a text copied out of a page, older
 * versions read each line by itself. What they recorded stays until its paragraph changes.
 */
export function partedAs(chapter: Chapter, { text, written }: ReadChapter) {
  if (!copiedBeginnings(written.split('\n'))) return text
  const lines = splitParagraphs(chapter.taken ?? ownText(chapter))
  const sizes = lines.map(sizeOf)
  const known = new Set(lines)
  const linesOf = (paragraph: string) => {
    const size = sizeOf(paragraph)
    for (const [from, line] of lines.entries()) {
      if (!paragraph.startsWith(line)) continue
      let [to, sum] = [from, 0]
      while (to < lines.length && sum < size) sum += sizes[to++]
      const own = lines.slice(from, to)
      if (sum === size && joinedLines(own) === paragraph) return own
    }
    return paragraph
  }
  return splitParagraphs(text)
    .flatMap(paragraph => (known.has(paragraph) ? paragraph : linesOf(paragraph)))
    .join('\n\n')
}

/** Letters; the usual sample of a shorter chapter's wording holds next to nothing. */
const SHORT = 3000
const RUN = 5
/** "Day 2" and "Day 4" may differ in little but their titles. */
const LEAST_ALIKE = { sameTitle: 0.25, otherTitle: 0.7 }
const MOST_PAIRS = 10_000

const runsIn = ({ letters }: KnownText) =>
  new Set(Array.from({ length: Math.max(0, letters.length - RUN + 1) }, (_, n) => letters.slice(n, n + RUN)))

/** Short chapters, by all of their letters: the most alike first. */
function matchShort(read: readonly ReadChapter[], own: readonly OwnChapter[]) {
  const short = <Item extends { known: KnownText }>(items: readonly Item[]) =>
    items.filter(({ known }) => known.letters.length < SHORT).map(item => ({ item, runs: runsIn(item.known) }))
  const [mine, there] = [short(own), short(read)]
  if (mine.length * there.length > MOST_PAIRS) return []
  const pairs = mine.flatMap(({ item: chapter, runs }) =>
    there.flatMap(({ item: place, runs: now }) => {
      const share = [...runs].filter(run => now.has(run)).length / Math.max(runs.size, now.size, 1)
      const isSame = chapter.known.title === place.known.title
      return share >= LEAST_ALIKE[isSame ? 'sameTitle' : 'otherTitle'] ? { chapter, place, share } : []
    }),
  )
  const taken = new Set<unknown>()
  return pairs
    .sort((a, b) => b.share - a.share)
    .filter(({ chapter, place }) => !taken.has(chapter) && !taken.has(place) && taken.add(chapter).add(place))
}

/** More chapters that say the same are no prologue that comes again, and each would be compared with each. */
const MOST_SAME = 30

function byHash(chapters: readonly { known: KnownText }[]) {
  const places = new Map<string, number[]>()
  for (const [at, { known }] of chapters.entries()) places.set(known.hash, [...(places.get(known.hash) ?? []), at])
  return places
}

/**
 * Where one of several chapters that say the same came or went, their neighbours and titles tell which: of a prologue that
 * comes again at the end, either may have been taken out.
 */
function tellSame(places: number[], own: readonly OwnChapter[], read: readonly ReadChapter[]) {
  const before = [...places, read.length]
  const standing = byHash(read)
  for (const [hash, all] of byHash(own)) {
    const same = standing.get(hash) ?? []
    if (all.length === same.length || Math.max(all.length, same.length) > MOST_SAME) continue
    const mine = all.filter(at => before[at] < 0 || same.includes(before[at]))
    const there = same.filter(place => mine.includes(before.indexOf(place)) || !before.includes(place))
    const pairs = mine.flatMap(at =>
      there.map(place => {
        const signs = [
          (before[at - 1] ?? -1) === place - 1,
          before[at + 1] === place + 1,
          own[at].known.title === read[place].known.title,
        ]
        return { at, place, signs: signs.filter(Boolean).length }
      }),
    )
    for (const at of mine) places[at] = -1
    for (const { at, place } of pairs.sort((a, b) => b.signs - a.signs))
      if (places[at] < 0 && !places.includes(place)) places[at] = place
  }
}

/** The audiobook's chapter for each chapter read, by its words. `isGone`: it was no longer there the last time. */
export function matchChapters(
  read: readonly ReadChapter[],
  own: readonly OwnChapter[],
  isGone: (id: string) => boolean,
) {
  const places = placesNow(
    own.map(({ known }) => known),
    read.map(({ known }) => known),
  )
  tellSame(places, own, read)
  const matches = new Map(places.flatMap((place, at) => (place < 0 ? [] : [[read[place], own[at].id] as const])))
  const left = own.filter(({ id }, at) => places[at] < 0 && !isGone(id))
  const unknown = read.filter(chapter => !matches.has(chapter))
  for (const { chapter, place } of matchShort(unknown, left)) matches.set(place, chapter.id)
  return matches
}

/**
 * Adds to the matches the chapters that were written anew, by their neighbours. `read` is the whole book; those `seen`
 * before were left out of the audiobook.
 */
export function matchNeighbours(
  matches: Map<ReadChapter, string>,
  read: readonly ReadChapter[],
  own: readonly OwnChapter[],
  seen: ReadonlySet<ReadChapter>,
) {
  const matched = new Set(matches.values())
  const known = read.flatMap((chapter, place) => {
    const at = own.findIndex(({ id }) => id === matches.get(chapter))
    return at < 0 ? [] : [[place, at] as const]
  })
  let [from, ownFrom] = [0, 0]
  for (const [to, ownTo] of [...known, [read.length, own.length] as const]) {
    // Nothing came or went between two chapters that are known.
    const isOpen =
      read.slice(from, to).every(chapter => !matches.has(chapter) && !seen.has(chapter)) &&
      own.slice(ownFrom, ownTo).every(({ id }) => !matched.has(id))
    const fits = isOpen && to - from === ownTo - ownFrom
    for (let n = 0; fits && n < to - from; n++) matches.set(read[from + n], own[ownFrom + n].id)
    ;[from, ownFrom] = [to + 1, ownTo + 1]
  }
}
