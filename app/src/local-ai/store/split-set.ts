import { statSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'

/** One piece of a GGUF model that was cut into several files: `name-00001-of-00003.gguf`. */
const SPLIT = /^(.+)-(\d{5})-of-(\d{5})\.gguf$/i

/** The set that a file belongs to, or null. */
export function splitSet(file: string) {
  const [, base, number, count] = SPLIT.exec(basename(file)) ?? []
  if (!base) return null
  /** Paths of all its pieces, in order: one by one, as a name can claim 99,999 of them. */
  function* parts() {
    for (let n = 1; n <= Number(count); n++)
      yield join(dirname(file), `${base}-${String(n).padStart(5, '0')}-of-${count}.gguf`)
  }
  return { first: Number(number) === 1, count: Number(count), parts, base }
}

/** Bytes of a file, a link followed; null when there is none. */
export function fileSize(file: string) {
  try {
    const found = statSync(file)
    return found.isFile() ? found.size : null
  } catch {
    return null
  }
}

/** Bytes of a model file, of all its pieces when it is the first of a set; null when one isn't there. */
export function wholeSize(file: string) {
  const set = splitSet(file)
  let total = 0
  for (const part of set?.first ? set.parts() : [file]) {
    const size = fileSize(part)
    if (size === null) return null
    total += size
  }
  return total
}
