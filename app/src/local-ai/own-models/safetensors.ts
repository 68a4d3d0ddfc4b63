import { closeSync, fstatSync, openSync, readSync } from 'node:fs'
import { MIB } from '../units.ts'

const HEADER_LIMIT = 200 * MIB
/** Far above any real model; it keeps a made-up header from filling the memory. */
const NAME_LIMIT = 1_000_000
const VALUE_LIMIT = 20 * NAME_LIMIT
const DEPTH_LIMIT = 1000

const [QUOTE, BACKSLASH, COMMA, COLON, OPEN, CLOSE, OPEN_LIST, CLOSE_LIST] = Buffer.from('"\\,:{}[]')
const [ZERO, NINE] = Buffer.from('09')
const LITERAL = /^(?:true|false|null|-?(?:0|[1-9]\d*)(?:\.\d+)?(?:[eE][+-]?\d+)?)$/

const notJson = () => new SyntaxError('not JSON')
const isSpace = (byte: number) => byte === 32 || byte === 10 || byte === 13 || byte === 9
const isDigit = (byte: number) => byte >= ZERO && byte <= NINE
const endsLiteral = (byte: number) => byte === COMMA || byte === CLOSE || byte === CLOSE_LIST || isSpace(byte)

/**
 * Walks through JSON without building it: a header may be 200 MB long, and made to take many times that as objects.
 * Every place is an offset into the bytes.
 */
class Walker {
  private values = 0

  constructor(readonly bytes: Buffer) {}

  space(at: number) {
    while (isSpace(this.bytes[at])) at++
    return at
  }

  expect(at: number, byte: number) {
    const found = this.space(at)
    if (this.bytes[found] !== byte) throw notJson()
    return found + 1
  }

  /** After the closing quote of the text that begins here. */
  text(at: number) {
    for (let n = this.expect(at, QUOTE); n < this.bytes.length; n++) {
      const byte = this.bytes[n]
      if (byte === QUOTE) return n + 1
      if (byte < 32) throw notJson()
      if (byte === BACKSLASH) n++
    }
    throw notJson()
  }

  read(from: number, to: number): unknown {
    return JSON.parse(this.bytes.toString('utf8', from, to))
  }

  /** After the value that begins here. */
  value(at: number, depth = 0): number {
    const from = this.space(at)
    const byte = this.bytes[from]
    if (depth > DEPTH_LIMIT || ++this.values > VALUE_LIMIT) throw notJson()
    if (byte === QUOTE) return this.text(from)
    if (byte === OPEN) return this.members(from, () => {}, depth)
    if (byte === OPEN_LIST) return this.list(from + 1, depth)
    return this.literal(from)
  }

  private literal(from: number) {
    let to = from
    while (isDigit(this.bytes[to])) to++
    // Nearly all are plain numbers: sizes and offsets.
    const plain = to > from && (to === from + 1 || this.bytes[from] !== ZERO) && endsLiteral(this.bytes[to])
    if (plain) return to
    while (to < this.bytes.length && !endsLiteral(this.bytes[to])) if (++to - from > 400) throw notJson()
    if (!LITERAL.test(this.bytes.toString('latin1', from, to))) throw notJson()
    return to
  }

  private list(at: number, depth: number) {
    let next = this.space(at)
    if (this.bytes[next] === CLOSE_LIST) return next + 1
    for (;;) {
      next = this.space(this.value(next, depth + 1))
      if (this.bytes[next] === CLOSE_LIST) return next + 1
      next = this.expect(next, COMMA)
    }
  }

  /** After the object that begins here; `visit` gets the places of each member's name and value. */
  members(at: number, visit: (name: [number, number], value: [number, number]) => void, depth = 0) {
    let next = this.space(this.expect(at, OPEN))
    if (this.bytes[next] === CLOSE) return next + 1
    for (;;) {
      const from = this.space(next)
      const to = this.text(from)
      const value = this.space(this.expect(to, COLON))
      const end = this.value(value, depth + 1)
      visit([from, to], [value, end])
      next = this.space(end)
      if (this.bytes[next] === CLOSE) return next + 1
      next = this.expect(next, COMMA)
    }
  }
}

export interface SafetensorsHeader {
  /** Of the tensors. */
  names: string[]
  /** The texts among the header's own notes. */
  meta: Map<string, string>
  error?: undefined
}

function readHeader(bytes: Buffer): SafetensorsHeader {
  const walker = new Walker(bytes)
  const names: string[] = []
  const meta = new Map<string, string>()
  const end = walker.members(0, (name, value) => {
    const key = String(walker.read(...name))
    if (names.length + meta.size >= NAME_LIMIT) throw notJson()
    if (key !== '__metadata__') names.push(key)
    else if (bytes[value[0]] === OPEN)
      walker.members(value[0], (note, text) => {
        if (bytes[text[0]] !== QUOTE || meta.size >= NAME_LIMIT) return
        meta.set(String(walker.read(...note)), String(walker.read(...text)))
      })
  })
  if (walker.space(end) !== bytes.length) throw notJson()
  return { names, meta }
}

/** The names of a safetensors file's tensors and its notes. Never throws. */
export function readSafetensors(file: string): SafetensorsHeader | { error: 'not-safetensors' | 'unreadable' } {
  let handle: number | undefined
  try {
    handle = openSync(file, 'r')
    const head = Buffer.alloc(8)
    if (readSync(handle, head, 0, 8, 0) < 8) return { error: 'unreadable' }
    const length = Number(head.readBigUInt64LE())
    if (length <= 2 || length > HEADER_LIMIT) return { error: 'not-safetensors' }
    if (fstatSync(handle).size < 8 + length) return { error: 'unreadable' }
    const bytes = Buffer.allocUnsafe(length)
    return readSync(handle, bytes, 0, length, 8) < length ? { error: 'unreadable' } : readHeader(bytes)
  } catch {
    return { error: 'not-safetensors' }
  } finally {
    if (handle !== undefined) closeSync(handle)
  }
}
