const SPEECH_DB = -45

const db = (meanSquare: number) => 10 * Math.log10(meanSquare + 1e-12)

/** Levels in dB of windows that follow one another; the last may be shorter. */
export function levels(samples: Float32Array, hop: number) {
  const list = new Float64Array(Math.ceil(samples.length / hop))
  for (let n = 0; n < list.length; n++) {
    const end = Math.min(samples.length, (n + 1) * hop)
    let sum = 0
    for (let at = n * hop; at < end; at++) sum += samples[at] * samples[at]
    list[n] = db(sum / (end - n * hop))
  }
  return list
}

/** Levels in dB of 20 ms windows of `hop` samples. */
export function envelope(samples: Float32Array, rate: number) {
  const hop = Math.max(1, Math.floor(rate * 0.02))
  return { db: levels(samples, hop), hop }
}

/** The stretch between the first and the last sound, with `margin` seconds kept around it; empty when all is quiet. */
export function trim(samples: Float32Array, rate: number, floor = SPEECH_DB, margin = 0.08) {
  const { db, hop } = envelope(samples, rate)
  const first = db.findIndex(level => level >= floor)
  if (first < 0) return samples.subarray(0, 0)
  const last = db.findLastIndex(level => level >= floor)
  const kept = Math.floor(margin * rate)
  return samples.subarray(Math.max(0, first * hop - kept), Math.min(samples.length, (last + 1) * hop + kept))
}

/** Brings samples to another rate by straight lines between them. */
export function resample(samples: Float32Array, from: number, to: number) {
  if (from === to) return samples
  const out = new Float32Array(Math.round((samples.length * to) / from))
  for (let n = 0; n < out.length; n++) {
    const place = (n * from) / to
    const before = Math.floor(place)
    const part = place - before
    out[n] = (samples[before] ?? 0) * (1 - part) + (samples[before + 1] ?? 0) * part
  }
  return out
}

/** Fades both ends in place, so that pieces join without a click. */
export function fadeInPlace(samples: Float32Array, rate: number, ms = 6) {
  const fade = Math.min(Math.floor((rate * ms) / 1000), Math.floor(samples.length / 2))
  for (let n = 0; n < fade; n++) {
    samples[n] *= n / fade
    samples[samples.length - 1 - n] *= n / fade
  }
  return samples
}

export const fadeEnds = (samples: Float32Array, rate: number, ms = 6) => fadeInPlace(samples.slice(), rate, ms)

/** Roughly how loud the speech is, in dB, to match takes with each other; -99 when nothing is voiced. */
export function speechLevel(samples: Float32Array, rate: number) {
  const voiced = envelope(samples, rate)
    .db.filter(level => level > SPEECH_DB)
    .sort()
  return voiced[Math.floor(voiced.length * 0.6)] ?? -99
}

export function peak(samples: Float32Array) {
  let most = 0
  for (let n = 0; n < samples.length; n++) most = Math.max(most, Math.abs(samples[n]))
  return most
}
