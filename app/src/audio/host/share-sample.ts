// The opening of a book's first recorded chapter as a small file, for its shared page and its audio clip.

import { mkdirSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { throwIfStopped } from '../../common/errors.ts'
import { clamp } from '../../common/values.ts'
import { speakable } from '../book/speech/segment.ts'
import { run } from '../render/export/ffmpeg.ts'
import type { Studio } from '../studio/studio.ts'
import type { ChapterView } from '../studio/types.ts'

export interface ShareSample {
  file: string
  /** Whole seconds; fewer than were asked for when the chapter is shorter. */
  secs: number
  /** Its title. */
  chapter: string
}

const CHAPTERS_TRIED = 12
const OPENING_LINES = 8
const FADE_SECS = 2
const LEAST_BYTES = 2_000

/** A sample starts where the chapter does, without a gap. */
function opensRecorded({ lines }: ChapterView) {
  const opening = lines.filter(({ spoken, text }) => speakable(spoken ?? text)).slice(0, OPENING_LINES)
  return opening.length > 0 && opening.every(({ status }) => status !== 'new' && status !== 'stale')
}

function encode(chapter: string, secs: number, out: string) {
  const fade = `afade=t=out:st=${secs - FADE_SECS}:d=${FADE_SECS}`
  const sound = ['-vn', '-ac', '1', '-ar', '44100', '-af', fade, '-c:a', 'aac', '-b:a', '56k']
  mkdirSync(dirname(out), { recursive: true })
  return run(['-i', chapter, '-t', String(secs), ...sound, '-movflags', '+faststart', out])
}

/** Null when no chapter's opening is recorded. */
export async function shareSample(studio: Studio, pid: string, asked?: number): Promise<ShareSample | null> {
  const secs = clamp(Math.trunc(Number(asked)) || 75, 20, 120)
  const book = studio.project(pid)
  const file = join(book.dir, 'export', '.share-sample.m4a')
  for (const { id, title } of book.data.chapters.slice(0, CHAPTERS_TRIED)) {
    if (!opensRecorded(await studio.chapter(pid, id))) continue
    const joined = await studio.render(pid, id)
    if (!joined.file) continue
    await studio.inTurn(file, () => {
      throwIfStopped(book.removed)
      return book.during(encode(joined.file, secs, file))
    })
    if ((statSync(file, { throwIfNoEntry: false })?.size ?? 0) < LEAST_BYTES) continue
    return { file, secs: Math.min(secs, Math.ceil(joined.secs)), chapter: title }
  }
  return null
}
