import { headLines, linesOf, plainRun, spaceOf } from './lines.ts'
import type { PreparedBook } from './prepare.ts'
import type { Sheet } from './sheet.ts'

/** Title, subtitle, author and publisher, spread over the page. */
export function titlePage(sheet: Sheet, book: PreparedBook) {
  const { type, width, bottom, newPage, centred } = sheet
  const { size, h } = sheet.setup
  newPage('front')
  // A longer title gets smaller type, within 20 and 34: at a width of 300, 20 characters give
  // 28.5. The 8 keeps the divisor from getting tiny.
  const sz = Math.min(34, Math.max(20, (1.9 * width) / Math.max(8, book.title.length)))
  let last = centred(headLines(type, plainRun(book.title), sz, width), sz, 0.68 * h, 1.2 * sz)
  if (book.subtitle) {
    const lines = headLines(type, [{ t: book.subtitle, i: true, b: false }], 1.25 * size, width)
    last = centred(lines, 1.25 * size, last - 1.2 * sz - 6, 1.7 * size)
  }
  if (book.author) {
    const lines = headLines(type, plainRun(book.author), 1.35 * size, width)
    // The author stands at 0.36 of the height, or lower where a long title or subtitle reaches
    // down too far.
    centred(lines, 1.35 * size, Math.min(0.36 * h, last - 3 * size), 1.7 * size)
  }
  if (book.publisher) {
    const lines = headLines(type, plainRun(book.publisher), 0.95 * size, width)
    // Each further line raises the start by one step, so that the block grows upwards from the
    // foot: three lines start 2.6 sizes higher.
    centred(lines, 0.95 * size, bottom + 8 + (lines.length - 1) * 1.3 * size, 1.3 * size)
  }
}

/** The back of the title page, set from the foot upwards; smaller where the text would not fit. */
export function copyrightPage(sheet: Sheet, book: PreparedBook) {
  const { type, width, top, bottom, newPage, put, blockLeft } = sheet
  const { size } = sheet.setup
  newPage('front')
  const set = (sz: number) => {
    const parts = book.copyright.map(part => part.split('\n').flatMap(line => linesOf(type, plainRun(line), sz, width)))
    const count = parts.reduce((sum, lines) => sum + lines.length, 0)
    return { sz, parts, height: count * 1.35 * sz + Math.max(0, parts.length - 1) * 0.9 * sz }
  }
  let block = set(Math.max(7.5, 0.78 * size))
  // The lines are broken anew at each size, because smaller type fits more words on a line and so
  // changes the height. The steps end at 5.5 or just under.
  while (block.height > top - bottom && block.sz > 5.5) block = set(block.sz - 0.5)
  const { sz, parts, height } = block
  let at = Math.min(top - sz, bottom + height)
  for (const lines of parts) {
    for (const line of lines) {
      put({ kind: 'text', line, x: blockLeft(), y: at, sz, gap: spaceOf(type, sz) })
      at -= 1.35 * sz
    }
    at -= 0.9 * sz
  }
}

/** The dedication, and in print its empty back. */
export function dedicationPage(sheet: Sheet, book: PreparedBook) {
  if (!book.dedication) return
  const { type, width, leading, newPage, centred } = sheet
  const { size, h, screen } = sheet.setup
  newPage('front')
  const lines = book.dedication
    .split('\n')
    .flatMap(line => linesOf(type, [{ t: line, i: true, b: false }], size, width, 0, true))
  centred(lines, size, 0.62 * h, leading)
  if (!screen) newPage('front')
}
