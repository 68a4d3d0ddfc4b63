// Books that once took over the language of a translation along with its voices, so that an English book ended with "Fin".
// They have their own again. Each chapter follows when it is read, and nothing that is recorded is to be recorded again
// (`bringUpToDate` in book/project/project.ts).

import { messageOf } from '../../../common/errors.ts'
import { languagesIn, placesThrough } from '../../../common/language/book-language.ts'
import { readChapter } from '../../book/project/project-read.ts'
import type { StudioCore } from '../core.ts'
import type { Book } from './book.ts'

const LETTERS = 8000

/** '' where it isn't sure. From the files: what the book itself read now would still be said in the old language. */
function languageOf(book: Book) {
  const { chapters } = book.data
  const places = placesThrough(chapters).map(({ id }) => readChapter(book.chapterFile(id), id)?.paragraphs ?? [])
  const [language = '', ...others] = languagesIn(places.map(paragraphs => paragraphs.join('\n').slice(0, LETTERS)))
  // Short chapters that only tell it together are too little to go against what the author may have chosen.
  return others.length ? '' : language
}

const isForeign = ({ data: { settings, source } }: Book) =>
  source?.kind !== 'translation' && !/^en/i.test(settings.lang || 'en')

/** The record last: a book that is cut off in between goes on at its next opening. */
async function bringAllUpToDate(book: Book) {
  for await (const chapter of book.eachChapter()) book.saveChapter(chapter)
  delete book.data.languageMended
  // For the person nothing has changed.
  book.saveQuietly()
}

/** Before anything reads the book's chapters. */
export function giveOwnLanguage({ logger }: StudioCore, book: Book) {
  const failed = (error: unknown) =>
    logger.log('warn', 'audio', `The language of ${book.id} was not put right: ${messageOf(error)}`)
  const { data } = book
  try {
    const lang = isForeign(book) && languageOf(book)
    if (lang && lang !== data.settings.lang) Object.assign(data, { languageMended: true }).settings.lang = lang
    if (!data.languageMended) return
    book.during(bringAllUpToDate(book)).catch(failed)
  } catch (error) {
    failed(error)
  }
}
