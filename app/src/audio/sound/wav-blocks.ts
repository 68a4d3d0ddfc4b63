import { fstatSync } from 'node:fs'
import { readAll, withFile, writeAll } from './files.ts'
import { describeWav, type WavInfo, wavDecoder } from './wav-format.ts'

/** Sound frames read or written at a time. */
export const BLOCK = 65_536

function describeOpen(file: string, handle: number) {
  return describeWav(file, fstatSync(handle).size, (at, count) => {
    const bytes = Buffer.alloc(count)
    return bytes.subarray(0, readAll(handle, bytes, count, at))
  })
}

/** A WAV file's description, from its headers alone. */
export const wavInfo = (file: string) => withFile(file, 'r', handle => describeOpen(file, handle))

/**
 * Reads WAV files a block at a time, as mono samples. `begin` hears of a file before its sound and gives what is to
 * be done with each block, which holds until the next: every file passes through the same two buffers.
 */
export function blockReader() {
  let bytes = new Uint8Array(0)
  const samples = new Float32Array(BLOCK)
  return (file: string, begin: (info: WavInfo) => (block: Float32Array) => void) =>
    withFile(file, 'r', handle => {
      const info = describeOpen(file, handle)
      const use = begin(info)
      const decode = wavDecoder(info)
      // A broken header may tell of thousands of channels.
      const size = Math.min(BLOCK, info.frames) * info.frameBytes
      if (bytes.length < size) bytes = new Uint8Array(size)
      for (let done = 0; done < info.frames; ) {
        const wanted = Math.min(BLOCK, info.frames - done) * info.frameBytes
        const read = readAll(handle, bytes, wanted, info.start + done * info.frameBytes)
        const frames = Math.floor(read / info.frameBytes)
        // Cut short since its headers were read.
        if (!frames) break
        decode(bytes, frames, samples)
        use(samples.subarray(0, frames))
        done += frames
      }
      return info
    })
}

/** Writes samples as 16-bit numbers through one buffer. Samples beyond full scale are held to it. */
export function pcmWriter(handle: number) {
  const block = new Int16Array(BLOCK)
  const bytes = new Uint8Array(block.buffer)
  return (samples: Float32Array) => {
    for (let from = 0; from < samples.length; from += BLOCK) {
      const count = Math.min(BLOCK, samples.length - from)
      for (let n = 0; n < count; n++) block[n] = Math.floor(Math.max(-1, Math.min(1, samples[from + n])) * 32767 + 0.5)
      writeAll(handle, bytes, count * 2)
    }
  }
}
