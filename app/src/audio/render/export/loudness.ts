import { blockReader, wavInfo } from '../../sound/wav-blocks.ts'

/** The two filters of ITU-R BS.1770 that weigh sound as the ear does, for any rate. */
function earFilters(rate: number) {
  const shelf = Math.tan((Math.PI * 1681.974450955533) / rate)
  const high = 10 ** (3.999843853973347 / 20)
  const band = high ** 0.4996667741545416
  const q = 0.7071752369554196
  const a0 = 1 + shelf / q + shelf * shelf
  const cut = Math.tan((Math.PI * 38.13547087602444) / rate)
  const cutQ = 0.5003270373238773
  const c0 = 1 + cut / cutQ + cut * cut
  // The second filter weighs what comes in by 1, -2 and 1, which makes it louder the lower the rate: evened out here.
  const whole = a0 * c0
  return {
    shelf: {
      b0: (high + (band * shelf) / q + shelf * shelf) / whole,
      b1: (2 * (shelf * shelf - high)) / whole,
      b2: (high - (band * shelf) / q + shelf * shelf) / whole,
      a1: (2 * (shelf * shelf - 1)) / a0,
      a2: (1 - shelf / q + shelf * shelf) / a0,
    },
    cut: { a1: (2 * (cut * cut - 1)) / c0, a2: (1 - cut / cutQ + cut * cut) / c0 },
  }
}

const QUIETEST = -70
/** Loudness is sorted into steps of 0.01 LU up to +10 LUFS: a book's blocks would fill megabytes. */
const STEPS = 8000

/**
 * Measures the integrated loudness of mono sound as it passes. The converter's own filter gives the same to a tenth of a
 * decibel, but takes longer than most encodes.
 */
export function loudnessMeter(rate: number) {
  const { shelf, cut } = earFilters(rate)
  const counts = new Float64Array(STEPS)
  const sums = new Float64Array(STEPS)
  // Blocks of 400 ms, a new one every 100 ms.
  const step = Math.max(1, Math.round(rate / 10))
  const last = new Float64Array(4)
  let steps = 0
  let filled = 0
  let sum = 0
  /** What the two filters carry from one sample to the next. */
  const carried = new Float64Array(4)

  function closeStep() {
    last[steps++ % 4] = sum
    sum = 0
    filled = 0
    // What rings on in silence gets so small that it costs a hundred times as much to reckon with.
    if (carried.every(each => Math.abs(each) < 1e-20)) carried.fill(0)
    if (steps < 4) return
    const energy = (last[0] + last[1] + last[2] + last[3]) / (4 * step)
    const place = Math.min(STEPS - 1, Math.floor((loudness(energy) - QUIETEST) * 100))
    if (place < 0) return
    counts[place]++
    sums[place] += energy
  }

  /** The energy of a stretch. Its numbers stand in plain variables, which is ten times as fast. */
  function hear(samples: Float32Array, from: number, to: number) {
    const { b0, b1, b2, a1, a2 } = shelf
    const { a1: c1, a2: c2 } = cut
    let [s1, s2, t1, t2] = carried
    let energy = 0
    for (let n = from; n < to; n++) {
      const x = samples[n]
      const y = b0 * x + s1
      s1 = b1 * x - a1 * y + s2
      s2 = b2 * x - a2 * y
      const z = y + t1
      t1 = -2 * y - c1 * z + t2
      t2 = y - c2 * z
      energy += z * z
    }
    carried.set([s1, s2, t1, t2])
    return energy
  }

  function add(samples: Float32Array) {
    for (let from = 0; from < samples.length; ) {
      const to = Math.min(samples.length, from + step - filled)
      sum += hear(samples, from, to)
      filled += to - from
      from = to
      if (filled === step) closeStep()
    }
  }

  const meanFrom = (place: number) => {
    let energy = 0
    let count = 0
    for (let n = Math.max(0, place); n < STEPS; n++) {
      energy += sums[n]
      count += counts[n]
    }
    return energy / count
  }

  /** In LUFS; null when nothing was loud enough, or long enough, to count. */
  function lufs() {
    const all = loudness(meanFrom(0))
    if (!Number.isFinite(all)) return null
    return loudness(meanFrom(Math.round((all - 10 - QUIETEST) * 100)))
  }

  return { add, lufs }
}

const loudness = (energy: number) => -0.691 + 10 * Math.log10(energy)

/** A WAV file's integrated loudness in LUFS; null when it can't be read or is silent. */
export function loudnessOf(file: string) {
  try {
    const meter = loudnessMeter(wavInfo(file).rate)
    blockReader()(file, () => meter.add)
    return meter.lufs()
  } catch {
    return null
  }
}
