import { Inflate } from 'fflate'
import { zipSum } from '../../../common/files/zip-sum.ts'
import { MAX_BYTES, tooLarge } from './failures.ts'

interface Entry {
  name: string
  method: number
  /** The CRC-32 of its content. */
  sum: number
  packedSize: number
  size: number
  /** Where its own header stands. */
  at: number
}

const DIRECTORY_END = 0x06054b50
const LARGE_DIRECTORY_LINK = 0x07064b50
const LISTED = 0x02014b50
const STORED = 0
const DEFLATED = 8
/** Stands for a number that is told in the entry's extra field for large archives. */
const ELSEWHERE = 0xffffffff

/** Tools that don't mark names as UTF-8 mostly write them so all the same. */
function nameOf(bytes: Buffer) {
  const utf8 = bytes.toString('utf8')
  return utf8.includes('\ufffd') ? bytes.toString('latin1') : utf8
}

function withLargeNumbers(entry: Entry, extra: Buffer) {
  for (let at = 0; at + 4 <= extra.length; at += 4 + extra.readUInt16LE(at + 2)) {
    if (extra.readUInt16LE(at) !== 1) continue
    const told = (['size', 'packedSize', 'at'] as const).filter(key => entry[key] === ELSEWHERE)
    for (const [n, key] of told.entries()) entry[key] = Number(extra.readBigUInt64LE(at + 4 + 8 * n))
  }
  return entry
}

/** The archive's own list of what it holds. It is read here because the unpacker tells nothing of the sums in it. */
function directory(zip: Buffer) {
  let end = zip.length - 22
  while (zip.readUInt32LE(end) !== DIRECTORY_END) end--
  const isLarge = end >= 20 && zip.readUInt32LE(end - 20) === LARGE_DIRECTORY_LINK
  let at = isLarge
    ? Number(zip.readBigUInt64LE(Number(zip.readBigUInt64LE(end - 12)) + 48))
    : zip.readUInt32LE(end + 16)
  const entries: Entry[] = []
  while (at + 46 <= end && zip.readUInt32LE(at) === LISTED) {
    const nameEnd = at + 46 + zip.readUInt16LE(at + 28)
    const extraEnd = nameEnd + zip.readUInt16LE(at + 30)
    const entry = {
      name: nameOf(zip.subarray(at + 46, nameEnd)),
      method: zip.readUInt16LE(at + 10),
      sum: zip.readUInt32LE(at + 16),
      packedSize: zip.readUInt32LE(at + 20),
      size: zip.readUInt32LE(at + 24),
      at: zip.readUInt32LE(at + 42),
    }
    entries.push(withLargeNumbers(entry, zip.subarray(nameEnd, extraEnd)))
    at = extraEnd + zip.readUInt16LE(at + 32)
  }
  return entries
}

/** Unpacked a little at a time, so that what stands before a fault is kept and a false size is soon found out. */
const STEP = 8192

/** As much of an entry as can be unpacked, and never more than it claims to hold. */
function contentOf(zip: Buffer, { method, packedSize, size, at }: Entry) {
  if (at + 30 > zip.length) return new Uint8Array()
  const start = at + 30 + zip.readUInt16LE(at + 26) + zip.readUInt16LE(at + 28)
  const packed = zip.subarray(start, start + packedSize)
  if (method !== DEFLATED) return packed.subarray(0, method === STORED ? size : 0)
  const content = new Uint8Array(size)
  let filled = 0
  const inflate = new Inflate(piece => {
    content.set(piece.subarray(0, Math.max(0, size - filled)), Math.min(filled, size))
    filled += piece.length
  })
  try {
    for (let from = 0; from < packed.length && filled < size; from += STEP)
      inflate.push(packed.subarray(from, from + STEP), from + STEP >= packed.length)
  } catch {
    // The sum tells that the rest is missing.
  }
  return content.subarray(0, Math.min(filled, size))
}

/**
 * The entries of a ZIP archive that are wanted, by name, and the names of those among them that are `spoilt`: not
 * what was packed. Throws when it is no archive. However much a small one claims to hold, no more is unpacked than
 * the largest book.
 */
export function unpack(archive: Uint8Array, wanted: (name: string) => boolean) {
  const zip = Buffer.from(archive.buffer, archive.byteOffset, archive.byteLength)
  const entries = directory(zip).filter(({ name }) => wanted(name))
  if (entries.reduce((total, { size, packedSize }) => total + Math.max(size, packedSize), 0) > MAX_BYTES)
    throw tooLarge()
  const files = new Map<string, Uint8Array>()
  const spoilt = new Set<string>()
  for (const entry of entries) {
    const content = contentOf(zip, entry)
    files.set(entry.name, content)
    if (zipSum(content) !== entry.sum) spoilt.add(entry.name)
  }
  return { files, spoilt }
}
