import type { PDFRef } from 'pdf-lib'
import type { BookObject } from '../../../common/records/book-object.ts'
import { clamp } from '../../../common/values.ts'
import { type Face, loadFace } from './face.ts'
import { hyphenator, patternsFor } from './hyphenate.ts'
import { layOutWithGutter } from './interior-pages.ts'
import { type SettingTally, tally } from './interior-tally.ts'
import { type Line, linesOf, measured, plainRun, type Type, wordOf } from './lines.ts'
import { missingLetters, settable, withoutHoles } from './missing.ts'
import { addPage, drawPicture, newPdf, savePdf, textWriter } from './pdf-draw.ts'
import { fontkit } from './pdf-libraries.ts'
import { embedPicture } from './pdf-picture.ts'
import { type PreparedBook, prepare } from './prepare.ts'
import { geometry, type Page, type Setup } from './sheet.ts'
import { countWords, langTag, textChapters } from './text.ts'

export interface InteriorOptions {
  /** In inches; 6 × 9 when missing or too small. */
  trim?: { w: number; h: number }
  large?: boolean
  young?: boolean
  /** Body size in points. */
  size?: number
  /** Every chapter opens on a right-hand page. */
  recto?: boolean
  /** Set for reading on a screen: equal margins, no blank pages. */
  screen?: boolean
  onProgress?: (done: number, total: number) => void
  greedy?: boolean
  breakRoom?: number
  /** Receives the setting tally. */
  stats?: Partial<SettingTally>
}

export interface Interior {
  bytes: Uint8Array
  pages: number
  /** In inches. */
  gutter: number
  size: number
  words: number
  /** Each page's printed number, 0 where none is printed. */
  folios: number[]
  missing: ReturnType<typeof missingLetters>
}

function setupOf({ trim, large = false, young = false, size, ...rest }: InteriorOptions): Setup {
  const { w, h } = trim && trim.w > 3 && trim.h > 4 ? trim : { w: 6, h: 9 }
  const small = !large && young
  const usual = large ? 16 : small ? 14 : w <= 5.25 ? 10.5 : 11
  return {
    w: w * 72,
    h: h * 72,
    size: clamp(Number(size) || usual, 8, 24),
    large,
    young: small,
    recto: !!rest.recto,
    screen: !!rest.screen,
    greedy: !!rest.greedy,
    breakRoom: rest.breakRoom ?? 4,
    onChapter(done, total) {
      try {
        rest.onProgress?.(done, total)
      } catch {
        // Whoever listens must not be able to stop the book.
      }
    },
  }
}

/** Page 1 is the story's first page; blank pages count, and neither they nor the front pages show a number. */
export function foliosOf(pages: Page[]) {
  const first = pages.findIndex(({ kind }) => kind === 'opening' || kind === 'body')
  return pages.map(({ kind }, at) => (kind === 'front' || kind === 'blank' ? 0 : at - first + 1))
}

/** The running head's words, as many as the text block holds, letterspaced with hair spaces. */
function headLine(type: Type, text: string, sz: number, width: number): Line {
  const clean = (text: string) => type.face.clean('regular', text)
  const hair = clean('\u200a')
  let shown = clean(withoutHoles(type.upper(text), clean))
    .slice(0, 70)
    .trim()
  const set = () => measured(type, 'regular', [...shown].join(hair), sz)
  let piece = set()
  while (piece.w > width) {
    shown = shown.replace(/ [^ ]*$|[^ ]$/u, '')
    piece = set()
  }
  return { words: [wordOf([piece])], w: piece.w, hyph: false, last: true }
}

async function draw(
  type: Type,
  face: Face,
  book: PreparedBook,
  setup: Setup,
  pages: Page[],
  gutter: number,
  language: string,
) {
  const pdf = await newPdf({ title: book.title, author: book.author, language })
  const writer = await textWriter(pdf, face)
  const folios = foliosOf(pages)
  const { bottom, top, width, left } = geometry(setup, gutter)
  const small = Math.max(7.5, 0.78 * setup.size)
  const space = face.width('regular', ' ')
  const heads = [book.title, book.author || book.title].map(text => headLine(type, text, 0.92 * small, width))

  const contents = pages.map((page, at) => {
    // Joined, not added up: a sum of strings keeps every one of its parts alive.
    const lines: string[] = []
    const centre = (line: Line | undefined, sz: number, y: number) => {
      if (line) lines.push(writer.line(line.words, left(at) + (width - line.w) / 2, y, sz, space * sz))
    }
    for (const mark of page.marks) {
      if (mark.kind === 'text') lines.push(writer.line(mark.line.words, mark.x, mark.y, mark.sz, mark.gap))
    }
    if (page.kind === 'body') centre(heads[at % 2], 0.92 * small, top + 1.9 * small)
    if (folios[at]) {
      const folio = linesOf(type, plainRun(String(folios[at])), small, width)[0]
      centre(folio, small, bottom - 2.2 * small)
    }
    const text = lines.join('')
    return text && `BT\n${text}ET\n`
  })

  const fonts = writer.resources()
  for (const [at, { marks }] of pages.entries()) {
    let drawn = ''
    const pictures: Record<string, PDFRef> = {}
    for (const mark of marks) {
      if (mark.kind !== 'picture') continue
      pictures.art = await embedPicture(pdf, mark.picture)
      drawn += drawPicture('art', mark)
    }
    addPage(pdf, setup.w, setup.h, drawn + contents[at], { fonts, pictures })
  }
  return { bytes: await savePdf(pdf), folios }
}

/** The inside of a printed book as a PDF at its trim size. */
export async function interior(book: BookObject, options: InteriorOptions = {}): Promise<Interior> {
  const setup = setupOf(options)
  const face = await loadFace()
  const tag = langTag(book.language)
  const type: Type = {
    face,
    hyphenate: hyphenator(book.language),
    sparing: setup.large || setup.young || !patternsFor(book.language),
    upper: text => text.toLocaleUpperCase(tag),
    language: tag,
  }
  const chapters = textChapters(book)
  const prepared = prepare(book, chapters, text => face.clean('regular', text))

  const letters = chapters.reduce((sum, one) => sum + one.text.length, 0)
  const { gutter, pages } = layOutWithGutter(type, prepared, setup, letters)
  if (options.stats) {
    const { floor, leading } = geometry(setup, gutter)
    Object.assign(options.stats, tally(type, pages, floor, leading))
  }
  const { bytes, folios } = await draw(type, face, prepared, setup, pages, gutter, book.language ? tag : '')
  const { title, subtitle, author, publisher, copyright, dedication, bio, reviewAsk } = book
  const around = [title, subtitle, author, publisher, copyright, dedication, bio, reviewAsk]
  // A scene break is drawn, whatever it was typed with.
  const story = prepared.chapters.flatMap(({ label, blocks }) => [
    label,
    ...blocks.flatMap(block => (block.type === 'p' ? block.runs.map(run => run.t) : [])),
  ])
  const text = [...around, ...story, ...prepared.extras.map(({ title }) => title)].join(' ')
  return {
    bytes,
    pages: pages.length,
    gutter,
    size: setup.size,
    words: countWords({ chapters }),
    folios,
    missing: missingLetters(fontkit, face.files.regular, settable(text)),
  }
}
