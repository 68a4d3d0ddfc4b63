import { type ErrorFlags, PersonError } from '../../common/errors.ts'

export type WriterProblem =
  'engine' | 'memory' | 'stopped' | 'spawn' | 'load' | 'chat' | 'empty' | 'timeout' | 'cancelled'

interface Details extends ErrorFlags {
  /** A line for the log, never for the person. */
  diag?: string
  /** The engine took the request and said no. */
  refused?: boolean
  timedOut?: boolean
  /** It ran out of memory at work, not before it began. */
  tripped?: boolean
  /** What the load that was refused needs of the computer's memory. */
  needGB?: number
  cause?: unknown
}

/** Why a writer was not loaded or did not answer: the person's sentence, and a code for callers. */
export class WriterError extends PersonError {
  declare readonly code: WriterProblem
  declare readonly diag?: string
  declare readonly refused?: boolean
  declare readonly timedOut?: boolean
  declare readonly tripped?: boolean
  declare readonly needGB?: number

  constructor(code: WriterProblem, sentence: string, details: Details = {}) {
    super(sentence, { ...details, code })
    this.name = 'WriterError'
  }
}

export const KILLED =
  'The system ended the writing engine, most likely because memory ran out. Free up memory shows what is using it, or choose a smaller writer in Local AI.'

/** The engine was lost to a shortage of memory. */
export const outOfMemory = (sentence: string) => new WriterError('memory', sentence, { memory: true, tripped: true })

export const closedConnection = (cause?: unknown) =>
  new WriterError('chat', 'The writing engine closed the connection.', { cause })

/** A load that was stopped, or overtaken by a newer one. */
export const stoppedWhileLoading = () =>
  new WriterError('stopped', 'The writing model was stopped while it loaded. Try again.', { cancelled: true })
