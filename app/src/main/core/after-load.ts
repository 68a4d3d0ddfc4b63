import { messageOf } from '../../common/errors.ts'
import type { Page } from '../../desktop/types.ts'
import type { log } from './logger.ts'

const LIMIT = 45_000

/** Does the work once the page has loaded: at once when it is not loading, never when the load takes too long. */
export function afterLoad(page: Page, logger: { log: typeof log }, work: () => unknown) {
  const run = async () => {
    try {
      await work()
    } catch (error) {
      logger.log('warn', 'window', `After load: ${messageOf(error)}`)
    }
  }
  if (!page.isLoading()) return void run()
  const off = page.once('finish-load', () => {
    clearTimeout(timer)
    run()
  })
  const timer = setTimeout(off, LIMIT)
  timer.unref()
}
