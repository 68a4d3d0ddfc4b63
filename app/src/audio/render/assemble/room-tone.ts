/**
 * White noise made dull by two filters, always the same: a chapter joined twice gives the same file. Each call adds the
 * next stretch of it to a block and gives the stretch's energy.
 */
function room(rate: number) {
  const keep = Math.exp((-2 * Math.PI * 1200) / rate)
  const carried = { state: 0x2545f491, first: 0, second: 0 }
  return (block: Float32Array, gain: number) => {
    let { state, first, second } = carried
    let energy = 0
    for (let n = 0; n < block.length; n++) {
      state ^= state << 13
      state ^= state >>> 17
      state ^= state << 5
      first = keep * first + (1 - keep) * (((state >>> 0) / 2 ** 32) * 2 - 1)
      second = keep * second + (1 - keep) * first
      energy += second * second
      block[n] += second * gain
    }
    Object.assign(carried, { state, first, second })
    return energy
  }
}

/** A recording's room sound. */
export interface Room {
  /** No sample of it is larger. */
  most: number
  /** Starts it anew: what this gives adds it to the recording's blocks, one after another. */
  start: () => (block: Float32Array) => void
}

/** A faint, steady room sound for a recording of `length` samples, `under` dB below its speech. */
export function roomFor(length: number, speechDb: number, rate: number, under = 60): Room {
  // Made once to be measured and again to be heard: an hour of it would take 350 MB.
  const measured = room(rate)
  const block = new Float32Array(65_536)
  let energy = 0
  for (let left = length; left > 0; left -= block.length) energy += measured(block.subarray(0, left), 0)
  const gain = 10 ** ((speechDb - under) / 20) / Math.sqrt(energy / length)
  const start = () => {
    const add = room(rate)
    return (samples: Float32Array) => {
      add(samples, gain)
    }
  }
  return { most: gain, start }
}

/** Adds the room sound to a whole recording, in place. */
export function roomTone(samples: Float32Array, speechDb: number, rate: number, under = 60) {
  if (samples.length) roomFor(samples.length, speechDb, rate, under).start()(samples)
  return samples
}
