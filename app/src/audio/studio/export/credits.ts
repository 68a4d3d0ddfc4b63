// What a book says of itself at its start and its end, and whom its files name as the narrator.

import { filled, phrasesIn } from '../../../common/language/book-phrases.ts'
import { aiCredit } from '../../book/project/ai-credit.ts'
import type { StudioCore } from '../core.ts'
import { openBook } from '../projects/shelf.ts'
import type { BookRecord } from '../types.ts'

/** Korean's ending goes by the sound before it; a word in other letters keeps the first. */
const withEnding = (text: string) =>
  text.replace(/(.?)을\(를\)/gu, (_, last: string) => {
    const isOpen = /[가-힣]/.test(last) && (last.charCodeAt(0) - 0xac00) % 28 === 0
    return last + (isOpen ? '를' : '을')
  })

type Credited = Pick<BookRecord, 'title' | 'author' | 'narratorCredit'>

/** An AI voice's name is never spoken: only a credit that the person typed. */
export function creditLines({ title, author, narratorCredit }: Credited, lang = '') {
  const lines = phrasesIn(lang)
  const by = author ? filled(lines.by, { a: author }) : ''
  const narr = narratorCredit ? filled(lines.narr, { n: narratorCredit }) : ''
  const opening = title + by + narr
  return {
    open: /[.。]$/.test(opening) ? opening : `${opening}.`,
    close: withEnding(filled(lines.closing, { t: title, by, narr })),
  }
}

function aiNarrator({ voices }: StudioCore, book: BookRecord) {
  const label = voices.label(book.settings.voices.narrator)
  return aiCredit(label === voices.label(null) ? '' : label, book)
}

export function narratorCredit(studio: StudioCore, pid: unknown) {
  const { data } = openBook(studio, pid)
  return data.narratorCredit || aiNarrator(studio, data)
}
