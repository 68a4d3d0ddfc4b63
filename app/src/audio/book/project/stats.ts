import { chosenTake } from './line-sound.ts'
import type { Chapter, Line, Pauses } from './records.ts'
import { isSpeakable, standingOf } from './to-record.ts'

export interface Stats {
  lines: number
  ok: number
  flagged: number
  stale: number
  new: number
  /** New and changed lines that a recording takes, and those that their lock keeps from it. */
  toRecord: number
  locked: number
  /** Recorded lines that were not listened back. */
  unheard: number
  /** How long the recorded part plays. */
  seconds: number
  /** Seconds that were heard through and are current. */
  listened: number
  /** Current takes that a listener marked wrong. */
  marked: number
}

/** The tempo that a voice's takes are joined at, by voice key or '*' for any. */
export type Pace = Readonly<Record<string, { factor: number }>>

/** How much of its silence the join leaves a take: 0.08 s on either side. */
const KEPT_SILENCE = 0.16

export const factorOf = (pace: Pace | undefined, voice: string) => {
  const key = [voice, '*'].find(each => pace && Object.hasOwn(pace, each))
  return (key && pace![key].factor) || 1
}

export const noStats = (): Stats => ({
  lines: 0,
  ok: 0,
  flagged: 0,
  stale: 0,
  new: 0,
  toRecord: 0,
  locked: 0,
  unheard: 0,
  seconds: 0,
  listened: 0,
  marked: 0,
})

export function statsOf(chapters: Iterable<Chapter>, pauses: Pauses, pace?: Pace): Stats {
  const stats = noStats()
  for (const chapter of chapters) {
    const lines = chapter.lines.filter(isSpeakable)
    const done = lines.filter(line => count(stats, line, pace)).length
    if (pace && done) stats.seconds += pauseSeconds(done, (done / lines.length) * chapter.paragraphs.length, pauses)
  }
  return stats
}

/** About the quiet that the join puts between so many recorded lines in so many paragraphs. */
export const pauseSeconds = (lines: number, paragraphs: number, pauses: Pauses) =>
  lines * pauses.line + paragraphs * Math.max(0, pauses.paragraph - pauses.line)

/** Counts one line; true when it has a recording. */
function count(stats: Stats, line: Line, pace: Pace | undefined) {
  stats.lines++
  stats[line.status ?? 'new']++
  const standing = standingOf(line)
  if (standing === 'to record') stats.toRecord++
  if (standing === 'locked') stats.locked++
  const take = chosenTake(line)
  if (take && !(take.m && take.flag)) stats.unheard++
  if (!take?.secs) return false
  const { secs = 0, lead = 0, trail = 0 } = take.m ?? {}
  const speech = pace && secs > 0 ? Math.max(0.2, secs - lead - trail + KEPT_SILENCE) : take.secs
  const seconds = speech / factorOf(pace, line.voice)
  stats.seconds += seconds
  if (take.fp === line.fp) {
    if (take.listened) stats.listened += seconds
    if (take.mark) stats.marked++
  }
  return true
}
