// Whether a file was cut short, by a power cut or a dying disk. For the worker.

import { closeSync, openSync, readSync } from 'node:fs'

/** They end by themselves and are written whole, so a beginning alone is never what somebody wanted to keep. */
const WHOLE = /\.(?:json|png|jpe?g|webp|wav)$/i
const PIECE = 2 ** 20

/** The file holds the beginning of the other and no more: nothing is lost when that takes its place. */
export function isCutShort(file: string, whole: string) {
  if (!WHOLE.test(file)) return false
  const handles: number[] = []
  try {
    for (const path of [file, whole]) handles.push(openSync(path, 'r'))
    const [own, other] = [Buffer.alloc(PIECE), Buffer.alloc(PIECE)]
    for (let at = 0; ; at += PIECE) {
      const [length, there] = [readSync(handles[0], own, 0, PIECE, at), readSync(handles[1], other, 0, PIECE, at)]
      if (length > there || own.compare(other, 0, length, 0, length)) return false
      if (length < PIECE) return length < there || readSync(handles[1], other, 0, 1, at + length) > 0
    }
  } catch {
    return false
  } finally {
    handles.forEach(closeSync)
  }
}
