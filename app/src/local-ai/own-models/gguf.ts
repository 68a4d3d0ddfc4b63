import { closeSync, openSync, readSync } from 'node:fs'
import { MIB } from '../units.ts'

/** No byte beyond is read: the keys stand at the head of the file. */
const READ_LIMIT = 96 * MIB
const STRING_LIMIT = 64 * MIB
const KEY_LIMIT = 100_000
const CHUNK = MIB
const KEPT_LENGTH = 200

export type GgufValue = string | number | boolean
export type GgufError = 'not-gguf' | 'gguf-version' | 'unreadable'

const KEPT = new Set([
  'general.architecture',
  'general.name',
  'general.basename',
  'general.finetune',
  'general.size_label',
  'general.license',
  'general.file_type',
  'general.type',
  'split.count',
  'clip.has_vision_encoder',
  'clip.projector_type',
])
const KEPT_OF_ANY = /^[a-z0-9_.-]+\.(context_length|expert_count|expert_used_count|block_count|pooling_type)$/

const STRING = 8
const ARRAY = 9

/** Bytes of each value type that has a fixed size, and how it is read. */
const SCALAR = new Map<number, [bytes: number, read: (bytes: Buffer) => number | boolean]>([
  [0, [1, bytes => bytes.readUInt8()]],
  [1, [1, bytes => bytes.readInt8()]],
  [2, [2, bytes => bytes.readUInt16LE()]],
  [3, [2, bytes => bytes.readInt16LE()]],
  [4, [4, bytes => bytes.readUInt32LE()]],
  [5, [4, bytes => bytes.readInt32LE()]],
  [6, [4, bytes => bytes.readFloatLE()]],
  [7, [1, bytes => bytes.readUInt8() !== 0]],
  [10, [8, bytes => Number(bytes.readBigUInt64LE())]],
  [11, [8, bytes => Number(bytes.readBigInt64LE())]],
  [12, [8, bytes => bytes.readDoubleLE()]],
])

/** Used for every file in turn: fresh memory takes longer than the reading. */
const chunk = Buffer.allocUnsafeSlow(CHUNK)

class Reader {
  private at = 0
  private buffer = chunk.subarray(0, 0)
  private start = 0

  constructor(private readonly handle: number) {}

  skip(bytes: number) {
    if (this.at + bytes > READ_LIMIT) throw new Error('past the read limit')
    this.at += bytes
  }

  /** The next bytes, good until the next call. */
  take(bytes: number) {
    const from = this.at
    this.skip(bytes)
    if (from < this.start || this.at > this.start + this.buffer.length) {
      const room = bytes > CHUNK ? Buffer.allocUnsafe(bytes) : chunk
      const length = Math.min(room.length, READ_LIMIT - from)
      this.buffer = room.subarray(0, readSync(this.handle, room, 0, length, from))
      this.start = from
      if (this.buffer.length < bytes) throw new Error('the file ends early')
    }
    return this.buffer.subarray(from - this.start, this.at - this.start)
  }

  u32() {
    return this.take(4).readUInt32LE()
  }

  u64() {
    const n = Number(this.take(8).readBigUInt64LE())
    if (n > Number.MAX_SAFE_INTEGER) throw new Error('number too large')
    return n
  }

  private length() {
    const length = this.u64()
    if (length > STRING_LIMIT) throw new Error('string too long')
    return length
  }

  string() {
    return this.take(this.length()).toString('utf8')
  }

  skipString() {
    this.skip(this.length())
  }
}

/** Reads past a value; gives it when it is to be kept (of a list, its length). */
function readValue(reader: Reader, type: number, keep: boolean): GgufValue | undefined {
  const scalar = SCALAR.get(type)
  if (scalar) {
    const [bytes, read] = scalar
    if (keep) return read(reader.take(bytes))
    reader.skip(bytes)
  } else if (type === STRING) {
    if (keep) return reader.string().slice(0, KEPT_LENGTH)
    reader.skipString()
  } else if (type === ARRAY) {
    const itemType = reader.u32()
    const count = reader.u64()
    const item = SCALAR.get(itemType)
    if (item) reader.skip(item[0] * count)
    else for (let n = 0; n < count; n++) readValue(reader, itemType, false)
    if (keep) return count
  } else throw new Error(`unknown value type ${type}`)
  return undefined
}

function readKeys(reader: Reader) {
  if (reader.take(4).toString('latin1') !== 'GGUF') return { error: 'not-gguf' as const }
  const version = reader.u32()
  if (version !== 2 && version !== 3) return { error: 'gguf-version' as const }
  reader.skip(8)
  const count = reader.u64()
  if (count > KEY_LIMIT) return { error: 'not-gguf' as const }
  const keys = new Map<string, GgufValue>()
  for (let n = 0; n < count; n++) {
    const name = reader.string()
    // The tokenizer's lists run to megabytes and say nothing here.
    if (name.startsWith('tokenizer.')) break
    const value = readValue(reader, reader.u32(), KEPT.has(name) || KEPT_OF_ANY.test(name))
    if (value !== undefined) keys.set(name, value)
  }
  return { keys }
}

/** What a GGUF file says of itself, up to its tokenizer. Never throws. */
export function readGguf(file: string): { keys: Map<string, GgufValue>; error?: undefined } | { error: GgufError } {
  let handle: number | undefined
  try {
    handle = openSync(file, 'r')
    return readKeys(new Reader(handle))
  } catch {
    return { error: 'unreadable' }
  } finally {
    if (handle !== undefined) closeSync(handle)
  }
}
