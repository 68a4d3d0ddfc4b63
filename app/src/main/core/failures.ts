import type { EventEmitter } from 'node:events'
import { messageOf, stackOf } from '../../common/errors.ts'
import type { Desktop } from '../../desktop/types.ts'
import { log } from './logger.ts'

/** A failure that nobody caught is told and logged, and the suite goes on. One that repeats is told once at a time. */
export function watchFailures(own: Pick<EventEmitter, 'on'>, { dialogs }: Desktop) {
  let isTold = false
  own.on('uncaughtException', async (error: unknown) => {
    log('error', 'app', `Uncaught: ${stackOf(error)}`)
    if (isTold) return
    isTold = true
    try {
      await dialogs.error('Quillane Forge ran into a problem', messageOf(error))
    } catch {}
    isTold = false
  })
  own.on('unhandledRejection', (reason: unknown) => log('error', 'app', `Unhandled: ${stackOf(reason)}`))
}
