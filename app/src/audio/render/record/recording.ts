import type { Project } from '../../book/project/project.ts'
import type { Tone } from '../../book/project/records.ts'
import type { VoiceComputer } from '../../voice/catalog.ts'
import type { Command, WireMessage } from '../../voice/engine.ts'
import type { VoiceLibrary } from '../../voice/library.ts'
import type { Logger } from '../../voice/logger.ts'

/** A chapter to record, or some of its sentences. */
export interface JobRequest {
  pid: string
  cid: string
  /** Null: every sentence that needs it. */
  lineIds?: readonly string[] | null
  /** Every unlocked sentence, not only new and changed ones. */
  force?: boolean
  /** When it was first asked, for one that is tried again. */
  added?: number
  /** When each sentence was asked for that came to the job later. */
  asked?: Record<string, number>
  front?: boolean
  noFix?: boolean
  /** A fix the author asked for; it is never held. */
  review?: boolean
  label?: string
}

export type JobState = 'queued' | 'running' | 'done' | 'failed' | 'stopped'
export type Phase = 'recording' | 'checking' | 'fixing' | 'done'

/** One entry of the queue. Times are ms since 1970. */
export interface RecordingJob extends JobRequest {
  id: string
  state: JobState
  added: number
  started?: number | null
  /** The last progress report. */
  phase?: Phase
  done?: number
  of?: number
  /** Where the measuring of this job's speed starts. */
  r0?: { t: number; done: number }
  /** The speed each voice is dialled to. */
  dials?: Record<string, number>
  /** Sentences made in all, spoken, their words, and only listened to. */
  made?: number
  spoken?: number
  spokenWords?: number
  heardOnly?: number
  /** Sentences that the voice had no sound for; all the others are recorded. */
  unsaid?: number
  pausedMs?: number
  toldTight?: boolean
  /** A stop was asked while it ran. */
  cancel?: boolean
  error?: string
  memory?: boolean
  /** How often it was queued again for want of memory. */
  tries?: number
}

/** What a line from an online voice service is made of. */
export interface ServiceLine {
  text: string
  voice: string | null
  speed: number
  style: { instruct?: string }
  register: Tone
  lang?: string
  out: string
}

export type RecorderComputer = VoiceComputer & { checkModel?: string }

export interface RecorderOptions {
  engine: {
    request(command: Command, onEvent?: (event: WireMessage) => void): Promise<WireMessage>
    /** Ends the command that `request` was given, also before its turn. */
    cancel(command: Command): void
  }
  voices: VoiceLibrary
  /** Throws when there is no such book. */
  openProject: (pid: string) => Project
  hw?: RecorderComputer
  /** Reads the computer and sets `hw`. */
  hardware?: () => Promise<unknown>
  logger?: Logger
  stateFile: string
  /** Changes a file's tempo in place and gives its new length in seconds. */
  ffmpeg?: { tempo(file: string, factor: number): Promise<number | null | undefined> }
  services?: { speak(id: string, line: ServiceLine): Promise<number> } | null
  /** What the person sees for a job; its own `label` when absent. */
  labelOf?: (job: JobRequest) => string
  /** Waits before a voice that can't be reached is asked again, in ms; the last one is kept up. */
  againMs?: readonly number[]
  /** Whether takes can be listened to. */
  checkAvailable?: (engineId: string) => boolean
  held?: (job: RecordingJob) => boolean
  /** False while a book's folder isn't there or can't be written to, as on a disk that was taken away. */
  canKeep?: (pid: string) => boolean
  dials?: (project: Project) => Promise<Record<string, number>>
}

type JobName = Pick<RecordingJob, 'id' | 'pid' | 'cid' | 'label'>

export interface RecorderEvents {
  job: [{ job: RecordingJob | Pick<RecordingJob, 'id'>; state: JobState | 'removed' }]
  progress: [{ job: JobName; phase?: Phase; done?: number; of?: number; note?: string }]
  line: [{ pid: string; cid: string; lineId: string }]
  paused: [boolean]
  idle: [{ held: boolean }]
  tight: [{ job: JobName; gpu: { free_gb: number; total_gb: number } | null }]
  error: [{ job: RecordingJob; error: string; memory: boolean }]
}

/** What a job's phases use of the queue they run in. */
export interface Booth {
  readonly options: RecorderOptions
  readonly logger: Logger
  readonly hw: RecorderComputer
  progress(job: RecordingJob, phase: Phase, done: number, of: number): void
  /** A checkpoint: waits while the queue is paused, and fails once a stop was asked. */
  waitIfPaused(job: RecordingJob): Promise<void>
  /** Writes what the running job has recorded: it is called before a wait that may last for hours, and at a quit. */
  save: (() => void) | null
  /** A time that is later than every one given before, and so orders takes and requests. */
  now(): number
  /** Does work that needs a voice, again and again while that voice can't be reached. `other` is as in `wasDown`. */
  patiently<Made>(job: RecordingJob, work: () => Promise<Made>, other?: () => Promise<unknown>): Promise<Made>
  /** Has the voice server do a command of this job, which a stop ends. */
  ask(job: RecordingJob, command: Command, onEvent: (event: WireMessage) => void): Promise<WireMessage>
  tell<Name extends keyof RecorderEvents>(event: Name, ...payload: RecorderEvents[Name]): void
}

export const nameOf = ({ id, pid, cid, label }: RecordingJob): JobName => ({ id, pid, cid, label })
