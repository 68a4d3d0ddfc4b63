// What the summary, the pace and the queue need of a chapter. They ask at nearly every request and for the whole book,
// so it is worked out once for each change of the chapter.

import { chosenTake } from '../../book/project/line-sound.ts'
import type { Chapter, Line } from '../../book/project/records.ts'
import { speakable, words } from '../../book/speech/segment.ts'
import { wordCount } from '../../render/assemble/pauses.ts'

export interface Amount {
  lines: number
  words: number
}

/** Words, and the seconds in which they were spoken. */
export interface Span {
  words: number
  secs: number
}

export interface Digest {
  /** The lines with something to say, and the paragraphs they stand in. */
  spoken: Amount & { paragraphs: number }
  scenes: number
  every: Amount
  /** New and changed lines. */
  toRecord: Amount
  /** What the listen-back measured, by pace group. */
  measured: Map<string, Span>
}

/** A shorter line says little about a voice's pace. */
const LEAST_WORDS = 3
const LEAST_SECS = 0.8

export const saidOf = (line: Line) => line.spoken || line.text

export const isSpeakable = (line: Line) => speakable(saidOf(line))

export const needsRecording = ({ status = 'new' }: Line) => status === 'new' || status === 'stale'

export const amountOf = (lines: readonly Line[]): Amount => ({
  lines: lines.length,
  words: lines.reduce((sum, line) => sum + words(saidOf(line)), 0),
})

/** Takes that were spoken at another engine speed are measured apart. */
export function paceGroup(line: Line) {
  const dial = chosenTake(line)?.dial
  return dial && dial !== 1 ? `${line.voice}@${dial}` : line.voice
}

export function addSpan(spans: Map<string, Span>, key: string, { words, secs }: Span) {
  const known = spans.get(key) ?? { words: 0, secs: 0 }
  spans.set(key, { words: known.words + words, secs: known.secs + secs })
}

export function digestOf({ lines, scenes }: Chapter): Digest {
  const spoken = { lines: 0, words: 0 }
  const paragraphs = new Set<number | undefined>()
  const measured = new Map<string, Span>()
  for (const line of lines) {
    const count = wordCount(saidOf(line))
    if (!count) continue
    spoken.lines++
    spoken.words += count
    paragraphs.add(line.refs[0]?.para)
    const { secs = 0, lead = 0, trail = 0 } = chosenTake(line)?.m ?? {}
    const span = secs - lead - trail
    if (count >= LEAST_WORDS && span > LEAST_SECS) addSpan(measured, paceGroup(line), { words: count, secs: span })
  }
  return {
    spoken: { ...spoken, paragraphs: paragraphs.size },
    scenes: scenes?.length ?? 0,
    every: amountOf(lines),
    toRecord: amountOf(lines.filter(needsRecording)),
    measured,
  }
}
