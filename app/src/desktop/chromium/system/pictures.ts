import type { Sharp } from 'sharp'
import type { Picture } from '../../basic-types.ts'
import type { Pictures } from '../../types.ts'

/** Larger pictures are refused unread: they would fill the memory. */
const MOST_PIXELS = 300_000_000

/** Loaded when the first picture is: it takes a good part of a second. */
export const loadSharp = async () => (await import('sharp')).default

const bytesOf = async (made: Sharp) => new Uint8Array(await made.toBuffer())

function pictureOf(pixels: () => Sharp, width: number, height: number): Picture {
  return {
    width,
    height,
    async scale({ width: wide, height: high, quality = 'best' }) {
      const ratio = wide !== undefined ? wide / width : high !== undefined ? high / height : 1
      const size = {
        width: Math.max(1, Math.round(wide ?? width * ratio)),
        height: Math.max(1, Math.round(high ?? height * ratio)),
      }
      const data = await pixels()
        .resize({ ...size, fit: 'fill', kernel: quality === 'best' ? 'lanczos3' : 'cubic' })
        .png({ compressionLevel: 0 })
        .toBuffer()
      const sharp = await loadSharp()
      return pictureOf(() => sharp(data), size.width, size.height)
    },
    png: () => bytesOf(pixels().png()),
    jpeg: quality => bytesOf(pixels().flatten({ background: '#ffffff' }).jpeg({ quality, mozjpeg: false })),
  }
}

export const pictures: Pictures = {
  async open(source) {
    try {
      const sharp = await loadSharp()
      const isData = typeof source === 'string' && source.startsWith('data:')
      const input = isData ? Buffer.from(await (await fetch(source)).arrayBuffer()) : source
      const pixels = () => sharp(input, { limitInputPixels: MOST_PIXELS }).autoOrient()
      const { autoOrient } = await sharp(input, { limitInputPixels: MOST_PIXELS }).metadata()
      // A file may name its size and hold nothing: only the pixels tell.
      await pixels().resize(1, 1).raw().toBuffer()
      return pictureOf(pixels, autoOrient.width, autoOrient.height)
    } catch {
      return null
    }
  },
}
