import { copyrightPage, dedicationPage, titlePage } from './front-pages.ts'
import { kept } from './kept.ts'
import type { Type } from './lines.ts'
import type { PreparedBook } from './prepare.ts'
import { geometry, gutterFor, openSheet, type Page, type Setup } from './sheet.ts'
import { storyPages } from './story-pages.ts'

/** Lays out the whole book in numbers, for one gutter. Nothing is drawn yet. */
export function layOut(type: Type, book: PreparedBook, setup: Setup, gutter: number): Page[] {
  const sheet = openSheet(type, setup, gutter)
  const { pages, newPage } = sheet
  const { chapter, extraPage, lastPage } = storyPages(sheet)
  titlePage(sheet, book)
  copyrightPage(sheet, book)
  dedicationPage(sheet, book)
  for (const extra of book.extras) if (extra.before) extraPage(extra)
  for (const [at, one] of book.chapters.entries()) {
    // Pages count from 1 and odd ones are right-hand pages.
    const nextIsLeft = pages.length % 2 === 1
    if (!setup.screen && nextIsLeft && (at === 0 || setup.recto)) newPage('blank')
    chapter(one)
    if (at % 5 === 0) setup.onChapter(at + 1, book.chapters.length)
  }
  for (const extra of book.extras) if (!extra.before) extraPage(extra)
  lastPage(book)
  if (!setup.screen && pages.length % 2 === 1) newPage('blank')
  return pages
}

const USUAL_GUTTER = 0.5
/** The room that a character of running text takes, in sizes, with its share of short lines and chapter ends. */
const CHARACTER = 0.61

/**
 * The pages with the gutter that their number asks for. The number at the usual gutter decides; a book of `letters`
 * characters that lies well within another gutter's range is spared that first layout.
 */
export function layOutWithGutter(type: Type, book: PreparedBook, setup: Setup, letters: number) {
  const layouts = new Map<number, Page[]>()
  const pagesAt = (gutter: number) => kept(layouts, gutter, () => layOut(type, book, setup, gutter))
  const set = (gutter: number) => ({ gutter, pages: pagesAt(gutter) })
  if (setup.screen) return set(USUAL_GUTTER)

  const { width, top, floor, leading } = geometry(setup, USUAL_GUTTER)
  const guess = gutterFor((letters * CHARACTER * setup.size * leading) / (width * (top - floor)))
  const doubt = 2 * Math.abs(1 - geometry(setup, guess).width / width)
  const count = pagesAt(guess).length
  if (gutterFor(count * (1 - doubt)) === guess && gutterFor(count * (1 + doubt)) === guess) return set(guess)

  const asked = gutterFor(pagesAt(USUAL_GUTTER).length)
  return set(Math.max(asked, gutterFor(pagesAt(asked).length)))
}
