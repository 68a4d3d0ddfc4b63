import { picture } from '../../../common/files/picture.ts'
import { pictureSize } from '../../../common/files/picture-size.ts'
import { addPage, coverBox, drawPicture, newPdf, savePdf } from './pdf-draw.ts'
import { PDFDocument } from './pdf-libraries.ts'
import { embedPicture } from './pdf-picture.ts'

const DOTS = 300

/** A finished interior with the front cover before it; on a screen without the cover's blank back. */
export async function withCover(bytes: Uint8Array, cover?: Uint8Array | null, { screen = false } = {}) {
  const found = picture(cover)
  const shape = found && pictureSize(found.bytes)
  if (!found || !shape) return bytes
  const pdf = await PDFDocument.load(bytes, { updateMetadata: false })
  const { width: w, height: h } = pdf.getPage(0).getSize()
  const content = coverBox('cover', shape, { x: 0, y: 0, w, h })
  addPage(pdf, w, h, content, { pictures: { cover: await embedPicture(pdf, found) } }, 0)
  if (!screen) addPage(pdf, w, h, '', {}, 1)
  return savePdf(pdf)
}

export interface ImagePdfOptions {
  title?: string
  author?: string
  widthIn?: number
  heightIn?: number
}

/** One picture as a one-page PDF, at its printed size or at 300 dots to the inch. */
export async function imagePdf(bytes: Uint8Array, { title, author, widthIn, heightIn }: ImagePdfOptions = {}) {
  const found = picture(bytes)
  const shape = found && pictureSize(found.bytes)
  if (!found || !shape) throw new Error('not a picture')
  const pdf = await newPdf({ title, author })
  const w = (widthIn || shape.w / DOTS) * 72
  const h = (heightIn || shape.h / DOTS) * 72
  addPage(pdf, w, h, drawPicture('art', { x: 0, y: 0, w, h }), { pictures: { art: await embedPicture(pdf, found) } })
  return savePdf(pdf)
}
