// Names for exports that every system takes, and that never replace an earlier file.

import { extname, join } from 'node:path'
import { fileName, wholeName } from '../../common/files/file-name.ts'

const LONGEST = 150
/** File systems count a name's bytes, 255 at most; a number and a temporary ending may still be added. */
const MOST_BYTES = 235

const LIMITS = { sign: '-', most: LONGEST, bytes: MOST_BYTES }

export const safeName = (name: unknown) => fileName(name, 'comic', LIMITS)

/** A safe name with the ending that the file came with: cut blindly, a long "….exe.png" would become a program. */
export function exportName(name: string) {
  const dot = name.lastIndexOf('.')
  const ending = name.slice(dot)
  const letters = [...safeName(name.slice(0, dot))]
  const whole = () => letters.join('') + ending
  while (letters.length > 1 && (whole().length > LONGEST || Buffer.byteLength(whole()) > MOST_BYTES)) letters.pop()
  return whole()
}

/** "Page.png", then "Page (2).png" and so on. */
export function uniquePath(dir: string, name: unknown, exists: (path: string) => boolean) {
  const safe = wholeName(name, 'comic', LIMITS)
  const ending = extname(safe)
  const base = safe.slice(0, safe.length - ending.length)
  let path = join(dir, safe)
  for (let number = 2; exists(path); number++) path = join(dir, `${base} (${number})${ending}`)
  return path
}
