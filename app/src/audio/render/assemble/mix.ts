import { writeAll, writeWhole } from '../../sound/files.ts'
import { peak } from '../../sound/sound.ts'
import { BLOCK, pcmWriter } from '../../sound/wav-blocks.ts'
import { HEADER_BYTES, wavHeader } from '../../sound/wav-format.ts'
import type { Room } from './room-tone.ts'

/** About -1 dBFS. */
const CEILING = 0.89

/** Sound placed in a recording; `at` counts samples from its start. */
export interface Placed {
  at: number
  samples: Float32Array
}

export interface Mix {
  /** In order, none over another. */
  pieces: Placed[]
  length: number
  room: Room | null
}

/** Plays a mix through one block: a whole chapter would take hundreds of megabytes. */
function play({ pieces, length, room }: Mix, use: (block: Float32Array) => void) {
  const whole = new Float32Array(BLOCK)
  const addRoom = room?.start()
  let next = 0
  for (let from = 0; from < length; from += BLOCK) {
    const block = whole.subarray(0, length - from)
    block.fill(0)
    for (let n = next; n < pieces.length && pieces[n].at < from + block.length; n++) {
      const { at, samples } = pieces[n]
      block.set(samples.subarray(Math.max(0, from - at), from + block.length - at), Math.max(0, at - from))
      if (at + samples.length <= from + block.length) next = n + 1
    }
    addRoom?.(block)
    use(block)
  }
}

/** What brings a mix under the ceiling; it is only played for this when it may pass it. */
function gainFor(mix: Mix) {
  const most = mix.pieces.reduce((loudest, { samples }) => Math.max(loudest, peak(samples)), 0)
  if (most + (mix.room?.most ?? 0) <= CEILING) return 1
  let loudest = 0
  play(mix, block => {
    loudest = Math.max(loudest, peak(block))
  })
  return Math.min(1, CEILING / loudest)
}

/** Writes a mix as a WAV file, as a whole made quieter when its peak would be too high. */
export function writeMix(file: string, mix: Mix, rate: number) {
  const gain = gainFor(mix)
  writeWhole(file, handle => {
    writeAll(handle, wavHeader(rate, mix.length * 2), HEADER_BYTES)
    const write = pcmWriter(handle)
    play(mix, block => {
      if (gain < 1) for (let n = 0; n < block.length; n++) block[n] *= gain
      write(block)
    })
  })
}
