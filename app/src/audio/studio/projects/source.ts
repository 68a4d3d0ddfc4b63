// Where an audiobook's text came from, as its record tells it, and what comes from there later.

import { hasPages } from '../../book/import/kinds.ts'
import { cleanChapters } from '../apart.ts'
import type { NewChapters } from '../types.ts'
import type { Book } from './book.ts'
import { rulesIn } from './prepare.ts'

export type Found = Omit<NewChapters, 'checked' | 'cast' | 'summary'>

export const sourceOf = ({ data }: Book) => data.source ?? {}

export const noteInSource = (book: Book, fields: Record<string, unknown>) => {
  book.data.source = { ...book.data.source, ...fields }
}

/** Chapters with their text cleaned as the book's were at its import, and as they were read. */
export async function cleanedLike<Read extends { title: string; text: string }>(book: Book, chapters: readonly Read[]) {
  const source = sourceOf(book)
  const cleaned = await cleanChapters(chapters, rulesIn(source.rules), hasPages(source))
  return chapters.map((chapter, n) => ({ ...chapter, text: cleaned[n].text, written: chapter.text }))
}
