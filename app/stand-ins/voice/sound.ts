import { spawn } from 'node:child_process'
import { peak, resample, trim } from '../../src/audio/sound/sound.ts'
import { describeWav, wavDecoder } from '../../src/audio/sound/wav-format.ts'
import type { Speaker } from './speakers.ts'
import { RATE } from './take-file.ts'

/** Words a minute at speed 1. */
const PACE = 165

export interface Saying {
  text: string
  speaker: Speaker
  speed: number
  /** Other seeds read a little differently. */
  seed: number
}

/** Its English voices spell out any other letters: "Chinese letter, Chinese letter". */
const SCRIPTS: readonly (readonly [letters: RegExp, language: string])[] = [
  [/\p{Script=Han}/gu, 'cmn'],
  [/[\p{Script=Hiragana}\p{Script=Katakana}]/gu, 'ja'],
  [/\p{Script=Hangul}/gu, 'ko'],
  [/\p{Script=Cyrillic}/gu, 'ru'],
  [/\p{Script=Greek}/gu, 'el'],
  [/\p{Script=Arabic}/gu, 'ar'],
  [/\p{Script=Devanagari}/gu, 'hi'],
]

/** The language whose letters a text has most of, or the accent. */
function tongueFor(text: string, accent: string) {
  let [tongue, most] = [accent, text.match(/\p{Script=Latin}/gu)?.length ?? 0]
  for (const [letters, language] of SCRIPTS) {
    const count = text.match(letters)?.length ?? 0
    if (count > most) [tongue, most] = [language, count]
  }
  return tongue
}

/** Some of its voices shout. */
function levelled(samples: Float32Array) {
  const gain = 0.6 / (peak(samples) || 1)
  return samples.map(sample => sample * gain)
}

/** Speaks with espeak-ng; null where it is not installed. */
function espeak({ text, speaker, speed, seed }: Saying) {
  const args = ['--stdin', '--stdout', '-v', `${tongueFor(text, speaker.accent)}+${speaker.variant}`]
  args.push('-s', String(Math.round(PACE * speed)), '-p', String(speaker.pitch + (seed % 3)), '-a', '90')
  return new Promise<Float32Array | null>(resolve => {
    const child = spawn('espeak-ng', args, { stdio: ['pipe', 'pipe', 'ignore'] })
    const pieces: Buffer[] = []
    child.on('error', () => resolve(null))
    child.stdin.on('error', () => {})
    child.stdout.on('data', (piece: Buffer) => pieces.push(piece))
    child.on('close', () => {
      const bytes = Buffer.concat(pieces)
      if (bytes.length < 100) return resolve(null)
      const info = describeWav('espeak-ng', bytes.length, (at, count) => bytes.subarray(at, at + count))
      const samples = new Float32Array(info.frames)
      wavDecoder(info)(bytes.subarray(info.start), info.frames, samples)
      resolve(levelled(trim(resample(samples, info.rate, RATE), RATE)))
    })
    child.stdin.end(text)
  })
}

/** One hum a word, as long as its letters, with a breath at the marks. */
function tones({ text, speaker, speed, seed }: Saying) {
  const words = text.split(/\s+/).filter(Boolean)
  const secs = (word: string) => (0.06 * word.length) / speed
  const gap = (word: string) => (/[,.;:!?…—]["”’]?$/.test(word) ? 0.25 : 0.04) / speed
  const samples = new Float32Array(Math.ceil(words.reduce((sum, word) => sum + secs(word) + gap(word), 0.2) * RATE))
  let at = 0.08 * RATE
  for (const word of words) {
    const length = secs(word) * RATE
    const hz = speaker.hz * (1 + (seed % 3) / 200)
    for (let n = 0; n < length; n++) {
      const turn = (2 * Math.PI * hz * n) / RATE
      const swell = Math.min(1, n / 240, (length - n) / 240)
      samples[Math.floor(at + n)] =
        swell * (0.2 * Math.sin(turn) + 0.1 * Math.sin(2 * turn) + 0.05 * Math.sin(3 * turn))
    }
    at += length + gap(word) * RATE
  }
  return samples
}

export const speakWords = async (saying: Saying, onlyTones = false) =>
  (onlyTones ? null : await espeak(saying)) ?? tones(saying)

/** Quiet put into the middle of a take. */
export function stalled(samples: Float32Array, secs: number) {
  const half = Math.floor(samples.length / 2)
  const out = new Float32Array(samples.length + secs * RATE)
  out.set(samples.subarray(0, half))
  out.set(samples.subarray(half), half + secs * RATE)
  return out
}
