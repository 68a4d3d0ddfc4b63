/** Flags that callers read: see where each is set. */
export interface ErrorFlags {
  /** The person pressed Stop; never told as a failure. */
  cancelled?: boolean
  /** A service, voice or model has to be set up first. */
  notReady?: boolean
  /** The computer's memory was too full. */
  memory?: boolean
  /** The same call may well succeed a little later. */
  retry?: boolean
  /** How long a busy service wants to be left alone. */
  againMs?: number
}

/** A failure whose message is the whole sentence that the person reads. */
export class PersonError extends Error implements ErrorFlags {
  readonly code?: string
  readonly cancelled?: boolean
  readonly notReady?: boolean
  readonly memory?: boolean
  readonly retry?: boolean
  readonly againMs?: number

  constructor(sentence: string, details: ErrorFlags & { code?: string; cause?: unknown } = {}) {
    const { cause, ...flags } = details
    super(sentence, cause === undefined ? undefined : { cause })
    this.name = 'PersonError'
    Object.assign(this, flags)
  }
}

export const isCancelled = (error: unknown) =>
  error instanceof Error && ((error as ErrorFlags).cancelled === true || error.name === 'AbortError')

/** The failure in words, whatever was thrown. */
export const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))

/** A person's share of a network drive runs out as a disk does. */
export const isDiskFull = (error: unknown) => {
  const code = (error as NodeJS.ErrnoException | null | undefined)?.code
  return code === 'ENOSPC' || code === 'EDQUOT'
}

/** The failure with its stack, for the log. */
export const stackOf = (error: unknown) => (error instanceof Error && error.stack) || String(error)

/** What all work ends in when its `AbortSignal` fires. */
export const stopped = () => new PersonError('Stopped.', { code: 'stopped', cancelled: true })

export function throwIfStopped(signal?: AbortSignal | null) {
  if (signal?.aborted) throw stopped()
}
