import { isDiskFull, PersonError, stackOf } from '../../common/errors.ts'
import { DISK_FULL, type Refusal, refusal, WENT_WRONG } from '../../common/result.ts'
import type * as logger from './logger.ts'

/**
 * Keeps a module's requests from rejecting: a `PersonError` is answered with its sentence and code, any other failure is
 * logged under `source` and answered with a general sentence.
 */
export function requestGuard({ log }: Pick<typeof logger, 'log'>, source: string) {
  /** `what` failed, for the log. */
  function refusalFor(error: unknown, what = ''): Refusal {
    if (error instanceof PersonError) return refusal(error.message, error.code)
    log('error', source, (what && `${what}: `) + stackOf(error))
    return refusal(isDiskFull(error) ? DISK_FULL : WENT_WRONG)
  }

  const guarded =
    <Args extends unknown[], Made>(work: (...args: Args) => Made | Promise<Made>) =>
    async (...args: Args): Promise<Made | Refusal> => {
      try {
        return await work(...args)
      } catch (error) {
        return refusalFor(error)
      }
    }

  return { guarded, refusalFor }
}
