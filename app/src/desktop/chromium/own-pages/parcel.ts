// A message as it travels on an own page's connection: a text, or with byte arrays their count and lengths as 32-bit
// numbers, then the text and the arrays one after another.

import { spellOut, unpack } from '../bridge/wire.ts'

const NUMBER = 4

export function toParcel(message: unknown): string | Uint8Array<ArrayBuffer> {
  const { json, bytes } = spellOut(message)
  if (!bytes.length) return json
  const parts = [new TextEncoder().encode(json), ...bytes]
  let at = NUMBER * (parts.length + 1)
  const parcel = new Uint8Array(parts.reduce((size, part) => size + part.length, at))
  const head = new DataView(parcel.buffer)
  head.setUint32(0, parts.length)
  parts.forEach((part, index) => {
    head.setUint32(NUMBER * (index + 1), part.length)
    parcel.set(part, at)
    at += part.length
  })
  return parcel
}

/** Throws on what is no parcel. Every byte array comes with a buffer of its own. */
export function fromParcel(parcel: string | Uint8Array): unknown {
  if (typeof parcel === 'string') return unpack({ json: parcel || 'null', bytes: [] })
  const head = new DataView(parcel.buffer, parcel.byteOffset, parcel.byteLength)
  const count = head.getUint32(0)
  let at = NUMBER * (count + 1)
  const parts: Uint8Array[] = []
  for (let index = 1; index <= count; index++) {
    const end = at + head.getUint32(NUMBER * index)
    if (end > parcel.length) throw new RangeError('The parcel is shorter than it says.')
    parts.push(new Uint8Array(parcel.subarray(at, end)))
    at = end
  }
  return unpack({ json: new TextDecoder().decode(parts[0]), bytes: parts.slice(1) })
}
