import { readFileSync } from 'node:fs'
import { withFile, writeAll } from '../../sound/files.ts'

/** What is taken of an AAC file: the frames from `skip` up to `end`. */
export interface AacPiece {
  file: string
  skip: number
  /** All that follow when absent. */
  end?: number
}

/** The places at which a file's frames begin, and its end: each frame tells its length. */
function framesOf(bytes: Buffer) {
  const places = [0]
  for (let at = 0; at + 7 <= bytes.length && bytes.readUInt16BE(at) >> 4 === 0xfff; places.push(at))
    at += ((bytes[at + 3] & 3) << 11) | (bytes[at + 4] << 3) | (bytes[at + 5] >> 5)
  return places
}

/** Joins pieces of encoded sound into one file. */
export const joinAac = (pieces: readonly AacPiece[], into: string) =>
  withFile(into, 'w', out => {
    for (const { file, skip, end } of pieces) {
      const bytes = readFileSync(file)
      const places = framesOf(bytes)
      const [from, to] = [places[skip], places[end ?? places.length - 1]]
      if (!(from < to) || places[places.length - 1] !== bytes.length) throw new Error('A piece of the sound is cut off')
      writeAll(out, bytes.subarray(from, to), to - from)
    }
  })
