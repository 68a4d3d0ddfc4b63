import type { Pronunciation } from '../speech/normalize.ts'
import type { Ref } from '../speech/segment.ts'

export type Tone = 'light' | 'even' | 'serious'
export type VoiceGroup = 'male' | 'female' | 'neutral' | 'child' | 'elder'

/** Seconds between what is read. */
export interface Pauses {
  line: number
  paragraph: number
  scene: number
  chapterTitle: number
  chapterEnd: number
  /** The longest pause a voice may keep at a comma. */
  commaMax: number
}

export interface Settings {
  engine: string | null
  mode: 'single' | 'cast'
  voices: Record<VoiceGroup | 'narrator', string | null> & { extras: string[] }
  pauses: Pauses
  speed: number
  pace: 'relaxed' | 'natural' | 'brisk' | 'off'
  autoDial: boolean
  shapePhrases: boolean
  replyContext: boolean
  naturalPauses: boolean
  flow: boolean
  /** LUFS. */
  loudness: number
  autoFix: boolean
  sayChapterTitles: boolean
  lang: string
  sampleWpm?: number
  starterSet?: number
  toneRead?: Tone | null
}

export const DEFAULT_SETTINGS: Settings = {
  engine: null,
  mode: 'single',
  voices: { narrator: null, male: null, female: null, neutral: null, child: null, elder: null, extras: [] },
  pauses: { line: 0.42, paragraph: 0.9, scene: 1.6, chapterTitle: 1.4, chapterEnd: 2, commaMax: 0.32 },
  speed: 1,
  pace: 'natural',
  autoDial: true,
  shapePhrases: true,
  replyContext: true,
  naturalPauses: true,
  flow: true,
  loudness: -19,
  autoFix: true,
  sayChapterTitles: true,
  lang: 'en',
}

export interface CastMember {
  key: string
  name: string
  gender: 'male' | 'female' | 'neutral'
  aliases?: string[]
  lines?: number
  minor?: boolean
  sample?: string
  voice?: string | null
  style?: string
  defaultGroup?: VoiceGroup | null
  speed?: number
  renamed?: boolean
  genderSet?: boolean
  /** The keys of those whom the person merged into them. */
  merged?: string[]
}

export interface ChapterEntry {
  id: string
  title: string
  words: number
}

export interface SnapshotEntry {
  id: string
  name: string
  at: number
}

export interface Progress {
  lines: number
  done: number
  flagged: number
}

/** `project.json`. Times are ms since 1970. */
export interface ProjectRecord {
  version: number
  id: string
  title: string
  author: string
  narratorCredit: string
  created: number
  updated: number
  source: ({ kind?: string; id?: unknown } & Record<string, unknown>) | null
  cover: string | null
  settings: Settings
  cast: CastMember[]
  pronounce: Pronunciation[]
  chapters: ChapterEntry[]
  /** Newest first. */
  snapshots: SnapshotEntry[]
  library: ({ pid?: string; savedAt?: number; shareUrl?: string } & Record<string, unknown>) | null
  progress?: Progress
  series?: string
  seriesNumber?: string
  year?: string
  description?: string
  credits?: { open: boolean; close: boolean }
  sample?: { cid: string; lineId: string; text: string } | null
  listen?: Record<string, unknown>
  review?: Record<string, unknown>
  lastExport?: Record<string, unknown>
  abs?: Record<string, unknown>
  carry?: Record<string, unknown>
  teller?: { name: string; gender: CastMember['gender'] }
  castCheck?: { checked: number; of: number; at: number } | null
  qaRules?: number
  /** The voices that it had when it last changed from an engine to another. */
  voicesWith?: Partial<Record<string, Settings['voices']>>
  bookTone?: { weight: string; words: string[] }
  moodGauged?: { words: number; gloom: number; light: number; dialogue: number; weight: string }
}

export interface Take {
  n: number
  at: number
  /** The line's fingerprint when it was recorded. */
  fp: string
  file: string
  secs?: number
  engine?: string
  voice?: string
  dial?: number
  /** The book's speed that it was spoken at, when that was not 1. */
  speed?: number
  flow?: number
  reply?: number
  /** What the listen-back heard and measured. */
  m?: { secs?: number; lead?: number; trail?: number; heard?: string } & Record<string, unknown>
  flag?: { code: string; text: string }[]
  okayed?: boolean
  okayedBy?: string
  mark?: { at: number; note: string }
  listened?: number
  /** Joining its chapter found nothing to hear in its file. */
  mute?: true
}

export interface LineStyle {
  speed?: number
  instruct?: string
  pauseBefore?: number
  pauseAfter?: number
  steady?: boolean
  seedShift?: number
}

export interface Line {
  id: string
  refs: Ref[]
  voice: string
  text: string
  kind: 'narration' | 'quote' | 'mixed'
  takes: Take[]
  /** Index of the chosen take; -1 when none. */
  take: number
  style: LineStyle
  notes: string
  locked: boolean
  /** What the voice says in place of the text. */
  textOverride?: string
  spoken?: string
  fp?: string
  status?: LineStatus
  /** The voice had no sound for it when it last tried, under this fingerprint; `why` in a service's own words, or ''. */
  refused?: { fp: string; why: string }
}

export type LineStatus = 'new' | 'stale' | 'flagged' | 'ok'

/** `chapters/<id>.json`. A quote's key is its paragraph's index and its number there: '3:1'. */
export interface Chapter {
  id: string
  title: string
  paragraphs: string[]
  lines: Line[]
  /** Indexes of the paragraphs that start a new scene. */
  scenes: number[]
  attribution?: Record<string, string>
  /** Chosen by hand; null for the narrator. */
  manual?: Record<string, string | null>
  /** Quotes whose speaker is a guess. */
  unsure?: string[]
  /** What the text AI told of its speakers; `by` is the way it was asked. */
  castAi?: { h: string; fix: unknown; by?: string }
  /** Recorded lines that left the text, the latest first (gone-lines.ts). */
  gone?: Line[]
  /**
   * Its text as it was last taken from the book in Write. Null when it is not one chapter of that book: changes made there
   * can't be told apart.
   */
  taken?: string | null
  /** The version of the rules that its lines were cut and their `spoken` made by (speech/normalize.ts); 0 when absent. */
  spokenRules?: number
  /** Where its lines stood in the text when they were cut by those rules (older-rules.ts). */
  places?: string
}

export interface Snapshot extends SnapshotEntry {
  project: ProjectRecord
  chapters: Record<string, Chapter>
}
