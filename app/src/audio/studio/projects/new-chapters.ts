// An audiobook takes more from where its text came from: a book in Write, or a serial on the web.

import { messageOf, PersonError } from '../../../common/errors.ts'
import { recordOf, stringOf } from '../../../common/values.ts'
import { noticeChapter } from '../../book/cleanup/index.ts'
import { sha } from '../../book/project/project-files.ts'
import type { ChapterEntry } from '../../book/project/records.ts'
import { isBlocked } from '../../book/web/fetch.ts'
import { cleanChapters } from '../apart.ts'
import { finite } from '../checks.ts'
import type { StudioCore } from '../core.ts'
import { addJob } from '../recording/jobs.ts'
import { inSlices } from '../slices.ts'
import type { NewChapters, TakenChanges } from '../types.ts'
import type { Book } from './book.ts'
import { rulesIn } from './prepare.ts'
import {
  chapterNumber,
  MOST_CHAPTERS,
  readInWindow,
  readPages,
  tellImport,
  textBook,
  writtenBookId,
} from './reading.ts'
import { list, openBook } from './shelf.ts'
import { summaryOf } from './views.ts'

type Found = Pick<NewChapters, 'added' | 'edited' | 'notices' | 'pages'>

const OPENING = 160
/** A shorter opening may well be two chapters'. */
const TELLING_OPENING = 40
const NOT_TAKEN = { changed: false, added: 0, recorded: false }

const sourceOf = ({ data }: Book) => data.source ?? {}

const noteInSource = (book: Book, fields: Record<string, unknown>) => {
  book.data.source = { ...book.data.source, ...fields }
}

const noteText = (book: Book, cid: string, text: string) =>
  noteInSource(book, { texts: { ...recordOf(sourceOf(book).texts), [cid]: sha(text) } })

/** Chapters with their text cleaned as the book's were at its import. */
async function cleanedLike<Read extends { title: string; text: string }>(book: Book, chapters: readonly Read[]) {
  const cleaned = await cleanChapters(chapters, rulesIn(sourceOf(book).rules))
  return chapters.map((chapter, n) => ({ ...chapter, text: cleaned[n].text }))
}

const openingOf = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, '')
    .slice(0, OPENING)

async function openingsOf(book: Book) {
  const openings: string[] = []
  for await (const { paragraphs } of book.eachChapter()) openings.push(openingOf(paragraphs.join(' ')))
  return openings
}

/** Reads on from the book's last page. `known` counts the chapters at the start that the book has for sure. */
async function readOn(studio: StudioCore, book: Book) {
  const { url, last } = sourceOf(book)
  const from = stringOf(last) || stringOf(url)
  studio.importCancelled = false
  try {
    const read = await readPages(studio, from, { follow: true, noSplit: true, maxPages: MOST_CHAPTERS })
    return { read, known: last ? 1 : 0 }
  } catch (error) {
    if (!isBlocked(error) || !studio.openReader) throw error
    tellImport(
      studio,
      'This site turns apps away. The reading window reads on from the last chapter; answer the site’s check there if it asks, then press Done.',
    )
    return { read: await readInWindow(studio, from, true), known: 0 }
  }
}

async function fromWeb(studio: StudioCore, book: Book): Promise<Found> {
  const { read, known } = await readOn(studio, book)
  const chapters = read.chapters.slice(known)
  const notices = new Set(chapters.filter(({ title, text }) => noticeChapter(title, text)))
  const story = await cleanedLike(
    book,
    chapters.filter(chapter => !notices.has(chapter)),
  )
  const openings = new Set((await openingsOf(book)).filter(opening => opening.length >= TELLING_OPENING))
  const added: Found['added'] = []
  for await (const chapter of inSlices(story)) {
    const opening = openingOf(chapter.text)
    if (!opening || openings.has(opening)) continue
    openings.add(opening)
    const { id, title } = book.addChapter(chapter.title, chapter.text)
    added.push({ id, title })
  }
  const { last, pages } = sourceOf(book)
  noteInSource(book, {
    last: (read.source.kind === 'url' && read.source.last) || last,
    pages: (finite(pages) ?? 0) + added.length,
  })
  return { added, edited: [], notices: Array.from(notices, ({ title }) => title), pages: read.chapters.length }
}

/** The things whose title no other one has, by that title. */
function byOwnTitle<Titled extends { title: string }>(all: readonly Titled[]) {
  const titled = new Map<string, Titled | null>()
  for (const each of all) {
    const title = each.title.toLowerCase().replace(/\s+/g, ' ').trim()
    titled.set(title, titled.has(title) || !title ? null : each)
  }
  return titled
}

/**
 * The audiobook's chapter for each chapter read, where that is sure: by a title that is one of its kind on both sides,
 * else by its place in two lists of one length. `added` counts the audiobook's chapters that came after those read.
 */
