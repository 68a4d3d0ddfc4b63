// Each maker is loaded when it is wanted: an e-book needs none of what PDFs are drawn with.

import type { BookObject } from '../../../common/records/book-object.ts'
import { type Job, serve } from '../../../common/thread-jobs.ts'
import type { InteriorOptions } from './interior.ts'
import type { SettingTally } from './interior-tally.ts'
import type { PictureBookOptions } from './picture-book.ts'
import type { ImagePdfOptions } from './picture-pdf.ts'

const jobs = {
  epub: async (book: BookObject) => (await import('./epub.ts')).epub(book),
  docx: async (book: BookObject) => (await import('./docx.ts')).docx(book),
  markdown: async (book: BookObject) => (await import('./plain-copies.ts')).markdown(book),
  plainText: async (book: BookObject) => (await import('./plain-copies.ts')).plainText(book),
  pictureBook: async ({ book, options }: { book: BookObject; options?: PictureBookOptions }) =>
    (await import('./picture-book.ts')).pictureBook(book, options),
  withCover: async ({ pdf, cover, screen }: { pdf: Uint8Array; cover?: Uint8Array | null; screen?: boolean }) =>
    (await import('./picture-pdf.ts')).withCover(pdf, cover, { screen }),
  imagePdf: async ({ picture, options }: { picture: Uint8Array; options?: ImagePdfOptions }) =>
    (await import('./picture-pdf.ts')).imagePdf(picture, options),
  /** What listens to the layout stays on the asking side: the tally goes back with the pages. */
  async interior({ book, options }: { book: BookObject; options: InteriorOptions }, job: Job<[number, number]>) {
    const { interior } = await import('./interior.ts')
    const stats: Partial<SettingTally> | undefined = options.stats && {}
    const onProgress = (done: number, total: number) => job.progress([done, total])
    return { ...(await interior(book, { ...options, stats, onProgress })), stats }
  },
}

export type Jobs = typeof jobs
serve(jobs)
