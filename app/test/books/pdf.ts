import { constants, deflateRawSync, deflateSync } from 'node:zlib'
import { PDFDocument, PDFHexString, PDFName, type PDFRef, StandardFonts } from 'pdf-lib'
import { STORY, wrapped } from './story.ts'

/** The story as a PDF: each chapter on a page of its own, its lines set one by one, with page numbers. */
export async function setPages() {
  const pdf = await PDFDocument.create()
  pdf.setTitle(`Microsoft Word - salt road final.docx`)
  pdf.setAuthor(STORY.author)
  // The same bytes each time.
  pdf.setCreationDate(new Date(0))
  pdf.setModificationDate(new Date(0))
  const font = await pdf.embedFont(StandardFonts.TimesRoman)
  for (const [n, { title, paragraphs }] of STORY.chapters.entries()) {
    const page = pdf.addPage([420, 595])
    let y = 540
    const line = (text: string, x = 50) => page.drawText(text, { x, y, size: 11, font })
    line(title)
    y -= 30
    for (const text of paragraphs) {
      for (const row of wrapped(text, 60)) {
        line(row)
        y -= 14
      }
    }
    y = 30
    line(`${n + 1}`, 205)
  }
  return pdf.save()
}

/** Filler for chapters of a real one's length; the same each time. */
const rain = (words: number) => Array.from({ length: words }, (_, n) => ['rain', 'on', 'the', 'quay,'][n % 4]).join(' ')

/**
 * A book whose chapters have names without numbers, each over 300 words on a page of its own, after a title page.
 * `size` is that of the names; the text has 11.
 */
export async function namedChapters(titles: readonly string[], size: number) {
  const pdf = await PDFDocument.create()
  const font = await pdf.embedFont(StandardFonts.TimesRoman)
  const cover = pdf.addPage([420, 595])
  cover.drawText(STORY.title, { x: 90, y: 400, size: 30, font })
  cover.drawText(STORY.author, { x: 90, y: 360, size: 18, font })
  const starts = titles.map(title => {
    const page = pdf.addPage([420, 595])
    page.drawText(wrapped(title, 30).join('\n'), { x: 50, y: 520, size, font, lineHeight: size * 1.2 })
    const text = wrapped(`It began with ${rain(300)} and then it ended.`, 60).join('\n')
    page.drawText(text, { x: 50, y: 450, size: 11, font, lineHeight: 14 })
    return page.ref
  })
  return { pdf, starts }
}

/** Gives a PDF the contents list that readers show beside its pages. */
export function addOutline(pdf: PDFDocument, entries: readonly [title: string, page: PDFRef][]) {
  const { context } = pdf
  const root = context.nextRef()
  const refs = entries.map(() => context.nextRef())
  for (const [n, [title, page]] of entries.entries()) {
    const beside = { ...(n > 0 && { Prev: refs[n - 1] }), ...(n < refs.length - 1 && { Next: refs[n + 1] }) }
    const entry = { Title: PDFHexString.fromText(title), Parent: root, Dest: [page, 'Fit'], ...beside }
    context.assign(refs[n], context.obj(entry))
  }
  context.assign(root, context.obj({ Type: 'Outlines', First: refs[0], Last: refs.at(-1)!, Count: refs.length }))
  pdf.catalog.set(PDFName.of('Outlines'), root)
}

/** Pages that hold only a picture. */
export async function scanned() {
  const pdf = await PDFDocument.create()
  pdf.addPage([420, 595]).drawRectangle({ x: 40, y: 40, width: 300, height: 500 })
  return pdf.save()
}

/** A file of a few kilobytes whose only page unpacks to so many megabytes of blanks. */
export async function packedTwice(megabytes: number) {
  const megabyte = deflateRawSync(Buffer.alloc(1 << 20, ' '), { finishFlush: constants.Z_FULL_FLUSH })
  const once = Buffer.concat([Buffer.of(0x78, 0x9c), ...Array(megabytes).fill(megabyte), Buffer.of(3, 0, 0, 0, 0, 0)])
  const pdf = await PDFDocument.create()
  const stream = pdf.context.stream(deflateSync(once), { Filter: ['FlateDecode', 'FlateDecode'] })
  pdf.addPage().node.set(PDFName.of('Contents'), pdf.context.register(stream))
  return pdf.save()
}
