// Makes the heads of model files, for tests: what they say of themselves, with nothing behind it.
import { mkdirSync, truncateSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

const u32 = (n: number) => {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32LE(n)
  return bytes
}
const u64 = (n: number | bigint) => {
  const bytes = Buffer.alloc(8)
  bytes.writeBigUInt64LE(BigInt(n))
  return bytes
}
const text = (value: string) => Buffer.concat([u64(Buffer.byteLength(value)), Buffer.from(value)])

export type Key = string | number | string[] | number[]

function value(key: Key): Buffer {
  if (typeof key === 'string') return Buffer.concat([u32(8), text(key)])
  if (typeof key === 'number') return Buffer.concat([u32(4), u32(key)])
  const items = key.map(item => value(item).subarray(4))
  return Buffer.concat([u32(9), u32(typeof key[0] === 'string' ? 8 : 4), u64(key.length), ...items])
}

/** The head of a GGUF file with these keys, in order. */
export const gguf = (keys: Record<string, Key>, { version = 3, count = Object.keys(keys).length } = {}) =>
  Buffer.concat([
    Buffer.from('GGUF'),
    u32(version),
    u64(1),
    u64(count),
    ...Object.entries(keys).flatMap(([name, key]) => [text(name), value(key)]),
  ])

/** The head of a safetensors file: its tensors' names, and its notes. */
export function safetensors(names: string[], notes?: Record<string, string>) {
  const tensors = names.map(name => [name, { dtype: 'F16', shape: [1, 2], data_offsets: [0, 4] }])
  const head = Buffer.from(JSON.stringify({ ...(notes && { __metadata__: notes }), ...Object.fromEntries(tensors) }))
  return Buffer.concat([u64(head.length), head])
}

/** Writes a file that begins like this and is so many bytes long, without taking the room. */
export function writeModel(file: string, head: Buffer | string, size = 0) {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, head)
  if (size > head.length) truncateSync(file, size)
  return file
}
