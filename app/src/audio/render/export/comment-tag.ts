// The converter can't write the comment where players look for it: in an MP3 it becomes a tag of the maker's own, and in
// a FLAC file it takes the description's name and is lost. So it goes in under another name, which is then put right
// in place, byte for byte.

import { fstatSync } from 'node:fs'
import { readAll, withFile, writeAll } from '../../sound/files.ts'
import type { Tags } from './details.ts'

/** Tags stand at the front, and a book's come to a few thousand bytes. */
const FRONT = 1024 * 1024
const ID3_HEAD = 10
const FLAC_TAGS = 4

/** Four bytes of seven bits each. */
const id3Size = (front: Buffer, at: number) => front.subarray(at, at + 4).reduce((size, byte) => size * 128 + byte, 0)

/** An own tag named "eng" has just the bytes of a comment in English, but for the kind of its frame. */
function inMp3(front: Buffer) {
  const end = Math.min(front.length, ID3_HEAD + id3Size(front, 6))
  for (let at = ID3_HEAD; at < end; at += ID3_HEAD + id3Size(front, at + 4)) {
    const name = at + ID3_HEAD + 1
    if (front.toString('latin1', at, at + 4) === 'TXXX' && front.toString('latin1', name, name + 4) === 'eng\0')
      return at
  }
  return null
}

function inFlac(front: Buffer) {
  let at = 'fLaC'.length
  while (at + 4 <= front.length && (front[at] & 0x7f) !== FLAC_TAGS) at += 4 + front.readUIntBE(at + 1, 3)
  if (at + 8 > front.length) return null
  // After the block's head: the converter's name, the number of tags, and each tag behind its length.
  for (at += 4 + 4 + front.readUInt32LE(at + 4) + 4; at + 4 <= front.length; at += 4 + front.readUInt32LE(at))
    if (front.toString('latin1', at + 4, at + 12) === 'AI_NOTE=') return at + 4
  return null
}

const KINDS = {
  mp3: { writtenAs: 'eng', find: inMp3, becomes: 'COMM' },
  flac: { writtenAs: 'AI_NOTE', find: inFlac, becomes: 'COMMENT' },
}

/** The tags to give the converter, and what has to be done to the file that it makes of them. */
export function withComment(kind: keyof typeof KINDS, { comment, ...others }: Tags) {
  const { writtenAs, find, becomes } = KINDS[kind]
  const finish = (file: string) =>
    withFile(file, 'r+', handle => {
      const front = Buffer.alloc(Math.min(FRONT, fstatSync(handle).size))
      readAll(handle, front, front.length, 0)
      const at = find(front)
      if (at !== null) writeAll(handle, Buffer.from(becomes), becomes.length, at)
    })
  return { tags: { [writtenAs]: comment, ...others }, finish }
}
