import fontkit from '@pdf-lib/fontkit'
import type { BookObject } from '../../common/book-object.ts'
import { type Cut, loadFace } from './face.ts'
import { type Line, spaceOf, type Type, wordsOf } from './lines.ts'
import { missingLetters, settable } from './missing.ts'
import { addPage, coverBox, newPdf, savePdf, textWriter, whiteBox } from './pdf-draw.ts'
import { embedPicture } from './pdf-picture.ts'
import { picture, pictureSize } from './picture.ts'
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
  /**
   * Blank pages are added at the end until the book has this many.
   */
  minPages?: number
}

/**
 * Page measures here are in points, 72 to the inch, so this is 43.2.
 */
const MARGIN = 0.6 * 72
/**
 * The key must be the name that `whiteBox` is given below, or the band would not find its opacity.
 */
const BAND = { band: 0.86 }

/** Text as typed: lines at its line breaks and where the width ends, words never broken. */
function wrapped(type: Type, cut: Cut, text: string, sz: number, width: number): Line[] {
  const space = spaceOf(type, sz)
  const run = { i: false, b: cut === 'bold' }
  return text.split(/\r\n?|\n/).flatMap(part => {
    const lines: Line[] = []
    for (const word of wordsOf(type, [{ t: part, ...run }], sz)) {
      const line = lines.at(-1)
      // A word wider than the page still gets a line, alone, since words are not broken.
      if (line && line.w + space + word.w <= width) {
        line.words.push(word)
        line.w += space + word.w
      } else lines.push({ words: [word], w: word.w, hyph: false, last: false })
    }
    // A blank line in the text stays as an empty line, so that it keeps its height.
    return lines.length ? lines : [{ words: [], w: 0, hyph: false, last: false }]
  })
}

/** A picture book: one picture and a few lines to a page, with the bleed that a printer wants. */
export async function pictureBook(book: BookObject, options: PictureBookOptions = {}) {
  // Width and height fall back together, so a page never mixes a given side with a default one.
  const trim = options.trim && options.trim.w > 3 ? options.trim : { w: 8.5, h: 8.5 }
  const bleed = (options.bleed ?? 0.125) * 72
  const size = options.size || 18
  // The width has one bleed and the height two, as the binding edge is not trimmed: 8.5 × 8.5
  // inches with 0.125 of bleed is 621 × 630 points.
  const [w, h] = [trim.w * 72 + bleed, trim.h * 72 + 2 * bleed]
  const width = w - bleed - 2 * MARGIN

  const face = await loadFace()
  const tag = langTag(book.language)
  const type: Type = { face, hyphenate: null, upper: text => text.toLocaleUpperCase(tag) }
  const title = oneLine(book.title) || 'Untitled'
  const author = oneLine(book.author)
  const pdf = await newPdf({ title, author, language: book.language ? tag : '' })
  const writer = await textWriter(pdf, face)
  const space = (sz: number) => spaceOf(type, sz)
  /** Where the trimmed page's own margin begins: the binding has no bleed, so it changes sides. */
  const left = () => MARGIN + (pdf.getPageCount() % 2 === 0 ? 0 : bleed)
  // `left` looks at the pages added so far: an even count means that the next page is odd, with
  // its binding on the left and no bleed there.
  const centred = (lines: Line[], sz: number, from: number, step: number) =>
    lines.map((line, at) => writer.line(line.words, left() + (width - line.w) / 2, from - at * step, sz, space(sz)))
  const text = (commands: string[], ink = '0 g') => (commands.length ? `BT ${ink}\n${commands.join('')}ET\n` : '')
  const add = (content: string, more = {}) => addPage(pdf, w, h, content, { fonts: writer.resources(), ...more })

  // With the default page the width is 525.6, so a title of 40 characters is set at about 25
  // points.
  const big = Math.min(40, Math.max(22, (1.9 * width) / Math.max(8, title.length)))
  const heading = centred(wrapped(type, 'bold', title, big, width), big, 0.62 * h, 1.2 * big)
  add(text([...heading, ...centred(wrapped(type, 'regular', author, 16, width), 16, 0.3 * h, 20)]))

  const rights = (book.copyright ?? '').trim()
  if (rights) {
    const step = 12.6
    const foot = bleed + MARGIN
    const from = foot + step * Math.min(30, rights.split(/\r\n?|\n/).length)
    const lines = wrapped(type, 'regular', rights, 9, width)
    const commands = lines.map((line, at) => {
      const y = from - at * step
      return y < foot ? '' : writer.line(line.words, left(), y, 9, space(9))
    })
    add(text(commands))
  }

  for (const page of book.pages ?? []) {
    const words = (page.text ?? '').trim()
    const lines = words ? wrapped(type, 'regular', words, size, width) : []
    const step = 1.45 * size
    // Without words this is 0, and the picture then takes the whole page in either layout.
    const tall = lines.length ? lines.length * step + 0.9 * MARGIN : 0
    const found = picture(page.art)
    const shape = found && pictureSize(found)
    const pictures = found && shape ? { art: await embedPicture(pdf, found) } : {}
    let drawn = ''
    if (shape) {
      const full = options.layout === 'full'
      // One line at 18 points is 65 tall with its margin, so the picture starts about 91 points
      // above the foot.
      const foot = full || !tall ? 0 : bleed + tall + 0.4 * MARGIN
      drawn = coverBox('art', shape, { x: 0, y: foot, w, h: h - foot })
      // Drawn after the picture and before the words, so that it lies between them.
      if (full && tall) drawn += whiteBox({ x: 0, y: 0, w, h: bleed + tall + 0.5 * MARGIN }, 'band')
    }
    // Heights grow upwards, so the first line starts higher by all the steps below it. Under a
    // picture the last line then keeps its place however many there are; without one, the lines
    // are centred on the middle of the page.
    const rise = (lines.length - 1) * step
    const from = shape ? bleed + 0.55 * MARGIN + rise : h / 2 + rise / 2
    add(drawn + text(centred(lines, size, from, step), '0.08 0.08 0.08 rg'), { pictures, opacity: BAND })
  }

  // A leaf has two sides, so an odd count gets a blank back.
  if (pdf.getPageCount() % 2) add('')
  while (pdf.getPageCount() < (options.minPages ?? 0)) add('')
  const all = [title, author, rights, ...(book.pages ?? []).map(page => page.text ?? '')].join(' ')
  return {
    pages: pdf.getPageCount(),
    bytes: await savePdf(pdf),
    missing: missingLetters(fontkit, face.files.regular, settable(all)),
  }
}
