import { fitted } from './fitted.ts'
import { headLines, type Line, linesOf, plainRun, spaceOf, titleSize } from './lines.ts'
import type { PreparedBook } from './prepare.ts'
import type { Sheet } from './sheet.ts'

/** Title, subtitle, author and publisher, spread over the page. */
export function titlePage(sheet: Sheet, book: PreparedBook) {
  const { type, width, top, bottom, newPage, centred } = sheet
  const { size, h } = sheet.setup
  newPage('front')
  const largest = titleSize(type, plainRun(book.title), width, 20, 34)
  const lines = (text: string, sz: number, i = false) => headLines(type, [{ t: text, i, b: false }], sz, width)
  // Height from the first baseline to the last: three lines at a step of 20 give 40, one line or
  // none gives 0.
  const below = (all: Line[], step: number) => Math.max(0, all.length - 1) * step

  const set = (scale: number) => {
    const [sz, own] = [largest * scale, size * scale]
    const title = lines(book.title, sz)
    // In large print they would outgrow a long title.
    const [small, name] = [Math.min(1.25 * own, 0.8 * sz), Math.min(1.35 * own, 0.85 * sz)]
    const subtitle = lines(book.subtitle, small, true)
    const author = lines(book.author, name)
    const publisher = lines(book.publisher, 0.95 * own)
    const names = author.length ? 3 * own + below(author, 1.7 * own) : 0
    const foot = publisher.length ? 8 + below(publisher, 1.3 * own) + 2 * own : 0
    const heads = below(title, 1.2 * sz) + (subtitle.length ? 1.2 * sz + 6 + below(subtitle, 1.7 * own) : 0)
    return { sz, own, small, name, title, subtitle, author, publisher, foot, tall: sz + heads + names + foot }
  }
  const { sz, own, small, name, title, subtitle, author, publisher, foot, tall } = fitted(set, top - bottom)
  // The title starts 68 % up the page, at 440.64 where `h` is 648, and higher only if what follows
  // needs the room. Once the setting fits, that is never above `top - sz`.
  let last = centred(title, sz, Math.max(0.68 * h, bottom + tall - sz), 1.2 * sz)
  if (subtitle.length) last = centred(subtitle, small, last - 1.2 * sz - 6, 1.7 * own)
  // Keeps the author's last line `foot` above the bottom, which leaves 2 × `own` over the
  // publisher's first line.
  const lowest = bottom + foot + below(author, 1.7 * own)
  centred(author, name, Math.max(lowest, Math.min(0.36 * h, last - 3 * own)), 1.7 * own)
  centred(publisher, 0.95 * own, bottom + 8 + below(publisher, 1.3 * own), 1.3 * own)
}

/** The back of the title page, set from the foot upwards. */
export function copyrightPage(sheet: Sheet, book: PreparedBook) {
  const { type, width, top, bottom, newPage, put, blockLeft } = sheet
  newPage('front')
  const set = (scale: number) => {
    // The floor of 7.5 comes before scaling, so a long text can still go below it; size 11 starts
    // at 8.58.
    const sz = Math.max(7.5, 0.78 * sheet.setup.size) * scale
    const parts = book.copyright.map(part => part.split('\n').flatMap(line => linesOf(type, plainRun(line), sz, width)))
    const count = parts.reduce((sum, lines) => sum + lines.length, 0)
    return { sz, parts, tall: count * 1.35 * sz + Math.max(0, parts.length - 1) * 0.9 * sz }
  }
  const { sz, parts, tall } = fitted(set, top - bottom)
  // The last baseline lands 1.35 × `sz` above the bottom, unless a full page makes the cap hold
  // the first line under the top.
  let at = Math.min(top - sz, bottom + tall)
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
  const { type, width, top, bottom, newPage, centred } = sheet
  newPage('front')
  const set = (scale: number) => {
    const sz = sheet.setup.size * scale
    const lines = book.dedication
      .split('\n')
      .flatMap(line => linesOf(type, [{ t: line, i: true, b: false }], sz, width, 0, true))
    const step = sheet.leading * scale
    return { sz, lines, step, tall: lines.length * step }
  }
  const { sz, lines, step, tall } = fitted(set, top - bottom)
  // Taking one step off the height puts the last line of a tall dedication right on `bottom`.
  centred(lines, sz, Math.max(0.62 * sheet.setup.h, bottom + tall - step), step)
  if (!sheet.setup.screen) newPage('front')
}
