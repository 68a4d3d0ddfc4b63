import { parentPort, workerData } from 'node:worker_threads'
import type { BookObject } from '../../../common/book-object.ts'
import type { InteriorOptions } from './interior.ts'
import type { SettingTally } from './interior-tally.ts'
import type { PictureBookOptions } from './picture-book.ts'
import type { ImagePdfOptions } from './picture-pdf.ts'

/** Each maker is loaded when it is wanted: an e-book needs none of what PDFs are drawn with. */
const makers = {
  epub: async (book: BookObject) => (await import('./epub.ts')).epub(book),
  docx: async (book: BookObject) => (await import('./docx.ts')).docx(book),
  pictureBook: async (book: BookObject, options?: PictureBookOptions) =>
    (await import('./picture-book.ts')).pictureBook(book, options),
  withCover: async (pdf: Uint8Array, cover?: Uint8Array | null, options?: { screen?: boolean }) =>
    (await import('./picture-pdf.ts')).withCover(pdf, cover, options),
  imagePdf: async (picture: Uint8Array, options?: ImagePdfOptions) =>
    (await import('./picture-pdf.ts')).imagePdf(picture, options),
  /** What listens to the layout stays on the asking side, so progress and tally go there as messages. */
  async interior(book: BookObject, options?: InteriorOptions) {
    const { interior } = await import('./interior.ts')
    const stats: Partial<SettingTally> = {}
    const onProgress = (done: number, total: number) => report({ done, total })
    return { ...(await interior(book, { ...options, stats, onProgress })), stats }
  },
}

export type Makers = typeof makers
export type MakerName = keyof Makers
export interface Job {
  maker: MakerName
  args: unknown[]
}
export type Report = { done: number; total: number } | { made: unknown } | { failed: unknown }

const report = (message: Report) => parentPort?.postMessage(message)
const { maker, args } = workerData as Job

try {
  const make = makers[maker] as (...args: unknown[]) => unknown
  report({ made: await make(...args) })
} catch (failed) {
  report({ failed })
}
