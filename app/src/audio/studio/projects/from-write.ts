// An audiobook takes what is new in the book in Write that it was made from. What the author changed in the audiobook
// itself stays.

import { messageOf } from '../../../common/errors.ts'
import { type KnownChapter, placesNow } from '../../../common/same-chapters.ts'
import { listOf, recordOf, stringOf } from '../../../common/values.ts'
import { sha } from '../../book/project/project-files.ts'
import { bringRecorded, bringSpeakers } from '../../book/project/recorded-elsewhere.ts'
import type { Chapter } from '../../book/project/records.ts'
import { isToRecord } from '../../book/project/to-record.ts'
import type { StudioCore } from '../core.ts'
import { addJob } from '../recording/jobs.ts'
import { inSlices } from '../slices.ts'
import type { Book } from './book.ts'
import { doubledAmong } from './doubled-chapters.ts'
import { takeOutChapter } from './edits.ts'
import { followMoves } from './moved-text.ts'
import { takeTitles } from './new-titles.ts'
import { chapterNumber, MOST_CHAPTERS, textBook } from './reading.ts'
import { snapshot } from './snapshots.ts'
import { cleanedLike, type Found, noteInSource, sourceOf, takenEarlier } from './source.ts'
import {
  hasOwnWords,
  isPartOf,
  isWithin,
  knownBy,
  leftOutOf,
  matchChapters,
  matchNeighbours,
  type OwnChapter,
  ownText,
  type ReadChapter,
  sketchesIn,
  sketchOf,
  takenNow,
  withChanges,
} from './written-chapters.ts'

interface Check {
  studio: StudioCore
  book: Book
  found: Found
  /** A text that was never compared is taken too. */
  sync: boolean
  /** Chapters with nothing left of what they said before. */
  anew: ReadonlySet<ReadChapter>
  /** Keeps the book's state once, before words of the author's own might go. */
  keepState(): Promise<unknown>
}

const notedOf = (book: Book, cid: string) => stringOf(recordOf(sourceOf(book).texts)[cid])

/** Notes a text as compared. `taken` is what the audiobook's chapter has taken of it, when that changes. */
function noteText(book: Book, chapter: Chapter, text: string, taken = chapter.taken?.text) {
  const noted = sha(text)
  noteInSource(book, { texts: { ...recordOf(sourceOf(book).texts), [chapter.id]: noted } })
  if (chapter.taken === null || taken === undefined) return
  if (chapter.taken?.text === taken && chapter.taken.noted === noted) return
  chapter.taken = { text: taken, noted }
  book.saveChapter(chapter)
}

/** What the chapter took last. An earlier version of the suite may have taken more since it was kept. */
function lastTaken({ taken }: Chapter, before: string) {
  return taken && taken.noted === before ? taken.text : null
}

async function takeChange({ studio, book, found, sync, anew, keepState }: Check, cid: string, read: ReadChapter) {
  const { text } = read
  const before = notedOf(book, cid)
  let chapter = book.chapter(cid)
  const isNews = before !== sha(text)
  const earlier = isNews && before ? await takenEarlier(book, read) : ''
  if (!isNews || (before && before === sha(earlier))) {
    // The rules may have changed since, but not the book.
    return noteText(book, chapter, text, lastTaken(chapter, before) ?? (earlier || text))
  }
  if (chapter.taken === null) return noteText(book, chapter, text)
  // Else a check could undo a sentence that was fixed in the audiobook before its text was ever compared.
  if (!before && !sync) {
    const base = lastTaken(chapter, before)
    if (base === null || base === text || base === (await takenEarlier(book, read)))
      return noteText(book, chapter, text)
    // What changed since it was brought in is news to the next check.
    found.waiting = [...(found.waiting ?? []), book.titleOf(cid)]
    return noteText(book, chapter, base)
  }

  const own = ownText(chapter)
  let base = lastTaken(chapter, before) ?? (before === sha(own) ? own : null)
  // Words of the author's own would stand between others that they don't belong to.
  if (base !== null && anew.has(read) && hasOwnWords(chapter, base)) base = null
  if (base === null) {
    await keepState()
    if (!book.has(cid)) return
    chapter = book.chapter(cid)
  }
  const known = new Set(chapter.lines.map(({ id }) => id))
  const { changed, recorded } = book.replaceText(cid, base === null ? text : withChanges(chapter, base, text))
  noteText(book, chapter, text, text)
  if (changed) bringRecorded(book, chapter, known)
  const added = chapter.lines.filter(line => !known.has(line.id) && isToRecord(line)).length
  const told = found.edited.find(({ id }) => id === cid)
  if (told) told.lines += added
  else if (changed) found.edited.push({ id: cid, title: book.titleOf(cid), lines: added })
  if (recorded && added) addJob(studio, book, cid)
}

