import { PDFDocument, StandardFonts } from 'pdf-lib'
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

/** Pages that hold only a picture. */
export async function scanned() {
  const pdf = await PDFDocument.create()
  pdf.addPage([420, 595]).drawRectangle({ x: 40, y: 40, width: 300, height: 500 })
  return pdf.save()
}
