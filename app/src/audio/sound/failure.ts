import { type ErrorFlags, isDiskFull, messageOf, PersonError } from '../../common/errors.ts'

export { isDiskFull }

interface Details extends ErrorFlags {
  code?: string
  /** What the converter or the system said, for the log. */
  detail?: string
  cause?: unknown
}

/** Why sound could not be put together, in the person's words. */
export class SoundError extends PersonError {
  declare readonly detail?: string

  constructor(sentence: string, details: Details = {}) {
    super(sentence, details)
    this.name = 'SoundError'
  }
}

export const diskFull = (detail: string) =>
  new SoundError('The audio couldn’t be put together: the disk is full. Free some space and try again.', {
    code: 'disk_full',
    detail,
  })

export const notPutTogether = (details: Details) =>
  new SoundError(
    'The audio couldn’t be put together. Try again; if it keeps failing, use Help › Contact support.',
    details,
  )

/** The same, told of anything but sound. */
export const fullDisk = (cause?: unknown) =>
  new PersonError('The disk is full. Free some space, then try again.', { code: 'disk_full', cause })

/** The failure as the person reads it: the system's own words go to the log. */
export function soundFailure(error: unknown) {
  if (error instanceof PersonError) return error
  return isDiskFull(error) ? diskFull(messageOf(error)) : notPutTogether({ detail: messageOf(error), cause: error })
}
