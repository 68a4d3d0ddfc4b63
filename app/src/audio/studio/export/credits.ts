// What a book says of itself at its start and its end, and whom its files name as the narrator.

import { aiCredit } from '../../book/project/ai-credit.ts'
import type { StudioCore } from '../core.ts'
import { openBook } from '../projects/shelf.ts'
import type { BookRecord } from '../types.ts'
import LINES from './credits.json'

const BY_LANGUAGE = new Map(Object.entries(LINES))

/** In one pass: a title may hold braces of its own. */
const filled = (form: string, values: Record<string, string>) =>
  form.replace(/\{(\w+)\}/g, (_, name: string) => values[name])

type Credited = Pick<BookRecord, 'title' | 'author' | 'narratorCredit'>

/** An AI voice's name is never spoken: only a credit that the person typed. */
export function creditLines({ title, author, narratorCredit }: Credited, lang = '') {
  const lines = BY_LANGUAGE.get(lang.slice(0, 2).toLowerCase()) ?? LINES.en
  const by = author ? filled(lines.by, { a: author }) : ''
  const narr = narratorCredit ? filled(lines.narr, { n: narratorCredit }) : ''
  const opening = title + by + narr
  return {
    open: /[.。]$/.test(opening) ? opening : `${opening}.`,
    close: filled(lines.closing, { t: title, by, narr }),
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
