import { readAll, withFile } from '../../audio/files.ts'

/** More than any picture keeps before its size. */
const FRONT = 4 * 1024 * 1024
/** JPEG markers without a length of their own. */
const bare = (marker: number) => marker === 0xd8 || marker === 0x01 || (marker >= 0xd0 && marker <= 0xd7)
const startsFrame = (marker: number) => marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)

function jpegSize(bytes: Buffer) {
  for (let at = 2; at + 10 <= bytes.length; ) {
    const marker = bytes[at + 1]
    // Any number of such bytes may stand before a marker.
    if (bytes[at] !== 0xff || marker === 0xff) at++
    else if (bare(marker)) at += 2
    else if (startsFrame(marker)) return { w: bytes.readUInt16BE(at + 7), h: bytes.readUInt16BE(at + 5) }
    else at += 2 + bytes.readUInt16BE(at + 2)
  }
  return null
}

/** The size of a PNG or JPEG picture in pixels; null for anything else. */
export function imageSize(file: string) {
  try {
    const front = Buffer.alloc(FRONT)
    const bytes = front.subarray(
      0,
      withFile(file, 'r', handle => readAll(handle, front, FRONT, 0)),
    )
    if (bytes.length > 24 && bytes.readUInt32BE(0) === 0x89504e47)
      return { w: bytes.readUInt32BE(16), h: bytes.readUInt32BE(20) }
    return bytes[0] === 0xff && bytes[1] === 0xd8 ? jpegSize(bytes) : null
  } catch {
    return null
  }
}
