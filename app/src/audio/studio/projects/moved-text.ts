// A chapter that was cut in two in Write, two that were joined, a scene that stands in another chapter now: the audiobook
// follows with its own paragraphs, so that their recordings and the author's edits go along.

import { clamp } from '../../../common/values.ts'
import { sceneBreaks } from '../../book/cleanup/scenes.ts'
import { sentencesOf } from '../../book/project/merge-texts.ts'
import { moveParagraphs, moveText, type Stretch } from '../../book/project/move-paragraphs.ts'
import { matchTexts } from '../../book/project/quote-keys.ts'
import type { Chapter } from '../../book/project/records.ts'
import { splitParagraphs } from '../../book/speech/segment.ts'
import type { Book } from './book.ts'
import { ownText, type ReadChapter } from './written-chapters.ts'

const partsOf = (text: string) => sceneBreaks(splitParagraphs(text))

const lettersIn = (paragraphs: readonly string[]) => paragraphs.reduce((sum, { length }) => sum + length, 0)

/** Where each text stands that is there only once. */
function onlyOnes<Place>(texts: Iterable<readonly [text: string, place: Place]>) {
  const places = new Map<string, Place | null>()
  for (const [text, place] of texts) places.set(text, places.has(text) ? null : place)
  return (text: string) => places.get(text) ?? undefined
}

const sentenceTexts = (paragraph: string) => sentencesOf(paragraph).map(({ text }) => text)

/** The place in `now` at which the paragraph `at` of `was` begins, or what stands for it. */
function beginOf(at: number, was: readonly string[], now: readonly string[]) {
  if (!at) return 0
  const pairs = [[-1, -1], ...matchTexts(was, now), [was.length, now.length]] as const
  const next = pairs.findIndex(([n]) => n >= at)
  const [[from, ownFrom], [to, ownTo]] = [pairs[next - 1], pairs[next]]
  if (at === to) return ownTo
  // Where some were taken out, cut or added here, a sentence that stayed tells which is which.
  const between = now.slice(ownFrom + 1, ownTo).map(sentenceTexts)
  const holds = (start: number, end: number) => {
    const texts = new Set(was.slice(start, end).flatMap(sentenceTexts))
    return (sentences: readonly string[]) => sentences.some(text => texts.has(text))
  }
  const isAfter = between.findIndex(holds(at, to))
  const least = between.findLastIndex(holds(from + 1, at)) + 1
  const most = isAfter < 0 ? between.length : isAfter
  return ownFrom + 1 + clamp(at - from - 1, Math.min(least, most), most)
}

interface Home {
  read: ReadChapter
  /** Of the paragraph in it. */
  place: number
}

/** The stretches of a chapter that stand in other chapters now. What was reworded goes with what stands before it. */
function movedStretches(paragraphs: readonly string[], homes: readonly (Home | undefined)[], own?: ReadChapter) {
  const found: { stretch: Stretch; home: Home; isEnough: boolean }[] = []
  const reads = homes.map(home => home?.read)
  for (let n = 1; n < reads.length; n++) reads[n] ??= reads[n - 1]
  for (let n = reads.length - 2; n >= 0; n--) reads[n] ??= reads[n + 1]
  for (let from = 0; from < paragraphs.length; ) {
    const read = reads[from]
    let to = from + 1
    while (to < paragraphs.length && reads[to] === read) to++
    const known = [...homes.keys()].filter(n => n >= from && n < to && homes[n])
    const isEnough = 3 * lettersIn(known.map(n => paragraphs[n])) >= lettersIn(paragraphs.slice(from, to))
    // Where little tells it, what is known goes alone.
    const parts = isEnough ? [[from, to] as const] : known.map(n => [n, n + 1] as const)
    for (const stretch of read === own ? [] : parts) {
      const home = homes.slice(...stretch).find(each => each)
      if (home) found.push({ stretch, home, isEnough })
    }
    from = to
  }
  return found
}

interface Follow {
  book: Book
  read: readonly ReadChapter[]
  /** The audiobook's chapter for each one read. */
  matches: Map<ReadChapter, string>
  /** Whether it reads as it did when it was last taken: then nothing can have come to it. */
  isSame(chapter: ReadChapter): boolean
  /** Whether one that the audiobook lacks was never left out of it. */
  isNews(chapter: ReadChapter): boolean
  /** Makes the audiobook's chapter for one that it lacks, without words. */
  make(chapter: ReadChapter): Chapter
}

