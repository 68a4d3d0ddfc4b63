/*
 * Sets a book object as a PDF: a title page, a page for dedication and rights where there are any,
 * then one page for each entry of `book.pages`. Texts are broken into lines that fit their room,
 * turned into drawing commands and handed to `add`, which appends the page. The count of pages so
 * far decides which side is the binding, so a page's commands must be made just before that page
 * is added. Blank pages may follow at the end.
 */
import { picture } from '../../../common/files/picture.ts'
import { pictureSize } from '../../../common/files/picture-size.ts'
import { isRtl } from '../../../common/language/every-script.ts'
import type { BookObject } from '../../../common/records/book-object.ts'
import { loadFace } from './face.ts'
import { fitted } from './fitted.ts'
import { hyphenator } from './hyphenate.ts'
import { headLines, type Line, linesOf, plainRun, spaceOf, type Type, titleSize } from './lines.ts'
import { missingLetters, settable } from './missing.ts'
import { addPage, coverBox, newPdf, savePdf, textWriter, whiteBox } from './pdf-draw.ts'
import { fontkit } from './pdf-libraries.ts'
import { embedPicture } from './pdf-picture.ts'
import { langTag, oneLine } from './text.ts'

export interface PictureBookOptions {
  /** In inches; 8.5 × 8.5 when missing or too small. */
  trim?: { w: number; h: number }
  /** In inches. */
  bleed?: number
  /** The picture fills the page, or stands above the words. */
  layout?: 'full' | 'under'
  /** Of the words, in points. */
  size?: number
  minPages?: number
}

const MARGIN = 0.6 * 72
const BAND = { band: 0.86 }

/** Text as typed: lines at its line breaks and where the width ends; only a word longer than the page is broken. */
const wrapped = (type: Type, text: string, sz: number, width: number): Line[] =>
  text.split(/\r\n?|\n/).flatMap(part => {
    // An empty line yields nothing here, so an empty `Line` stands in for it and the gap typed
    // between two stanzas keeps its height.
    const lines = linesOf(type, plainRun(part), sz, width, 0, true)
    return lines.length ? lines : [{ words: [], w: 0, hyph: false, last: false }]
  })

