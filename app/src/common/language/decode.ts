// Bytes 80-9F of Windows-1252. The runtime's own decoder reads them as control characters.
const HIGH = '€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008dŽ\u008f\u0090‘’“”•–—˜™š›œ\u009džŸ'
const LATIN = new Set([
  'windows-1252',
  'cp1252',
  'x-cp1252',
  'iso-8859-1',
  'iso8859-1',
  'latin1',
  'l1',
  'ascii',
  'us-ascii',
])

function decodeLatin(bytes: Uint8Array) {
  const text = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('latin1')
  return text.replace(/[\u0080-\u009f]/g, c => HIGH[c.charCodeAt(0) - 0x80])
}

/**
 * Bytes as text under a web label ("utf-8", "windows-1251", "shift_jis" …); a byte-order mark is dropped.
 * Throws on an unknown label and, with `strict`, on bytes that the encoding doesn't have.
 */
export function decodeBytes(bytes: Uint8Array, label = 'utf-8', strict = false) {
  const name = label.trim().toLowerCase()
  return LATIN.has(name) ? decodeLatin(bytes) : new TextDecoder(name, { fatal: strict }).decode(bytes)
}
