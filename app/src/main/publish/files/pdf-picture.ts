import type { PDFRef } from 'pdf-lib'
import type { Picture } from '../../../common/files/picture.ts'
import { type PDFDocument, PDFName } from './pdf-libraries.ts'

const COLOURS: Record<number, { space: 'DeviceGray' | 'DeviceRGB'; count: number }> = {
  0: { space: 'DeviceGray', count: 1 },
  2: { space: 'DeviceRGB', count: 3 },
}

/** The parts of a PNG whose compressed pixels a PDF can hold as they are; null for any other. */
function plainPng(bytes: Uint8Array) {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  if (bytes.length < 33) return null
  const [depth, colour, interlaced] = [bytes[24], bytes[25]!, bytes[28]]
  const colours = COLOURS[colour]
  if (depth !== 8 || !colours || interlaced) return null
  const data: Uint8Array[] = []
  for (let at = 8; at + 12 <= bytes.length; ) {
    const length = view.getUint32(at)
    const type = String.fromCharCode(...bytes.subarray(at + 4, at + 8))
    if (type === 'tRNS') return null
    if (type === 'IDAT') data.push(bytes.subarray(at + 8, at + 8 + length))
    at += 12 + length
  }
  return { w: view.getUint32(16), h: view.getUint32(20), ...colours, data: Buffer.concat(data) }
}

/** On white, as the paper is: printers ask for files without transparent pictures. */
async function flattened(bytes: Uint8Array) {
  const { default: sharp } = await import('sharp')
  return sharp(bytes).flatten({ background: '#fff' }).toColourspace('srgb').png({ compressionLevel: 6 }).toBuffer()
}

/** Puts a picture into the document, JPEG and most PNG pixels as they are, and gives what pages draw. */
export async function embedPicture(pdf: PDFDocument, { bytes, type }: Picture): Promise<PDFRef> {
  // The PDF writer reads a JPEG from the start of its buffer, wherever the bytes lie in it.
  if (type === 'jpg') return (await pdf.embedJpg(bytes.byteOffset ? new Uint8Array(bytes) : bytes)).ref
  const png = plainPng(bytes) ?? plainPng(await flattened(bytes))
  if (!png) return (await pdf.embedPng(bytes)).ref
  const { w, h, space, count, data } = png
  const image = pdf.context.stream(data, {
    Type: 'XObject',
    Subtype: 'Image',
    Width: w,
    Height: h,
    ColorSpace: space,
    BitsPerComponent: 8,
    Filter: 'FlateDecode',
    DecodeParms: { Predictor: 15, Colors: count, BitsPerComponent: 8, Columns: w },
  })
  image.dict.set(PDFName.of('Interpolate'), pdf.context.obj(true))
  return pdf.context.register(image)
}
