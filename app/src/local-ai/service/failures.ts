import { type ErrorFlags, isCancelled, PersonError } from '../../common/errors.ts'
import type { State } from './service-parts.ts'
import type { Streamed } from './types.ts'

type Problem = 'memory' | 'no model' | 'too long' | 'refused' | 'stalled' | 'empty' | 'cannot draw' | 'engine'

interface Details extends ErrorFlags {
  /** A line for the log, never for the person. */
  diag?: string
  /** The writer used up its tokens before the first word. */
  emptyAtLength?: boolean
  /** Tokens of that request, as the engine counted them. */
  promptTokens?: number
  /** The engine broke off, and this had come. */
  soFar?: Streamed
  lowMemory?: boolean
  cause?: unknown
}

/** Why there is no answer or no picture: the person's sentence, and the word that callers sort by. */
export class LocalAiError extends PersonError {
  declare readonly code: Problem
  declare readonly diag?: string
  declare readonly emptyAtLength?: boolean
  declare readonly promptTokens?: number
  declare readonly soFar?: Streamed
  declare readonly lowMemory?: boolean

  constructor(code: Problem, sentence: string, details: Details = {}) {
    super(sentence, { ...details, code })
    this.name = 'LocalAiError'
  }
}

export const MEMORY_GAVE_UP =
  'There still isn’t enough free memory for this writer. Close some apps (Free up memory in Quillane Forge shows what is using it), or choose a smaller writer in Settings › Local AI, then try again.'
export const ART_MEMORY_GAVE_UP =
  'There still isn’t enough free memory to draw this picture. Close some apps (Free up memory in Quillane Forge shows what is using it), or choose a smaller art model in Settings › Local AI › Art, then try again.'
export const NO_WRITER = 'No Local AI writer is downloaded yet. In Quillane Forge, open AI set-up to get one.'
export const NO_ART =
  'No Local AI art model is downloaded yet. In Quillane Forge, open AI set-up › Pictures to get one.'

export const outOfMemory = (sentence: string) => new LocalAiError('memory', sentence, { memory: true, lowMemory: true })

/** Whether a writer was refused a start, or lost, for want of memory. */
export const isMemoryStop = (error: unknown): error is PersonError =>
  !isCancelled(error) && error instanceof PersonError && error.code === 'memory'

const CARD_FAILED =
  ' The graphics card stopped with an error, so Local AI has to make do with the computer’s own memory for now: AI set-up says what to do.'

/** A shortage of memory that the person would not have, had the graphics card not failed. */
export const aboutCard = ({ gpuBroken }: Pick<State, 'gpuBroken'>, error: unknown) =>
  gpuBroken && isMemoryStop(error) ? outOfMemory(error.message + CARD_FAILED) : error
