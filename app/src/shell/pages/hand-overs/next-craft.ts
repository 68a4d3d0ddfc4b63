// Opening the cover maker, the audiobook studio or the manga studio for a book.

import type { LibraryKind } from '../../../common/records/library-item.ts'
import type { BookRef, Route } from '../../../common/records/route.ts'
import type { CoverRow, CoverSeed } from '../../../main/covers/types.ts'
import { chooseOne } from '../../kit/choose.ts'
import { QF } from '../../lib.ts'
import { isSiteId } from './on-screen.ts'
import { type Book, clipped, isSame } from './things.ts'

const FORMATS = [
  { format: 'manga', icon: 'book-image', title: 'Manga', sub: 'Full colour, read right to left' },
  { format: 'comic', icon: 'speech-bubble', title: 'Comic', sub: 'Full colour, read left to right' },
  { format: 'webtoon', icon: 'gallery-horizontal-end', title: 'Webtoon', sub: 'Colour, one long scroll for phones' },
]

/** The newest first; none when they can't be read. */
export async function coverRows(): Promise<CoverRow[]> {
  const rows = await QF.call('covers.list').catch(() => null)
  return Array.isArray(rows) ? rows : []
}

/** What its studio says of it, and of a Write book what the book check has learnt. */
async function knownOf({ ws, id }: BookRef): Promise<CoverSeed> {
  if (ws === 'manga') return { genre: 'manga' }
  if (ws === 'audio') return {}
  const known = await QF.call('bookcheck.coverSeed', id).catch(() => null)
  if (!known?.ok) return {}
  const { genre, about, form } = known
  return { ...(genre && { genre }), ...(about && { about, aboutFrom: 'notes' }), ...(form && { form }) }
}

/** A second press while a cover is being started would start another. */
let findingCover = false

/** Back leads to where the person is, unless to a place that they would have come from. */
export async function coverForBook(given: BookRef | null | undefined, back?: Route) {
  if (!given || findingCover) return
  const { ws, title } = given
  const book: BookRef = { ws, id: String(given.id), title }
  findingCover = true
  const stays = QF.stays()
  try {
    const rows = await coverRows()
    const made = rows.find(row => isSame(row.book, book)) ?? rows.find(row => row.also?.some(one => isSame(one, book)))
    if (!stays()) return
    if (made) return QF.go({ page: 'cover', id: made.id, back })
    const known = await knownOf(book)
    if (!stays()) return
    await QF.startCover({ title: book.title, book, ...known, ...(book.ws === 'audio' && { size: 'square' }) }, { back })
  } finally {
    findingCover = false
  }
}

export async function audiobookOfBook(book: Book | null | undefined) {
  if (!book) return
  const stays = QF.stays()
  const made = await QF.audiobookMadeFrom(book.id).catch(() => null)
  if (stays()) QF.open('audio', made?.target ?? { route: 'library', start: { fromBooks: true, bookId: book.id } })
}

async function askFormat({ title }: Book) {
  const words = {
    title: `Make “${clipped(title)}” a manga or a comic`,
    text: 'The studio opens with your book’s title and its opening pages in the idea box. Read it over, change anything, then let the AI plan the pages.',
  }
  return (await chooseOne(words, FORMATS))?.format
}

export async function mangaOfBook(book: Book | null | undefined, wanted?: string) {
  if (!book) return
  const format = FORMATS.some(one => one.format === wanted) ? wanted : await askFormat(book)
  if (!format) return
  const stays = QF.stays()
  const opening = await QF.call('library.bookOpening', book.id).catch(() => null)
  if (!stays()) return
  if (!opening?.ok) return QF.toast(opening?.error || 'That book couldn’t be read. Try again.', 6000)
  const title = opening.title || book.title
  const idea = `A ${format} of my book “${title}”.${opening.text && `\n\nHow the book opens:\n\n${opening.text}`}`
  QF.start('manga', { idea, format, title })
}

/** The studio's page opens the window from its own address. */
export function openMangaWith(thing: { id: string; kind: LibraryKind }, what: 'together' | 'publish') {
  const id = thing.id.replace(/^manga:/, '')
  if (!isSiteId(id)) return
  const page = thing.kind === 'comic' ? '/tools/ai-comic-studio' : '/tools/ai-manga-generator'
  const asked = what === 'publish' ? 'publish' : 'together'
  QF.open('manga', { path: `${page}?manga_project_id=${id}&${asked}=1`, fresh: true })
}
