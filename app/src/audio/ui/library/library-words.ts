// The sums and sentences of the Library and of New audiobook.

import { plural } from '../../../common/text.ts'
import { clamp } from '../../../common/values.ts'
import { LATER_OR_PASTE_IT, NO_APPS, NOT_ANSWERING, PASTE_IT, TURNS_AWAY } from '../../book/web/refusal-words.ts'
import type { AccountBook } from '../../host/requests/account.ts'
import type { BookRow } from '../../studio/types.ts'
import { fmtNum } from '../kit/format.ts'

/** A narrator's pace. */
export const WPM = 155
/** Of one import, from the web or from Write. */
export const MOST_CHAPTERS = 1000
export const USUAL_PAGES = 200

/** "The Salt Cycle #2". */
export const seriesOf = ({ series, seriesNumber }: Pick<BookRow, 'series' | 'seriesNumber'>) =>
  series && seriesNumber ? `${series} #${seriesNumber}` : series

export function listeningTime(words: number) {
  const hours = words / WPM / 60
  if (hours < 1) return `${Math.max(1, Math.round(hours * 60))} min`
  return hours < 10 ? `${Number(hours.toFixed(1))} h` : `${fmtNum(Math.round(hours))} h`
}

/** How many chapters to read on for, from what was typed. */
export const pageLimit = (typed: string) => clamp(Math.round(Number(typed) || USUAL_PAGES), 1, MOST_CHAPTERS)

export const bookFacts = ({ chapters, words }: AccountBook) =>
  `${plural(chapters, 'chapter')} · ${plural(words, 'word')} · about ${listeningTime(words)} to listen`

/** The chapters between two typed numbers, as far as the book has them. */
export function chapterRange({ first, last }: AccountBook, typedFrom: string, typedTo: string) {
  const from = Math.max(first, Math.round(Number(typedFrom)) || 0)
  const to = Math.min(last, Math.round(Number(typedTo)) || 0)
  return { from, to, count: Math.max(0, to - from + 1) }
}

/** What to say of a site that turns apps away; null for any other failure. */
export function siteRefusal(sentence: string) {
  if (![NO_APPS, TURNS_AWAY, NOT_ANSWERING].some(words => sentence.includes(words))) return null
  return {
    title: sentence.includes(NOT_ANSWERING) ? 'This site isn’t answering' : 'This site turns apps away',
    text: sentence.replace(` ${PASTE_IT}`, '').replace(` ${LATER_OR_PASTE_IT}`, ' Try again later.'),
  }
}

const isSame = (one: string, other: string) => !!one.trim() && one.trim().toLowerCase() === other.trim().toLowerCase()

/**
 * The earlier audiobook that a new one takes its voices from, the last one of the same book before others by its author; ''
 * to start fresh. A translation's voices were chosen for its language.
 */
export function startingBook(
  books: readonly Pick<BookRow, 'id' | 'title' | 'author' | 'series' | 'translated'>[],
  title: string,
  author: string,
) {
  const isAgain = (book: (typeof books)[number]) => isSame(book.title, title)
  // Many a file names no author, and many an audiobook of one.
  const isNamed = (book: (typeof books)[number]) => author.trim() && book.author.trim()
  const all = books.filter(book => (isNamed(book) ? isSame(book.author, author) : isAgain(book)))
  const originals = all.filter(book => !book.translated)
  const theirs = originals.length ? originals : all
  return (theirs.find(isAgain) ?? theirs.find(book => book.series) ?? theirs.at(0))?.id ?? ''
}

/** The place after the last book of a series, as `import.create` takes it; without a number where none has one. */
export function nextInSeries(books: readonly Pick<BookRow, 'series' | 'seriesNumber'>[], series = '') {
  if (!series) return null
  const numbers = books.flatMap(book => (book.series === series ? Number.parseFloat(book.seriesNumber) : []))
  const known = numbers.filter(Number.isFinite)
  return { series, seriesNumber: known.length ? String(Math.floor(Math.max(...known)) + 1) : '' }
}

export const missingChapters = ({ after, next }: { after: number; next: number }) =>
  next - after <= 2 ? `Chapter ${after + 1} isn’t here.` : `Chapters ${after + 1}–${next - 1} aren’t here.`
