import { speakable } from '../speech/segment.ts'
import type { Line } from './records.ts'

export const saidOf = (line: Pick<Line, 'spoken' | 'text'>) => line.spoken || line.text

export const isSpeakable = (line: Pick<Line, 'spoken' | 'text'>) => speakable(saidOf(line))

/**
 * Whether a recording takes a line, and why not: it has its take, it has changed and its lock keeps the take as it is, or
 * there is nothing in it to say. A lock without a take, as when its sound was lost, keeps nothing. The recorder, the estimates and every button go by this one answer.
 */
export type Standing = 'recorded' | 'to record' | 'locked' | 'nothing to say'

export function standingOf(line: Pick<Line, 'spoken' | 'text' | 'status' | 'locked'>): Standing {
  if (!isSpeakable(line)) return 'nothing to say'
  if (line.status === 'ok' || line.status === 'flagged') return 'recorded'
  return line.locked && line.status === 'stale' ? 'locked' : 'to record'
}

export const isToRecord = (line: Line) => standingOf(line) === 'to record'
