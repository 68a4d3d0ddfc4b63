import { messageOf, PersonError } from '../../common/errors.ts'
import { isDiskFull } from '../sound/failure.ts'

export const isOffline = (error: unknown) => error instanceof TypeError && error.message.startsWith('fetch failed')

/** A failure as the person reads it. The system's words for its two most common ones would tell them nothing. */
export function sentenceOf(error: unknown) {
  if (error instanceof PersonError) return error.message
  if (isDiskFull(error)) return 'The disk is full. Free some space, then try again.'
  return isOffline(error) ? 'That service can’t be reached. Check your connection, then try again.' : messageOf(error)
}