/** A picture book: one picture and a few lines to a page, with the bleed that a printer wants. */
export async function pictureBook(book: BookObject, options: PictureBookOptions = {}) {
  const trim = options.trim && options.trim.w > 3 ? options.trim : { w: 8.5, h: 8.5 }
  // A bleed of 0 is kept, while a size of 0 falls back to 18.
  const bleed = (options.bleed ?? 0.125) * 72
  const size = options.size || 18
  // The height has bleed at both ends, the width on the outer side only: 8.5 × 8.5 with the
  // default bleed gives 621 × 630 points.
  const [w, h] = [trim.w * 72 + bleed, trim.h * 72 + 2 * bleed]
  const width = w - bleed - 2 * MARGIN

  const face = await loadFace()
  const tag = langTag(book.language)
  const type: Type = {
    face,
    hyphenate: hyphenator(book.language),
    sparing: true,
    upper: text => text.toLocaleUpperCase(tag),
  }
  const title = oneLine(book.title) || 'Untitled'
  const subtitle = oneLine(book.subtitle)
  const author = oneLine(book.author)
  const pdf = await newPdf({ title, author, language: book.language ? tag : '' })
  const writer = await textWriter(pdf, face)
  const space = (sz: number) => spaceOf(type, sz)
  // The page count is the index of the page being made. In a left-to-right book page 0 is a
  // right-hand page with no bleed on its left; page 1 has it there.
  const firstIsLeft = isRtl(book.language)
  /** Where the trimmed page's own margin begins: the binding has no bleed, so it changes sides. */
  const left = () => MARGIN + ((pdf.getPageCount() % 2 === 0) === firstIsLeft ? bleed : 0)
  const centred = (lines: Line[], sz: number, from: number, step: number) =>
    lines.map((line, at) => writer.line(line.words, left() + (width - line.w) / 2, from - at * step, sz, space(sz)))
  const text = (commands: string[], ink = '0 g') => (commands.length ? `BT ${ink}\n${commands.join('')}ET\n` : '')
  const add = (content: string, more = {}) => addPage(pdf, w, h, content, { fonts: writer.resources(), ...more })

  /** Lines no taller than the room, in smaller type where they must be. */
  const linesFitting = (words: string, usual: number, leading: number, room: number) =>
    fitted(scale => {
      const sz = usual * scale
      const lines = words ? wrapped(type, words, sz, width) : []
      return { sz, lines, step: leading * sz, tall: lines.length * leading * sz }
    }, room)

  const name = [{ t: title, i: false, b: true }]
  const big = titleSize(type, name, width, 22, 40)
  const heading = fitted(
    scale => {
      const sz = big * scale
      const lines = headLines(type, name, sz, width)
      return { sz, lines, step: 1.2 * sz, tall: lines.length * 1.2 * sz }
    },
    (subtitle ? 0.2 : 0.3) * h,
  )
  // On a page 630 points high, a title that keeps to its room takes 126 below 390.6, and the
  // subtitle 50.4 more after a gap of 8. That ends at 206.2, still above the author's first
  // baseline at 189.
  const under = linesFitting(subtitle, 16, 1.25, 0.08 * h)
  const names = linesFitting(author, 16, 1.25, 0.2 * h)
  add(
    text([
      ...centred(heading.lines, heading.sz, 0.62 * h, heading.step),
      ...centred(under.lines, under.sz, 0.62 * h - heading.tall - 8, under.step),
      ...centred(names.lines, names.sz, 0.3 * h, names.step),
    ]),
  )

  const foot = bleed + MARGIN
  const rights = (book.copyright ?? '').trim()
  const dedication = (book.dedication ?? '').trim()
  if (rights || dedication) {
    const top = 0.7 * h
    // With a dedication the rights may reach up to 0.4 of the height, and the dedication runs from
    // 0.7 down to 0.45, so the two stay apart.
    const { sz, lines, step, tall } = linesFitting(rights, 9, 1.4, dedication ? 0.4 * h - foot : h - 2 * foot)
    const whom = linesFitting(dedication, 16, 1.4, 0.25 * h)
    add(
      text([
        ...centred(whom.lines, whom.sz, top, whom.step),
        ...lines.map((line, at) => writer.line(line.words, left(), foot + tall - at * step, sz, space(sz))),
      ]),
    )
  }

  for (const page of book.pages ?? []) {
    const { sz, lines, step, tall: block } = linesFitting((page.text ?? '').trim(), size, 1.45, h - 2 * foot)
    // Two lines at 18 points make a block of 52.2 and a `tall` of 91.08. With the default bleed
    // the picture then begins at 117.36, above a first baseline of 58.86.
    const tall = lines.length ? block + 0.9 * MARGIN : 0
    const found = picture(page.art)
    const shape = found && pictureSize(found.bytes)
    const pictures = found && shape ? { art: await embedPicture(pdf, found) } : {}
    let drawn = ''
    if (shape) {
      const full = options.layout === 'full'
      const under = full || !tall ? 0 : bleed + tall + 0.4 * MARGIN
      drawn = coverBox('art', shape, { x: 0, y: under, w, h: h - under })
      if (full && tall) drawn += whiteBox({ x: 0, y: 0, w, h: bleed + tall + 0.5 * MARGIN }, 'band')
    }
    const rise = (lines.length - 1) * step
    const from = shape ? bleed + 0.55 * MARGIN + rise : h / 2 + rise / 2
    // A PDF paints in order: the picture and its band come first, or they would cover the words.
    add(drawn + text(centred(lines, sz, from, step), '0.08 0.08 0.08 rg'), { pictures, opacity: BAND })
  }

  // An odd count gets one blank page, so 15 become 16, before the padding up to `minPages`.
  if (pdf.getPageCount() % 2) add('')
  while (pdf.getPageCount() < (options.minPages ?? 0)) add('')
  const all = [title, subtitle, author, dedication, rights, ...(book.pages ?? []).map(page => page.text ?? '')].join(
    ' ',
  )
  return {
    pages: pdf.getPageCount(),
    bytes: await savePdf(pdf),
    missing: missingLetters(fontkit, face.files.regular, settable(all)),
  }
}
