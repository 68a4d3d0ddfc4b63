// Finds the title that a thing of the Library belongs to, or starts one for it.

import { PersonError, stackOf } from '../../../common/errors.ts'
import { asNumber, asText } from '../../../common/given.ts'
import { bookTag } from '../../../common/language/book-language.ts'
import type { BookRecord, PartSlot } from '../../../common/records/book-record.ts'
import type { LibraryKind } from '../../../common/records/library-item.ts'
import { inTime } from '../../../common/time.ts'
import { recordOf } from '../../../common/values.ts'
import type { Context } from '../../context.ts'
import { newId } from '../ids.ts'
import { idInKey } from '../title.ts'
import { clean, KEY, type Outline, SLOTS } from './clean.ts'
import { audiobookFacts, companions, coverProject, isCoverThere } from './companions.ts'
import type { RecordPatch } from './patch.ts'
import { holderAmong, type Shelf } from './shelf.ts'
import { titleLanguage } from './title-language.ts'
import { matching } from './value-rules.ts'

/** What the desk knows of the thing. */
export interface Seed {
  title?: string
  author?: string
  kind?: LibraryKind
  /** Of an audiobook: the id of the Write book that it was made from. */
  fromBook?: string
  /** Of a Write book: the Library key of an audiobook made from it. */
  audioOf?: string
}

export interface Found {
  ok: true
  rec: BookRecord
  created: boolean
}

type Parts = BookRecord['parts']

/** The title that is there, with what it is to take in; or the slots of a new one, in the order they were filled. */
type Place = { title: Outline; takes?: Parts } | { parts: Parts }

const BOOK_ID = /^\d{1,12}$/
const CHILDRENS = 'Children’s'
const READERS_MS = 8000
const NOT_NOW = 'One of your titles can’t be read just now. Try again in a moment.'

const slotOf = (key: string) => SLOTS.find(([, ws]) => key.startsWith(`${ws}:`))![0]

function titleFor(ctx: Context, titles: readonly Outline[], key: string, seed: Record<string, unknown>): Place {
  const holder = (thing: string) => holderAmong(titles, thing)
  const title = holder(key)
  if (title) return { title }

  const parts: Parts = {}
  const takeCoverOf = (thing: string) => {
    const cover = parts.cover ?? companions(ctx, thing).find(made => !holder(made))
    if (cover) parts.cover = cover
  }
  const slot = slotOf(key)
  takeCoverOf(key)
  parts[slot] = key

  const fromBook = asText(seed.fromBook)
  if (slot === 'audio' && BOOK_ID.test(fromBook)) {
    const book = `write:${fromBook}`
    const title = holder(book)
    if (title) return { title, takes: { audio: key } }
    parts.book = book
    takeCoverOf(book)
  }

  const audioOf = matching(seed.audioOf, KEY)
  if (slot === 'book' && audioOf.startsWith('audio:') && !holder(audioOf)) parts.audio = audioOf

  const link = slot === 'cover' ? coverProject(ctx, key)?.book : null
  const madeFor = link && matching(`${link.ws}:${link.id}`, KEY)
  if (madeFor) {
    const title = holder(madeFor)
    if (title) return isCoverThere(ctx, title.parts.cover) ? { title } : { title, takes: { cover: key } }
    parts[slotOf(madeFor)] = madeFor
  }
  return { parts }
}

function firstFacts(ctx: Context, slot: PartSlot, parts: Parts, seed: Record<string, unknown>): RecordPatch {
  const cover = coverProject(ctx, parts.cover)
  const audiobook = audiobookFacts(ctx, parts)
  const title = asText(seed.title) || cover?.title
  return {
    title,
    language: audiobook.language || titleLanguage(title),
    subtitle: cover?.subtitle,
    tagline: cover?.tagline,
    series: cover?.series,
    // Stores refuse a book whose cover has another name, such as a pen name that the account doesn't know.
    author: cover?.author.replace(/^by\s+/i, '') || audiobook.author || asText(seed.author),
    // The book check's notes tell the ending.
    premise: cover?.aboutFrom === 'notes' ? '' : cover?.about,
    parts,
    // Comics are drawn in colour, and no printer prints colour on cream.
    ...(parts.comic && { print: { paper: 'colour' } }),
    ...(cover?.genre === 'children' && { genre: CHILDRENS, audience: 'children' }),
    // All other pictures are the cover's, and who narrates is told by the audiobook: `seen-ai.ts` follows both.
    ai: {
      text: slot === 'book' ? 'generated' : '',
      images: slot === 'comic' ? 'generated' : '',
      unseen: ['text', 'images'],
    },
    copyrightYear: new Date().getFullYear(),
  }
}

