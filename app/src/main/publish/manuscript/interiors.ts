// A title's inside pages. Laying them out is slow, so the last layout of each kind is kept: the page count and the
// save that follows it share one.

import { PersonError } from '../../../common/errors.ts'
import { placesThrough } from '../../../common/language/book-language.ts'
import type { BookRecord } from '../../../common/records/book-record.ts'
import { trim as sizeOf } from '../../../shell/pub-rules/sums.ts'
import { hashText } from '../../book-rules/ids.ts'
import { type Interior, interior } from '../files/index.ts'
import { pagesOnCover } from '../records/print-after.ts'
import { tell } from '../title.ts'
import { type BookFor, bookFor } from './book-for.ts'
import type { Desk } from './check.ts'

export interface InteriorAsked {
  large?: boolean
  /** Set for reading on a screen. */
  screen?: boolean
  /** The record's when there is none. */
  trim?: string
  corrected?: boolean
  first?: number
  signal?: AbortSignal
}

export type Laid = Interior & BookFor & { trimId: string }

const MOST_KEPT = 4

const OTHER_LETTERS = /[^\P{L}\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}]/gu
/** Of a few pages; fewer may still be too many once all of the book is set. */
const MOST_OTHERS = 0.2

/** Whether a book is written in letters that the print typeface has, as far as a few of its pages tell. */
export function isSettable(chapters: readonly { text: string }[]) {
  const sample = placesThrough(chapters)
    .map(({ text }) => text.slice(0, 2000))
    .join('\n')
  const count = (pattern: RegExp) => sample.match(pattern)?.length ?? 0
  return count(OTHER_LETTERS) <= MOST_OTHERS * count(/\p{L}/gu)
}

const E_BOOK = 'The e-book shows them all, so save that instead.'

/**
 * The characters that a PDF goes without; fails when they are too many for it to be worth having. `instead`: what the person
 * can do then.
 */
export function leftOut({ count, letters, chars }: Interior['missing'], instead = E_BOOK) {
  if (count <= Math.max(20, letters * 0.02)) return chars
  const [some, many] = [chars.slice(0, 6).join(' '), count.toLocaleString('en-US')]
  throw new PersonError(
    `The PDF is set in Source Serif 4, which has Latin, Greek and Cyrillic letters but not these (${some}), so ${many} of the book’s letters would print as blank space. ${instead}`,
  )
}

/** Of everything in a book that shows on its pages. A picture's file never changes under its id. */
function signature({ book }: BookFor, { art }: BookRecord, setting: object) {
  const { title, subtitle, author, publisher, language, copyright, dedication, bio, reviewAsk } = book
  const around = [title, subtitle, author, publisher, language, copyright, dedication, bio, reviewAsk]
  const chapters = book.chapters?.map(({ title, text, art }) => [title, hashText(text), art?.length])
  const pictures = [
    book.extras?.map(({ title, before }) => [title, before]),
    art.map(({ id, chapter }) => [id, chapter]),
  ]
  return hashText(JSON.stringify([setting, around, chapters, pictures]))
}

export function interiorsOf(desk: Desk) {
  const { ctx } = desk
  const interiors = new Map<string, { sig: string; out: Interior }>()

  /**
   * The printed cover's spine is worked out from it, so it must be the count of the book as the record has it now. Answers
   * another count that a cover may have been made for; none where this is no count of the record's book.
   */
  function storePages(id: string, { pages, sample, trimId }: Laid) {
    const record = ctx.records.read(id)
    const isRecords = record && JSON.stringify(sizeOf(record.print.trim)) === JSON.stringify(sizeOf(trimId))
    if (!isRecords || sample) return {}
    const { print } = record
    const pagesBefore = pagesOnCover(record)
    if (print.pages !== pages || print.counted !== pages) ctx.records.save(id, { print: { pages, counted: pages } })
    return pagesBefore && pagesBefore !== pages ? { pagesBefore } : {}
  }

  async function interiorOf(record: BookRecord, asked: InteriorAsked): Promise<Laid> {
    const { id, ids, print, audience, ageMax, front } = record
    const { large = false, screen = false, corrected, first, signal } = asked
    const trimId = asked.trim || print.trim
    const isbn = print.binding === 'hardcover' ? ids.isbnHard : ids.isbnPrint
    const made = await bookFor(desk, record, { corrected, first, isbn, signal })
    const young = audience === 'children' || (ageMax >= 1 && ageMax <= 8)
    const setting = { trim: sizeOf(trimId), large, screen, young, recto: front.recto }

    const key = `${id}${large ? ':L' : ''}${screen ? ':S' : ''}`
    const sig = signature(made, record, setting)
    const kept = interiors.get(key)
    if (kept?.sig === sig) return { ...kept.out, ...made, trimId }

    const onProgress = (done: number, total: number) =>
      tell(ctx, { type: 'check', id, what: 'file', state: 'pages', done, total })
    const out = await interior(made.book, { ...setting, onProgress }, signal)
    interiors.set(key, { sig, out })
    const [oldest] = interiors.keys()
    if (interiors.size > MOST_KEPT) interiors.delete(oldest)
    return { ...out, ...made, trimId }
  }

  return { interiorOf, storePages }
}

export type Interiors = ReturnType<typeof interiorsOf>