/** The chapters of the audiobook that came from Write, not from its author's hand. */
async function chaptersFromWrite(book: Book, hasSeen: boolean) {
  const own: OwnChapter[] = []
  const gone = listOf(sourceOf(book).gone)
  for await (const { id, title, taken, paragraphs } of book.eachChapter())
    if (!hasSeen || taken !== undefined || notedOf(book, id))
      own.push({
        id,
        known: knownBy(gone.includes(id) ? '' : title, taken?.text ?? paragraphs.join(' ')),
        isWhole: taken !== null,
      })
  return own
}

/** The chapters that were seen before in about the same words. */
function knownIn(seen: readonly KnownChapter[], read: readonly ReadChapter[]) {
  const untitled = (chapter: KnownChapter) => ({ ...chapter, title: '' })
  const places = placesNow(
    seen.map(untitled),
    read.map(({ sketch }) => untitled(sketch)),
  )
  return new Set(places.map(place => read[place]))
}

/** Whether a chapter that the audiobook lacks is news, and not one that was left out of it. */
function newsIn(
  book: Book,
  sketches: readonly KnownChapter[] | null,
  read: readonly ReadChapter[],
  has: (chapter: ReadChapter) => boolean,
) {
  const { from, last } = sourceOf(book)
  if (!sketches) return ({ n }: ReadChapter) => !n || n > chapterNumber(last)
  const known = new Set(
    placesNow(
      sketches,
      read.map(({ sketch }) => sketch),
    ).map(place => read[place]),
  )
  // Of a book that was taken from its fifth chapter on, what stands before stays out.
  const start = chapterNumber(from) > 1 ? read.findIndex(chapter => known.has(chapter) || has(chapter)) : 0
  const wasSeen = (chapter: ReadChapter) =>
    known.has(chapter) || sketches.some(sketch => isPartOf(chapter.sketch, sketch))
  return (chapter: ReadChapter) => start >= 0 && read.indexOf(chapter) >= start && !wasSeen(chapter)
}

/** The chapters read, and what was left out before and isn't among them: it may come back, but another may have its title. */
function seenNow(seen: readonly KnownChapter[], read: readonly ReadChapter[]) {
  const now = read.map(({ sketch }) => sketch)
  const places = placesNow(seen, now)
  return [...now, ...seen.flatMap((chapter, at) => (places[at] < 0 ? { ...chapter, title: '' } : []))]
}

/** What moved between chapters is noted with them, and a chapter that has nothing left goes. */
function settleMoved(
  studio: StudioCore,
  book: Book,
  { changed, emptied }: ReturnType<typeof followMoves>,
  found: Found,
) {
  const waited = studio.recorder.jobs.some(({ pid, cid }) => pid === book.id && changed.has(cid))
  for (const { id } of found.added) {
    const made = book.chapter(id)
    noteText(book, made, made.taken?.text ?? '', made.taken?.text)
  }
  if (changed.size) book.save()
  for (const cid of emptied) takeOutChapter(studio, book, cid)
  for (const cid of changed)
    if (book.has(cid)) {
      if (found.added.every(({ id }) => id !== cid)) found.edited.push({ id: cid, title: book.titleOf(cid), lines: 0 })
      if (waited) addJob(studio, book, cid)
    }
}

