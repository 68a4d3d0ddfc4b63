import { type ErrorFlags, PersonError } from '../../common/errors.ts'

interface Details extends ErrorFlags {
  /** For want of memory: the check said no (`refused`), or the picture was lost to it (`tripped`). */
  lowMemory?: boolean
  refused?: boolean
  tripped?: boolean
  /** By the system, for want of memory. */
  killed?: boolean
  /** What the picture needs of the computer's memory. */
  needGB?: number
  /** The program could not be started. */
  spawnFailed?: boolean
  /** The engine's last lines, for the log. */
  diag?: string
  cause?: unknown
}

/** Why there is no picture: the person's sentence, with flags for the owner of Local AI. */
export class DrawingError extends PersonError {
  declare readonly lowMemory?: boolean
  declare readonly refused?: boolean
  declare readonly tripped?: boolean
  declare readonly needGB?: number
  declare readonly spawnFailed?: boolean
  declare readonly killed?: boolean
  declare readonly diag?: string

  constructor(sentence: string, details: Details = {}) {
    super(sentence, details)
    this.name = 'DrawingError'
  }
}
