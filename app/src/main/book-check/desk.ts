import type { Context } from '../context.ts'
import type { Vocabulary } from './ai-read/compare-words.ts'
import type { CheckStore } from './store.ts'
import type { WriteChapter } from './types.ts'
import type { WritePage } from './write-page.ts'

/** A book as the last rule run read it. */
export interface HeldBook {
  chapters: (WriteChapter & { hash: string; words: number })[]
  vocabulary: Vocabulary
}

/** What the rule run, the AI's read and the save all work with. */
export interface Desk {
  ctx: Context
  store: CheckStore
  write: WritePage
  /** By book id; empty after a restart. */
  texts: Map<string, HeldBook>
  log(level: 'info' | 'warn' | 'error', message: string): void
}