export async function fromWrite(studio: StudioCore, book: Book, sync: boolean): Promise<Found> {
  const { id, last: lastTakenNumber, seen } = sourceOf(book)
  const last = chapterNumber(lastTakenNumber)
  const notRead = (error: unknown) =>
    studio.logger.log('warn', 'audio', `Changed chapters not read: ${messageOf(error)}`)
  const { chapters: after } = await textBook(studio, id, last + 1, last + MOST_CHAPTERS)
  const before = last ? await textBook(studio, id, 1, last).catch(notRead) : { chapters: [] }
  const cleaned = await cleanedLike(book, [
    ...(before?.chapters ?? []).filter(({ n }) => n <= last),
    ...after.filter(({ n }) => !n || n > last),
  ])
  const read: ReadChapter[] = []
  for await (const chapter of inSlices(cleaned)) {
    const { title, text, written } = chapter
    if (text) read.push({ ...chapter, known: knownBy(title, text), sketch: sketchOf({ title, text: written }) })
  }

  const own = await chaptersFromWrite(book, !!sketchesIn(seen))
  const gone = listOf(sourceOf(book).gone)
  const matches = matchChapters(read, own, id => gone.includes(id))
  const sketches = sketchesIn(seen)
  const leftOut = sketches && leftOutOf(sketches, own)
  const isNews = newsIn(book, leftOut, read, chapter => matches.has(chapter))
  // One from before this was noted may lose the half of a chapter that was cut in two.
  const had = sketches ? [] : read.filter(({ known }) => own.some(each => each.known.letters.includes(known.letters)))
  const found: Found = { added: [], edited: [], notices: [], pages: after.length }
  const add = (chapter: ReadChapter, text: string) => {
    const next = read.slice(read.indexOf(chapter) + 1).flatMap(each => matches.get(each) ?? [])
    const at = book.data.chapters.findIndex(entry => next.includes(entry.id))
    const made = book.addChapter(chapter.title, text, at < 0 ? undefined : at, { taken: takenNow(text, sha(text)) })
    noteText(book, made, text)
    if (text) {
      bringSpeakers(book, made)
      bringRecorded(book, made)
    }
    found.added.push({ id: made.id, title: made.title })
    return made
  }
  let anew = new Set<ReadChapter>()
  if (before) {
    const isTied = (chapter: Chapter) => lastTaken(chapter, notedOf(book, chapter.id)) !== null
    const make = (chapter: ReadChapter) => {
      const made = add(chapter, '')
      // Words must never lie in a chapter that the book doesn't list yet.
      book.save()
      return made
    }
    const isSame = (chapter: ReadChapter) => notedOf(book, matches.get(chapter) ?? '') === sha(chapter.text)
    const moved = followMoves({ book, read, matches, isTied, isSame, isNews, make })
    settleMoved(studio, book, moved, found)
    const there = own.filter(({ id }) => book.has(id) && !gone.includes(id))
    const alike = new Set(matches.keys())
    matchNeighbours(matches, read, there, knownIn(leftOut ?? [], read))
    anew = new Set([...matches.keys()].filter(chapter => !alike.has(chapter)))
    const matched = new Set(matches.values())
    // What moved out of a chapter that is gone is news to it, should it come back as it was.
    for (const cid of moved.changed)
      if (book.has(cid) && !matched.has(cid)) {
        const left = book.chapter(cid)
        const text = left.taken?.text ?? ''
        noteText(book, left, text, text)
      }
    const away = own.filter(({ id }) => book.has(id) && !matched.has(id))
    noteInSource(book, { gone: away.map(({ id }) => id) })
    found.withdrawn = away.filter(chapter => !isWithin(chapter, read)).map(({ id }) => book.titleOf(id))
  }
  for (const id of before ? takeTitles(book, sketches ?? [], read, matches) : []) {
    const told = found.edited.find(each => each.id === id)
    if (told) told.title = book.titleOf(id)
    else found.edited.push({ id, title: book.titleOf(id), lines: 0 })
  }
  let kept: Promise<unknown> | undefined
  const keepState = () => (kept ??= snapshot(studio, book.id, 'Before the changes from Write'))
  const check: Check = { studio, book, found, sync, anew, keepState }
  const doubled = doubledAmong(book, before ? listOf(sourceOf(book).gone).map(stringOf) : [])
  await doubled.look()

  for await (const chapter of inSlices(read)) {
    const { n, text } = chapter
    const cid = matches.get(chapter)
    if (!cid && isNews(chapter)) add(chapter, text)
    // With each chapter: whoever saves the book next saves the two together.
    noteInSource(book, { last: Math.max(n, chapterNumber(sourceOf(book).last)) })
    if (cid && book.has(cid)) await takeChange(check, cid, chapter).catch(notRead)
  }
  noteInSource(book, { last: Math.max(chapterNumber(sourceOf(book).last), ...after.map(({ n }) => n)) })
  if (had.length) {
    const now = await chaptersFromWrite(book, false)
    for (const chapter of had)
      if (!now.some(({ known }) => known.letters.includes(chapter.known.letters))) add(chapter, chapter.text)
  }
  await doubled.look()
  const stayed = doubled.remove(studio).map(cid => book.titleOf(cid))
  found.withdrawn = [...new Set([...(found.withdrawn ?? []), ...stayed])]
  // Without the whole book nobody could tell next time what an older audiobook had left out.
  if (before || seen) {
    const away = listOf(sourceOf(book).gone)
    // A chapter that goes on in other words may have its old ones back.
    const living = own.filter(({ id }) => !book.has(id) || !away.includes(id))
    noteInSource(book, { seen: seenNow(leftOutOf(sketches ?? [], living), read) })
  }

  if (found.edited.length) {
    const sentences = found.edited.reduce((sum, { lines }) => sum + lines, 0)
    const told = `${found.edited.length} chapter(s) changed in the book taken into the audiobook`
    studio.logger.log('info', 'audio', `${told} (${sentences} sentences to record)`)
  }
  return found
}
