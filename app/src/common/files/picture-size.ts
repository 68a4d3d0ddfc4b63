/** A larger picture would fill the memory of whoever opens it. */
export const MOST_PIXELS = 300_000_000

/** Start-of-frame markers; C4, C8 and CC in that range say other things. */
const startsFrame = (marker: number) => marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)
/** Markers without a length of their own. */
const isBare = (marker: number) => marker === 0x01 || (marker >= 0xd0 && marker <= 0xd8)

const sized = (w: number, h: number) => (w > 0 && h > 0 && w * h <= MOST_PIXELS ? { w, h } : null)

function jpegSize(view: DataView) {
  for (let at = 2; at + 10 <= view.byteLength; ) {
    const marker = view.getUint8(at + 1)
    // Any number of filling bytes may stand before a marker.
    if (view.getUint8(at) !== 0xff || marker === 0xff) at++
    else if (isBare(marker)) at += 2
    else if (startsFrame(marker)) return sized(view.getUint16(at + 7), view.getUint16(at + 5))
    else at += 2 + view.getUint16(at + 2)
  }
  return null
}

/** Width and height in pixels as a PNG's or JPEG's header states them; null for anything else, and for too many. */
export function pictureSize(bytes: Uint8Array) {
  if (bytes.length < 12) return null
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  if (view.getUint16(0) === 0xffd8) return jpegSize(view)
  return bytes.length > 24 && view.getUint32(0) === 0x89504e47 ? sized(view.getUint32(16), view.getUint32(20)) : null
}
