// Short sound, held in memory at the studio's own rate.

import { PersonError } from '../../../common/errors.ts'
import { fadeEnds, readWav, resample, trim, writeWav } from '../../sound/wav.ts'

export const RATE = 24_000

/** Seconds of a recording that a voice is copied from. */
const VOICE_CLIP = { least: 5, most: 40, cutTo: 30 }

/** A file's sound without its dead air. */
export function readSpeech(file: string) {
  const { samples, rate } = readWav(file)
  return trim(resample(samples, rate, RATE), RATE)
}

/** Speech and seconds of quiet, one after another. */
export function joined(pieces: readonly (Float32Array | number)[]) {
  const sounds = pieces.map(piece =>
    typeof piece === 'number' ? new Float32Array(Math.round(piece * RATE)) : fadeEnds(piece, RATE),
  )
  const all = new Float32Array(sounds.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const sound of sounds) {
    all.set(sound, at)
    at += sound.length
  }
  return all
}

// These two read files of any length: they run in a thread.

export function voiceClip({ wav, out }: { wav: string; out: string }) {
  const speech = readSpeech(wav)
  if (speech.length < VOICE_CLIP.least * RATE)
    throw new PersonError('That recording is too short. Use 10 to 30 seconds of clear speech.')
  const kept = speech.length > VOICE_CLIP.most * RATE ? speech.subarray(0, VOICE_CLIP.cutTo * RATE) : speech
  writeWav(out, fadeEnds(kept, RATE), RATE)
}

export function cutOut({ wav, from, to, out }: { wav: string; from: number; to: number; out: string }) {
  const { samples, rate } = readWav(wav)
  writeWav(out, fadeEnds(samples.subarray(Math.floor(from * rate), Math.ceil(to * rate)), rate), rate)
}
