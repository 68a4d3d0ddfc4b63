// What a page, or a stored file, gives where a text, a number or bytes belong.

/** A text as it is, a number or a yes-or-no written out; '' for anything else. */
export const asText = (value: unknown) =>
  typeof value === 'string' ? value : typeof value === 'number' || typeof value === 'boolean' ? String(value) : ''

/** At most `length` units, never ending in half an emoji. */
export function cutText(value: unknown, length: number) {
  const text = asText(value)
  if (text.length <= length) return text
  const splitsPair = /^[\ud800-\udbff][\udc00-\udfff]/.test(text.slice(length - 1, length + 1))
  return text.slice(0, splitsPair ? length - 1 : length)
}

/** For names on disk: most have 255 bytes, and a Japanese letter takes three. */
export function cutBytes(text: string, bytes: number) {
  const { read } = new TextEncoder().encodeInto(text, new Uint8Array(Math.max(0, bytes)))
  return text.slice(0, read)
}

/** A number, or a text that reads as one; null and '' are 0. */
export function asNumber(value: unknown, otherwise = 0) {
  const number = typeof value === 'number' || typeof value === 'string' || value === null ? Number(value) : Number.NaN
  return Number.isFinite(number) ? number : otherwise
}

/** Null when they are no bytes. */
export function asBytes(value: unknown) {
  if (value instanceof ArrayBuffer) return new Uint8Array(value)
  return ArrayBuffer.isView(value) ? new Uint8Array(value.buffer, value.byteOffset, value.byteLength) : null
}
