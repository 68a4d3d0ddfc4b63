// The sound files of the stand-in carry what they say as a comment: that is how it "hears" them again.
import { readFileSync, renameSync, writeFileSync } from 'node:fs'
import { wavHeader } from '../../src/audio/sound/wav-format.ts'
import type { Speaker } from './speakers.ts'

export const RATE = 24_000

export interface Tag {
  heard: string
  speaker: Speaker
}

function comment(tag: Tag) {
  const text = Buffer.from(`${JSON.stringify(tag)}\0`)
  const padded = Buffer.concat([text, Buffer.alloc(text.length % 2)])
  const head = Buffer.alloc(20)
  head.write('LIST', 0)
  head.writeUInt32LE(12 + padded.length, 4)
  head.write('INFOICMT', 8)
  head.writeUInt32LE(text.length, 16)
  return Buffer.concat([head, padded])
}

export function writeTake(file: string, samples: Float32Array, tag: Tag) {
  const sound = new Int16Array(samples.length)
  for (let n = 0; n < sound.length; n++) sound[n] = Math.round(Math.max(-1, Math.min(1, samples[n])) * 32767)
  const header = wavHeader(RATE, sound.byteLength)
  const after = comment(tag)
  header.writeUInt32LE(36 + sound.byteLength + after.length, 4)
  const part = `${file}.writing`
  writeFileSync(part, Buffer.concat([header, Buffer.from(sound.buffer), after]))
  renameSync(part, file)
}

/** What a file says and who speaks; null when it was not made here. */
export function tagOf(file: string): Tag | null {
  try {
    const bytes = readFileSync(file)
    const at = bytes.lastIndexOf('ICMT')
    if (at < 0) return null
    const length = bytes.readUInt32LE(at + 4)
    return JSON.parse(bytes.toString('utf8', at + 8, at + 8 + length).replace(/\0+$/, '')) as Tag
  } catch {
    return null
  }
}
