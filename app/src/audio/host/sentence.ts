import { messageOf, PersonError } from '../../common/errors.ts'
import { fullDisk, isDiskFull } from '../sound/failure.ts'

export const isOffline = (error: unknown) =>
  (error instanceof PersonError && error.code === 'offline') ||
  (error instanceof TypeError && error.message.startsWith('fetch failed'))

/** A failure as the person reads it. The system's words for its two most common ones would tell them nothing. */
export function sentenceOf(error: unknown) {
  if (error instanceof PersonError) return error.message
  if (isDiskFull(error)) return fullDisk().message
  return isOffline(error) ? 'That service can’t be reached. Check your connection, then try again.' : messageOf(error)
}
