/** How a request answers when it can't be done. */
export interface Refusal {
  ok: false
  /** The sentence for the person. */
  error: string
  /** For callers that tell refusals apart: 'stopped', 'busy', 'no_writer' … */
  code?: string
}

/** The person closed a dialog without choosing. */
export interface Cancelled {
  ok: false
  cancelled: true
}

export const WENT_WRONG = 'Something went wrong. Try again.'
export const DISK_FULL = 'The disk is full. Free some space, then try again.'

export const refusal = (error: string, code?: string): Refusal => ({ ok: false, error, ...(code && { code }) })
