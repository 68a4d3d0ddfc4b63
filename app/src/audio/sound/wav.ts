import { readFileSync } from 'node:fs'
import { writeAll, writeWhole } from './files.ts'
import { pcmWriter } from './wav-blocks.ts'
import { describeWav, HEADER_BYTES, wavDecoder, wavHeader } from './wav-format.ts'

export { envelope, fadeEnds, peak, resample, speechLevel, trim } from './sound.ts'

/** A whole WAV file as mono samples from -1 to 1. Long sound that only passes through is streamed instead. */
export function readWav(file: string) {
  const bytes = readFileSync(file)
  const info = describeWav(file, bytes.length, (at, count) => bytes.subarray(at, at + count))
  const samples = new Float32Array(info.frames)
  wavDecoder(info)(bytes.subarray(info.start), info.frames, samples)
  return { samples, rate: info.rate }
}

/** Writes mono samples whole or not at all, as 16-bit numbers unless `float` is set. */
export function writeWav(file: string, samples: Float32Array, rate: number, { float = false } = {}) {
  writeWhole(file, handle => {
    writeAll(handle, wavHeader(rate, samples.length * (float ? 4 : 2), float), HEADER_BYTES)
    if (!float) return pcmWriter(handle)(samples)
    const held = samples.map(sample => Math.max(-1, Math.min(1, sample)))
    writeAll(handle, new Uint8Array(held.buffer), held.byteLength)
  })
}
