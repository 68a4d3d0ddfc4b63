import { copyrightPage, dedicationPage, titlePage } from './front-pages.ts'
import type { Type } from './lines.ts'
import type { PreparedBook } from './prepare.ts'
import { openSheet, type Page, type Setup } from './sheet.ts'
import { storyPages } from './story-pages.ts'

/** Lays out the whole book in numbers, for one gutter. Nothing is drawn yet. */
export function layOut(type: Type, book: PreparedBook, setup: Setup, gutter: number): Page[] {
  const sheet = openSheet(type, setup, gutter)
  const { pages, newPage } = sheet
  const { chapter, aboutPage } = storyPages(sheet)
  titlePage(sheet, book)
  copyrightPage(sheet, book)
  dedicationPage(sheet, book)
  for (const [at, one] of book.chapters.entries()) {
    // Pages count from 1 and odd ones are right-hand pages.
    const nextIsLeft = pages.length % 2 === 1
    if (!setup.screen && nextIsLeft && (at === 0 || setup.recto)) newPage('blank')
    chapter(one)
    if (at % 5 === 0) setup.onChapter(at + 1, book.chapters.length)
  }
  aboutPage(book.bio)
  if (!setup.screen && pages.length % 2 === 1) newPage('blank')
  return pages
}
