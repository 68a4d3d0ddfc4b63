// Every file is made in a thread of its own: a long book must not hold up the suite, and a signal ends it where it is.

import type { BookObject } from '../../../common/records/book-object.ts'
import { thread } from '../../../common/thread.ts'
import type { Interior, InteriorOptions } from './interior.ts'
import type { Jobs } from './makers.worker.ts'
import type { PictureBookOptions } from './picture-book.ts'
import type { ImagePdfOptions } from './picture-pdf.ts'

export { isWholePicture } from '../../../common/files/picture.ts'
export { curl } from '../../../shell/pub-rules/curl.ts'
export { missingLetters } from './missing.ts'
export { gutterFor } from './sheet.ts'
export { blocks, countWords, langTag, leadIn, plain, runs } from './text.ts'
export type { Interior }

/** Several lanes, so that an e-book needn't wait behind a layout; a short rest, for the cover that follows one. */
const makers = thread<Jobs>('main/publish/files/makers.worker.ts', { lanes: 3, restMs: 5000 })

/** An EPUB 3 e-book. */
export const epub = (book: BookObject, signal?: AbortSignal) => makers.run('epub', book, { signal })
/** A plain Word manuscript. */
export const docx = (book: BookObject, signal?: AbortSignal) => makers.run('docx', book, { signal })
export const markdown = (book: BookObject, signal?: AbortSignal) => makers.run('markdown', book, { signal })
export const plainText = (book: BookObject, signal?: AbortSignal) => makers.run('plainText', book, { signal })
/** A picture book as a PDF for print. */
export const pictureBook = (book: BookObject, options?: PictureBookOptions, signal?: AbortSignal) =>
  makers.run('pictureBook', { book, options }, { signal })
/** A finished PDF with the front cover before it. */
export const withCover = (pdf: Uint8Array, cover?: Uint8Array | null, { screen = false } = {}, signal?: AbortSignal) =>
  makers.run('withCover', { pdf, cover, screen }, { signal })
/** One picture as a one-page PDF. */
export const imagePdf = (picture: Uint8Array, options?: ImagePdfOptions, signal?: AbortSignal) =>
  makers.run('imagePdf', { picture, options }, { signal })

/** The inside of a printed book as a PDF. */
export async function interior(book: BookObject, asked: InteriorOptions = {}, signal?: AbortSignal): Promise<Interior> {
  const { onProgress, ...options } = asked
  const heard = ([done, total]: [number, number]) => {
    try {
      onProgress?.(done, total)
    } catch {
      // Whoever listens must not be able to stop the book.
    }
  }
  const { stats, ...made } = await makers.run('interior', { book, options }, { signal, onProgress: heard })
  if (options.stats) Object.assign(options.stats, stats)
  return made
}
