import { levels } from '../../src/audio/sound/sound.ts'
import { peak, readWav } from '../../src/audio/sound/wav.ts'
import { tagOf } from './take-file.ts'

const QUIET_DB = -45
const round = (value: number, places = 3) => Math.round(value * 10 ** places) / 10 ** places

/** The pitch of one stretch of samples, in Hz; 0 when it has none. */
function pitchAt(samples: Float32Array, rate: number, at: number, size: number) {
  const longest = Math.floor(rate / 65)
  if (at + size + longest > samples.length) return 0
  const alike = (lag: number) => {
    let product = 0
    let a = 0
    let b = 0
    for (let n = at; n < at + size; n++) {
      product += samples[n] * samples[n + lag]
      a += samples[n] ** 2
      b += samples[n + lag] ** 2
    }
    return a > size * 1e-4 ? product / Math.sqrt(a * b + 1e-12) : 0
  }
  let best = { lag: 0, likeness: 0.6 }
  for (let lag = Math.floor(rate / 400); lag <= longest; lag++) {
    const likeness = alike(lag)
    // Twice the length fits as well: only a clearly better one counts.
    if (likeness > best.likeness * 1.05) best = { lag, likeness }
  }
  return best.lag && rate / best.lag
}

function pitchOf(samples: Float32Array, rate: number) {
  const step = 4
  const low = new Float32Array(Math.floor(samples.length / step))
  for (let n = 0; n < low.length; n++)
    low[n] = (samples[n * step] + samples[n * step + 1] + samples[n * step + 2] + samples[n * step + 3]) / step
  const found: number[] = []
  for (let at = 0; at < low.length; at += rate / step / 8) {
    const hz = pitchAt(low, rate / step, Math.floor(at), 180)
    if (hz) found.push(hz)
  }
  return round(found.sort((a, b) => a - b)[Math.floor(found.length / 2)] ?? 0, 1)
}

/** The words of a text, each with the time it ends if they were equally quick. */
function timed(text: string, from: number, to: number) {
  const words = text.split(/\s+/).filter(Boolean)
  const length = words.join('').length || 1
  let said = 0
  return words.map(w => {
    said += w.length
    return { w, t1: round(from + ((to - from) * said) / length) }
  })
}

const pitches = new Map<string, number>()

function samplePitch(file: string) {
  const known = pitches.get(file)
  if (known !== undefined) return known
  const { samples, rate } = readWav(file)
  const pitch = pitchOf(samples, rate)
  pitches.set(file, pitch)
  return pitch
}

const SOME_WORDS = 'The stand-in hears that somebody speaks, but not the words.'

/** Speech swells and fades many times; silence and a hum don't. */
function soundsSpoken(decibels: readonly number[]) {
  const swell = Math.max(QUIET_DB, decibels.reduce((most, db) => Math.max(most, db), QUIET_DB) - 15)
  return decibels.filter((db, n) => db > swell && decibels[n - 1] <= swell).length >= 5
}

/** What the listen-back says of a take: its words as it was told them, the rest as it sounds. */
export function listen(wav: string, voiceWav: string | null | undefined) {
  const { samples, rate } = readWav(wav)
  const tag = tagOf(wav)
  const hop = Math.floor(rate * 0.02)
  const decibels = Array.from(levels(samples, hop))
  const loud = decibels.map(db => db > QUIET_DB)
  const first = Math.max(0, loud.indexOf(true))
  const last = loud.lastIndexOf(true)
  let pause = 0
  for (let n = first, quiet = 0; n <= last; n++) {
    quiet = loud[n] ? 0 : quiet + 1
    pause = Math.max(pause, quiet)
  }
  const secs = samples.length / rate
  const [lead, end] = [(first * hop) / rate, Math.min(secs, ((last + 1) * hop) / rate)]
  // A person's own recording carries no words.
  const heard = tag?.heard ?? (!voiceWav && soundsSpoken(decibels) ? SOME_WORDS : '')
  const sample = voiceWav ? tagOf(voiceWav) : null
  const same = !sample || !tag || sample.speaker.variant === tag.speaker.variant
  return {
    heard,
    words: timed(heard, lead, end),
    secs: round(secs),
    lead: round(lead),
    trail: round(secs - end),
    longest_pause: round((pause * hop) / rate),
    peak: round(peak(samples)),
    pitch: pitchOf(samples, rate),
    voice: voiceWav ? (same ? 0.93 : 0.55) : null,
    ref_pitch: voiceWav ? samplePitch(voiceWav) : 0,
  }
}