/** Whom the book's brief names as its readers; nothing when that can't be had soon. */
async function readersOf(ctx: Context, bookId: string): Promise<unknown> {
  try {
    return await inTime(ctx.bookCheck.readers(bookId, { range: true }), READERS_MS)
  } catch {
    return undefined
  }
}

/** How many of its chapters are read for it. */
const ENOUGH = 8

/** The language of a Write book's own words; '' when that can't be had soon, or for English, of which there are two. */
async function languageOf({ audio }: Context, bookId: string) {
  try {
    const book = await inTime(audio.textBook(bookId, 1, ENOUGH), READERS_MS)
    const language = bookTag((book?.chapters ?? []).map(({ text }) => text))
    return language === 'en' ? '' : language
  } catch {
    return ''
  }
}

function forReaders({ audience, genre, language }: RecordPatch, readers: unknown): RecordPatch {
  const said = typeof readers === 'number' ? { max: readers } : recordOf(readers)
  const [min, max] = [asNumber(said.min), asNumber(said.max)]
  return {
    ...(!max && !!said.ya && !audience && { audience: 'ya' }),
    ...(said.english === 'uk' && !language && { language: 'en-GB' }),
    ...(max >= 3 &&
      max <= 12 && {
        audience: max <= 8 ? 'children' : 'middle',
        ageMax: max,
        ageMin: min < max ? min : 0,
        genre: genre || (max <= 8 ? CHILDRENS : ''),
      }),
  }
}

interface Keeper {
  shelf: Shelf
  /** Those among them that the desk lists. */
  shown(titles: Outline[]): Outline[]
  change(record: BookRecord, patch: RecordPatch): BookRecord
  changed(id: string): void
}

export async function forItem(ctx: Context, keeper: Keeper, asked: unknown, given: unknown): Promise<Found> {
  const key = matching(asked, KEY)
  if (!key) throw new PersonError('That can’t be published from here.')
  const seed = recordOf(given)

  function look() {
    const { titles, failures } = keeper.shelf.survey()
    const place = titleFor(ctx, keeper.shown(titles), key, seed)
    if ('title' in place || !failures.length) return place
    // The thing may be in the very record that can't be read: a new, empty title would take its place for good.
    ctx.logger.log('warn', 'publish', `A book record can’t be read: ${stackOf(failures[0])}`)
    throw new PersonError(NOT_NOW, { retry: true })
  }

  let place = look()
  let readers: unknown
  let language = ''
  const bookId = 'parts' in place ? idInKey(place.parts.book) : ''
  if (BOOK_ID.test(bookId)) {
    ;[readers, language] = await Promise.all([readersOf(ctx, bookId), languageOf(ctx, bookId)])
    // Another call may have started the title meanwhile.
    place = look()
  }
  if ('title' in place) {
    const title = keeper.shelf.read(place.title.id)
    if (!title) throw new PersonError(keeper.shelf.whyNot(place.title.id, NOT_NOW), { retry: true })
    const rec = place.takes ? keeper.change(title, { parts: place.takes }) : title
    return { ok: true, rec, created: false }
  }

  const facts = firstFacts(ctx, slotOf(key), place.parts, seed)
  facts.language = language || facts.language
  const rec = clean({ ...facts, ...forReaders(facts, readers), begun: true }, newId('r'))
  keeper.shelf.add(rec)
  keeper.changed(rec.id)
  ctx.logger.log('info', 'publish', `A book record was started (${Object.keys(place.parts).join(', ')}).`)
  return { ok: true, rec, created: true }
}
