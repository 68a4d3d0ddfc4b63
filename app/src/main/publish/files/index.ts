import type { BookObject } from '../../../common/book-object.ts'
import { startWorker } from '../../../common/worker.ts'
import type { Interior, InteriorOptions } from './interior.ts'
import type { Job, MakerName, Makers, Report } from './makers.worker.ts'
import type { PictureBookOptions } from './picture-book.ts'
import type { ImagePdfOptions } from './picture-pdf.ts'

export { curl } from '../../../shell/pub-rules/curl.ts'
export { missingLetters } from './missing.ts'
export { gutterFor } from './sheet.ts'
export { blocks, countWords, langTag, leadIn, plain, runs } from './text.ts'

type Made<Name extends MakerName> = Awaited<ReturnType<Makers[Name]>>

/** Makes one file in a thread of its own: a long book must not hold up the suite. */
function make<Name extends MakerName>(
  maker: Name,
  args: Parameters<Makers[Name]>,
  onProgress?: InteriorOptions['onProgress'],
) {
  return new Promise<Made<Name>>((resolve, reject) => {
    const job: Job = { maker, args }
    const worker = startWorker('main/publish/files/makers.worker.ts', { workerData: job })
    worker.on('message', (report: Report) => {
      if ('made' in report) resolve(report.made as Made<Name>)
      else if ('failed' in report) reject(report.failed)
      else onProgress?.(report.done, report.total)
    })
    worker.on('error', reject)
    worker.on('exit', code => reject(new Error(`The file maker stopped (${code})`)))
  })
}

/** An EPUB 3 e-book. */
export const epub = (book: BookObject) => make('epub', [book])
/** A plain Word manuscript. */
export const docx = (book: BookObject) => make('docx', [book])
/** A picture book as a PDF for print. */
export const pictureBook = (book: BookObject, options?: PictureBookOptions) => make('pictureBook', [book, options])
/** A finished PDF with the front cover before it. */
export const withCover = (pdf: Uint8Array, cover?: Uint8Array | null, options?: { screen?: boolean }) =>
  make('withCover', [pdf, cover, options])
/** One picture as a one-page PDF. */
export const imagePdf = (picture: Uint8Array, options?: ImagePdfOptions) => make('imagePdf', [picture, options])

/** The inside of a printed book as a PDF. */
export async function interior(book: BookObject, options: InteriorOptions = {}): Promise<Interior> {
  const { onProgress, stats, ...plain } = options
  const heard: InteriorOptions['onProgress'] = (done, total) => {
    try {
      onProgress?.(done, total)
    } catch {
      // Whoever listens must not be able to stop the book.
    }
  }
  const { stats: tally, ...made } = await make('interior', [book, plain], heard)
  if (stats) Object.assign(stats, tally)
  return made
}
