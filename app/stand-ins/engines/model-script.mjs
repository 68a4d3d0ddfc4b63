import { closeSync, openSync, readSync } from 'node:fs'

const HEAD_BYTES = 100_000

/**
 * What a stand-in model's file says of how things go, in general and in the place `where`. Any other file has no
 * script, and loads well.
 */
export function scriptOf(file, where) {
  const head = Buffer.alloc(HEAD_BYTES)
  const handle = openSync(file, 'r')
  const text = head.toString('utf8', 0, readSync(handle, head))
  closeSync(handle)
  const script = text.startsWith('{') ? JSON.parse(text) : {}
  return { ...script, ...script[where] }
}
