/** What a picture's own header says of it. */
export interface Picture {
  bytes: Uint8Array
  type: 'png' | 'jpg'
}

/** PNG or JPEG bytes, by their signature; anything else is no picture. */
export function picture(bytes?: Uint8Array | null): Picture | null {
  if (!bytes || bytes.length < 2) return null
  if (bytes[0] === 0x89 && bytes[1] === 0x50) return { bytes, type: 'png' }
  if (bytes[0] === 0xff && bytes[1] === 0xd8) return { bytes, type: 'jpg' }
  return null
}

/** Start-of-frame markers; C4, C8 and CC in that range say other things. */
const isFrame = (marker: number) => marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)

/** Width and height in pixels, or null when the header is broken. */
export function pictureSize({ bytes, type }: Picture) {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const sized = (w: number, h: number) => (w > 0 && h > 0 ? { w, h } : null)
  if (type === 'png') return bytes.length < 33 ? null : sized(view.getUint32(16), view.getUint32(20))
  let at = 2
  while (at + 9 < bytes.length) {
    if (bytes[at] !== 0xff) return null
    const marker = bytes[at + 1]!
    if (marker === 0xff) at++
    else if (isFrame(marker)) return sized(view.getUint16(at + 7), view.getUint16(at + 5))
    else if (marker === 0x01 || (marker >= 0xd0 && marker <= 0xd7)) at += 2
    else at += 2 + view.getUint16(at + 2)
  }
  return null
}
