import { PersonError } from '../../common/errors.ts'

/** Where the sound of a WAV file stands and how it is written. */
export interface WavInfo {
  /** 1 for whole numbers, 3 for floats. */
  format: number
  channels: number
  rate: number
  bits: number
  /** The byte where the sound starts. */
  start: number
  frames: number
  frameBytes: number
  secs: number
}

export const HEADER_BYTES = 44
const PCM = 1
const FLOAT = 3
const EXTENSIBLE = 0xfffe
const WIDTHS = [8, 16, 24, 32]

const notWav = (file: string) => new PersonError(`Not a WAV file: ${file}`, { code: 'wav' })
const broken = (file: string) => new PersonError(`Broken WAV file: ${file}`, { code: 'wav' })

/**
 * Reads a WAV file's headers. `read` gives up to `count` bytes from a place in the file, fewer at its end; the sound
 * itself is never asked for.
 */
export function describeWav(file: string, size: number, read: (at: number, count: number) => Buffer): WavInfo {
  const top = read(0, 12)
  if (top.length < 12 || top.toString('latin1', 0, 4) !== 'RIFF' || top.toString('latin1', 8) !== 'WAVE')
    throw notWav(file)
  let fmt: Buffer | null = null
  let data: { start: number; length: number } | null = null
  for (let at = 12; at + 8 <= size; ) {
    const head = read(at, 8)
    if (head.length < 8) break
    const id = head.toString('latin1', 0, 4)
    const length = head.readUInt32LE(4)
    const start = at + 8
    if (id === 'fmt ') fmt = read(start, Math.min(length, 40))
    if (id === 'data') data = { start, length: Math.min(length, size - start) }
    at = start + length + (length % 2)
  }
  if (!fmt || fmt.length < 16 || !data) throw broken(file)
  const code = fmt.readUInt16LE(0)
  const format = code === EXTENSIBLE && fmt.length >= 26 ? fmt.readUInt16LE(24) : code
  const channels = fmt.readUInt16LE(2)
  const rate = fmt.readUInt32LE(4)
  const bits = fmt.readUInt16LE(14)
  // Packed sound read as plain samples would be loud noise.
  const plain = [PCM, FLOAT, EXTENSIBLE].includes(format) && WIDTHS.includes(bits)
  if (!plain || !channels || !rate) throw broken(file)
  const frameBytes = (bits / 8) * channels
  const frames = Math.floor(data.length / frameBytes)
  return { format, channels, rate, bits, start: data.start, frames, frameBytes, secs: frames / rate }
}

function sampleReader({ bits, format }: WavInfo): (view: DataView, at: number) => number {
  if (bits === 32 && format === FLOAT)
    return (view, at) => {
      const value = view.getFloat32(at, true)
      // One broken sample would silence the whole chapter once its peak is brought down.
      return Number.isFinite(value) ? value : 0
    }
  if (bits === 16) return (view, at) => view.getInt16(at, true) / 2 ** 15
  if (bits === 24) return (view, at) => (view.getUint16(at, true) + view.getInt8(at + 2) * 2 ** 16) / 2 ** 23
  if (bits === 32) return (view, at) => view.getInt32(at, true) / 2 ** 31
  return (view, at) => (view.getUint8(at) - 128) / 128
}

/** Turns frames of a WAV file into mono samples, each the mean of its channels. */
export function wavDecoder(info: WavInfo) {
  const sample = sampleReader(info)
  const { channels } = info
  const width = info.bits / 8
  return (bytes: Uint8Array, frames: number, out: Float32Array) => {
    const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
    for (let n = 0, at = 0; n < frames; n++) {
      let sum = 0
      for (let channel = 0; channel < channels; channel++, at += width) sum += sample(view, at)
      out[n] = sum / channels
    }
  }
}

/** The header of a mono file, of 16-bit samples or of floats. */
export function wavHeader(rate: number, dataBytes: number, float = false) {
  const width = float ? 4 : 2
  const header = Buffer.alloc(HEADER_BYTES)
  header.write('RIFF', 0, 'latin1')
  header.writeUInt32LE(36 + dataBytes, 4)
  header.write('WAVEfmt ', 8, 'latin1')
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(float ? FLOAT : PCM, 20)
  header.writeUInt16LE(1, 22)
  header.writeUInt32LE(rate, 24)
  header.writeUInt32LE(rate * width, 28)
  header.writeUInt16LE(width, 32)
  header.writeUInt16LE(width * 8, 34)
  header.write('data', 36, 'latin1')
  header.writeUInt32LE(dataBytes, 40)
  return header
}
