import { basename } from 'node:path'
import { PersonError } from '../../../common/errors.ts'
import { withFile, writeAll, writeWhole } from '../../sound/files.ts'
import { BLOCK, blockReader } from '../../sound/wav-blocks.ts'
import { HEADER_BYTES, wavHeader } from '../../sound/wav-format.ts'
import { loudnessMeter } from './loudness.ts'

const RATE = 24_000
/** A WAV file tells its length in 32 bits. */
const LONGEST_DATA = 2 ** 32 - 1 - 36

export interface Joined {
  /** The second at which each part begins. */
  starts: number[]
  secs: number
  /** Of sound written. */
  bytes: number
  rate: number
}

/** Writes the sound of WAV files one after another, as 16-bit samples, with `gap` seconds of quiet after each. */
function pour(files: string[], out: number, gap: number, heard?: (block: Float32Array) => void): Joined {
  const read = blockReader()
  const block = new Int16Array(BLOCK)
  const bytes = new Uint8Array(block.buffer)
  const quiet = Math.round(gap * RATE)
  const starts: number[] = []
  let frames = 0
  const write = (count: number) => {
    writeAll(out, bytes, count * 2)
    frames += count
  }
  for (const file of files) {
    starts.push(frames / RATE)
    read(file, ({ rate }) => {
      if (rate !== RATE)
        throw new PersonError(`A recording has the wrong format (${basename(file)}). Record that chapter again.`, {
          code: 'wrong_format',
        })
      return samples => {
        heard?.(samples)
        for (let n = 0; n < samples.length; n++)
          block[n] = Math.max(-32768, Math.min(32767, Math.floor(samples[n] * 32767 + 0.5)))
        write(samples.length)
      }
    })
    if (quiet) block.fill(0)
    for (let left = quiet; left > 0; left -= BLOCK) write(Math.min(left, BLOCK))
  }
  return { starts, secs: frames / RATE, bytes: frames * 2, rate: RATE }
}

/** Joins into a file of bare samples, however long the book, and measures its loudness on the way. */
export function pourRaw(files: string[], raw: string, gap = 0) {
  const meter = loudnessMeter(RATE)
  const joined = withFile(raw, 'w', out => pour(files, out, gap, meter.add))
  return { ...joined, lufs: meter.lufs() }
}

/** Joins into a WAV file, written whole or not at all. */
export const pourWav = (files: string[], wav: string, gap = 0) =>
  writeWhole(wav, out => {
    writeAll(out, new Uint8Array(HEADER_BYTES), HEADER_BYTES)
    const joined = pour(files, out, gap)
    writeAll(out, wavHeader(RATE, Math.min(joined.bytes, LONGEST_DATA)), HEADER_BYTES, 0)
    return joined
  })
