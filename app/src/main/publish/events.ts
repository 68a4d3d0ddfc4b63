// What the publishing modules tell the desk on the channel `pub`. `id` is always the title's.

import type { ModelKind } from '../../local-ai/types.ts'

export type ReadKind = 'proof' | 'facts'

export interface ReadProgress {
  /** Passages. */
  done: number
  total: number
  /** The chapter being read, from 0. */
  chapter: number
  /** The proofread's suggestions so far, or the continuity findings that now stand. */
  found: number
}

/** An AI read of the manuscript; its last word is one of 'done', 'stopped' and 'failed'. */
export type ReadNews =
  /** Before each passage, and after a chapter was kept. `eta` is in seconds, 0 while not known. */
  | ({ state: 'reading' | 'chapter'; eta: number } & ReadProgress)
  | ({ state: 'waiting'; holder: ModelKind } & ReadProgress)
  | {
      state: 'done' | 'stopped' | 'failed'
      error: string
      code: string
      found: number
      /** Titles of chapters that the read passed over, whole or in part, as the AI gave no answer. */
      unread: string[]
    }

export type PubEvent =
  /** 120 ms after the last change of any record; `id` is '' when several may have changed. */
  | { type: 'change'; id: string }
  | ({ type: 'check'; id: string; what: ReadKind } & ReadNews)
  /** An interior is being laid out; the numbers count chapters, anew for each pass. */
  | { type: 'check'; id: string; what: 'file'; state: 'pages'; done: number; total: number }
  /** The book had changed: its check was brought to the text as it is now. */
  | { type: 'check'; id: string; what: 'book'; state?: undefined }
  /** `key` is the one that the drawing was asked with. */
  | { type: 'art'; id: string; key: string; done?: undefined; text: string; pct: number }
  | { type: 'art'; id: string; key: string; done: true; ok: boolean; artId: string; replaced?: string }
  /** A draft waits for the processor. */
  | { type: 'waiting'; id: string; kind: string }

declare module '../context.ts' {
  interface Events {
    pub: PubEvent
  }
}