export function matchChapters<Read extends { title: string }>(
  read: readonly Read[],
  own: readonly ChapterEntry[],
  added: number,
) {
  const ours = byOwnTitle(own.slice(0, own.length - added))
  const matches = new Map<Read, string>()
  for (const [title, chapter] of byOwnTitle(read)) {
    const entry = ours.get(title)
    if (chapter && entry) matches.set(chapter, entry.id)
  }
  if (added || read.length !== own.length) return matches
  // Places say nothing once a title shows that a chapter was moved.
  if (read.some((chapter, n) => (matches.get(chapter) ?? own[n].id) !== own[n].id)) return matches
  return new Map(read.map((chapter, n) => [chapter, own[n].id]))
}

/** `sync`: a text that was never compared is taken too. Otherwise that could undo a sentence fixed in the audiobook. */
async function takeChanges(studio: StudioCore, book: Book, last: number, found: Found, sync: boolean) {
  const { chapters } = await textBook(studio, sourceOf(book).id, 1, last)
  const read = await cleanedLike(
    book,
    chapters.filter(({ n }) => n <= last),
  )
  for await (const [{ text }, cid] of inSlices(matchChapters(read, book.data.chapters, found.added.length))) {
    const before = recordOf(sourceOf(book).texts)[cid]
    if (!text || !book.has(cid) || before === sha(text)) continue
    const { changed, added, recorded } = before || sync ? book.replaceText(cid, text) : NOT_TAKEN
    noteText(book, cid, text)
    if (changed) found.edited.push({ id: cid, title: book.titleOf(cid), lines: added })
    if (recorded && added) addJob(studio, book, cid)
  }
}

async function fromWrite(studio: StudioCore, book: Book, sync: boolean): Promise<Found> {
  const last = chapterNumber(sourceOf(book).last)
  const { chapters } = await textBook(studio, sourceOf(book).id, last + 1, last + MOST_CHAPTERS)
  const found: Found = { added: [], edited: [], notices: [], pages: chapters.length }
  const fresh = await cleanedLike(
    book,
    chapters.filter(({ n }) => !n || n > last),
  )
  // Without numbers the library gives the whole book each time.
  const openings = new Set(fresh.some(({ n }) => !n) ? await openingsOf(book) : [])
  for await (const { n, title, text } of inSlices(fresh)) {
    if (text && (n || !openings.has(openingOf(text)))) {
      const chapter = book.addChapter(title, text)
      noteText(book, chapter.id, text)
      found.added.push({ id: chapter.id, title: chapter.title })
    }
    // With each chapter: whoever saves the book next saves the two together.
    noteInSource(book, { last: Math.max(n, chapterNumber(sourceOf(book).last)) })
  }
  try {
    if (last) await takeChanges(studio, book, last, found, sync)
  } catch (error) {
    studio.logger.log('warn', 'audio', `Changed chapters not read: ${messageOf(error)}`)
  }
  if (found.edited.length) {
    const told = `${found.edited.length} chapter(s) changed in the book taken into the audiobook`
    studio.logger.log('info', 'audio', `${told} (${sentencesIn(found)} sentences to record)`)
  }
  return found
}

const sentencesIn = ({ edited }: Found) => edited.reduce((sum, { lines }) => sum + lines, 0)

/** Checks of one book run one after another: two at once would add the same chapters. */
const check = (studio: StudioCore, book: Book, take: () => Promise<Found>) =>
  studio.inTurn(`source ${book.id}`, async (): Promise<NewChapters> => {
    await book.readAll()
    const found = await take()
    const checked = Date.now()
    noteInSource(book, { checked })
    book.save()
    const summary = summaryOf(studio, await book.readAll())
    return { ...found, checked, cast: book.data.settings.mode === 'cast', summary }
  })

export async function checkNewChapters(studio: StudioCore, pid: unknown) {
  const book = openBook(studio, pid)
  const { kind, id, url } = sourceOf(book)
  if (kind === 'xandrel-text' && id) return check(studio, book, () => fromWrite(studio, book, false))
  if (kind === 'url' && url) return check(studio, book, () => fromWeb(studio, book))
  throw new PersonError(
    'Only a book made from a web page or from a book you wrote in Write can be checked for new chapters.',
  )
}

/** Changes were saved into a written book: every audiobook made from it takes them. */
export async function bookChanged(studio: StudioCore, writtenId: unknown) {
  const taken: TakenChanges[] = []
  for (const { id, title, fromBook } of list(studio)) {
    if (!fromBook || fromBook !== writtenBookId(writtenId)) continue
    try {
      const book = openBook(studio, id)
      const found = await check(studio, book, () => fromWrite(studio, book, true))
      const counts = { added: found.added.length, edited: found.edited.length, sentences: sentencesIn(found) }
      taken.push({ pid: id, title, ...counts })
    } catch (error) {
      studio.logger.log('warn', 'audio', `The audiobook “${title}” didn’t take the book’s changes: ${messageOf(error)}`)
    }
  }
  return taken
}