/** Answers the chapters that gave or got something, and those that have nothing left. */
export function followMoves({ book, read, matches, isSame, isNews, make }: Follow) {
  const changed = new Set<string>()
  const emptied = new Set<string>()
  const texts = new Map(read.map(chapter => [chapter, partsOf(chapter.text).paragraphs]))
  const places = Array.from(texts, ([read, paragraphs]) =>
    paragraphs.map((text, place): [string, Home] => [text, { read, place }]),
  ).flat()
  const own = book.data.chapters.flatMap(({ id }) => {
    const chapter = book.chapter(id)
    return typeof chapter.taken === 'string' ? [{ chapter, taken: partsOf(chapter.taken) }] : []
  })
  const ownerOf = onlyOnes(own.flatMap(each => each.taken.paragraphs.map(text => [text, each] as const)))
  const textHome = onlyOnes(places)
  // Of what was changed there too, one sentence tells where it is.
  const sentenceHome = onlyOnes(
    places.flatMap(([text, home]) =>
      ownerOf(text) ? [] : sentenceTexts(text).map(sentence => [sentence, home] as const),
    ),
  )
  const standing = new Set(places.map(([text]) => text))
  const homeOf = (text: string) =>
    standing.has(text)
      ? textHome(text)
      : sentenceTexts(text).reduce<Home | undefined>((found, each) => found ?? sentenceHome(each), undefined)
  const readOf = new Map(Array.from(matches, ([chapter, id]) => [id, chapter]))

  // A chapter of which most was cut has little in common with what it was.
  for (const [chapter, paragraphs] of texts) {
    const owner = matches.has(chapter) ? undefined : ownerOf(paragraphs.find(text => ownerOf(text)) ?? '')
    if (!owner || readOf.has(owner.chapter.id)) continue
    if (2 * lettersIn(paragraphs.filter(text => ownerOf(text) === owner)) <= lettersIn(paragraphs)) continue
    matches.set(chapter, owner.chapter.id)
    readOf.set(owner.chapter.id, chapter)
  }

  for (const source of own) {
    const { id } = source.chapter
    const { paragraphs } = source.taken
    const homes = paragraphs.map(text => (ownerOf(text) ? homeOf(text) : undefined))
    // From the end, so that the places before stay.
    for (const { stretch, home, isEnough } of movedStretches(paragraphs, homes, readOf.get(id)).reverse()) {
      const known = matches.get(home.read)
      let target = own.find(({ chapter }) => chapter.id === known)
      if (!known) {
        const isOurs = 3 * lettersIn(paragraphs.slice(...stretch)) > lettersIn(texts.get(home.read) ?? [])
        // With little of it there, the chapter may have been written anew.
        if (!isEnough || (!isNews(home.read) && !isOurs)) continue
        const made = make(home.read)
        target = { chapter: made, taken: { paragraphs: [], scenes: [] } }
        own.push(target)
        matches.set(home.read, made.id)
        readOf.set(made.id, home.read)
      }
      if (!target || isSame(home.read)) continue
      const before = texts.get(home.read)?.slice(0, home.place) ?? []
      const sentences = new Set(before.flatMap(sentenceTexts))
      const there = target.taken.paragraphs
      let at = there.findLastIndex(text => before.includes(text)) + 1
      // One that was cut or changed at the same time still stands before it.
      while (at < there.length && sentenceTexts(there[at]).some(text => sentences.has(text))) at++
      const mine = source.chapter.paragraphs
      const [begin, end] = stretch.map(place => beginOf(place, source.taken.paragraphs, mine))
      const moved = [begin, Math.max(begin, end)] as const
      const to = beginOf(at, target.taken.paragraphs, target.chapter.paragraphs)
      moveText(source.taken, stretch, target.taken, at)
      for (const { chapter, taken } of [source, target]) chapter.taken = ownText(taken)
      moveParagraphs(book, source.chapter, moved, target.chapter, to)
      for (const each of [id, target.chapter.id]) changed.add(each)
    }
    if (changed.has(id) && !source.chapter.paragraphs.length && !readOf.has(id)) emptied.add(id)
  }
  return { changed, emptied }
}
