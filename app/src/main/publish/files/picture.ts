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
