// What the studio is busy with, in the status bar's words.

import type { ActivityJob } from '../../host/activity.ts'
import { dotted, fmtDur, percent } from '../kit/format.ts'
import type { Job, Queue } from './page-state.ts'

export interface BusyEntry {
  text: string
  tooltip: string
  icon: 'loader-circle' | 'pause' | 'headphones'
  /** The long job; null for the recording. */
  job: ActivityJob | null
  pid: string | null
}

/** A job that knows no percentage shows only once it has lasted longer: a pasted text or a quick file never does. */
export const QUICK_MS = 1200

export const isTooYoung = ({ pct, at }: ActivityJob, now: number) => pct === null && now - at <= QUICK_MS

const PHASES: Record<string, string | undefined> = {
  recording: 'Recording',
  checking: 'Listening back for mistakes',
  fixing: 'Re-recording lines that had problems',
  done: 'Finishing',
}

export function phaseText({ state, phase, done, of, note }: Partial<Job>) {
  if (state === 'queued') return 'Waiting'
  return dotted(PHASES[phase ?? ''] ?? 'Starting the voices', of && `${done ?? 0} of ${of}`, note)
}

/** How much of its chapter is recorded, wherever that shows. What follows counts anew, and never takes it back. */
export function recordedPct({ phase = 'recording', done = 0, of }: Partial<Job>) {
  if (phase !== 'recording') return 100
  return of ? percent(done, of) : null
}

/** '' when it is not known. */
export const timeLeft = ({ left, paused }: Queue) =>
  left ? dotted(paused && 'Paused', `About ${fmtDur(left * 60)} left`) : ''

function jobEntry(job: ActivityJob): BusyEntry {
  const { label, title, pct, paused, phase, pid } = job
  const text = dotted(paused && 'Paused', title ? `${label}: ${title}` : label, pct !== null && `${Math.round(pct)}%`)
  return { text, tooltip: phase, icon: paused ? 'pause' : 'loader-circle', job, pid }
}

function recordingEntry({ jobs, books, paused }: Queue): BusyEntry | null {
  const job = jobs.find(({ state }) => state === 'running') ?? jobs.at(0)
  if (!job) return null
  const book = job.state !== 'running' && job.held && books.find(({ waiting }) => waiting.length)
  if (book) {
    const text = `“${book.waiting[0].title}” is ready to check`
    return { text, tooltip: 'Recording waits until you listen to it', icon: 'headphones', job: null, pid: book.pid }
  }
  const pct = recordedPct(job)
  const isSpoken = job.phase && job.phase !== 'recording'
  const far = isSpoken ? PHASES[job.phase!] : pct !== null && `${pct}%`
  const text = paused ? 'Recording paused' : dotted(job.label || 'Recording', far)
  return { text, tooltip: 'What is being recorded', icon: paused ? 'pause' : 'loader-circle', job: null, pid: job.pid }
}

export function busyList(activity: readonly ActivityJob[], queue: Queue, now = Date.now()) {
  const recording = recordingEntry(queue)
  return [...activity.filter(job => !isTooYoung(job, now)).map(jobEntry), ...(recording ? [recording] : [])]
}
