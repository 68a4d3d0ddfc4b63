import type { EventEmitter } from 'node:events'
import { messageOf } from '../../common/errors.ts'
import type { Desktop } from '../../desktop/types.ts'
import { log } from './logger.ts'

const inFull = (error: unknown) => (error instanceof Error && error.stack) || String(error)

/** A failure that nobody caught is told and logged, and the suite goes on. */
export function watchFailures(own: Pick<EventEmitter, 'on'>, { dialogs }: Desktop) {
  own.on('uncaughtException', (error: unknown) => {
    log('error', 'app', `Uncaught: ${inFull(error)}`)
    try {
      dialogs.error('Quillane Forge ran into a problem', messageOf(error))
    } catch {}
  })
  own.on('unhandledRejection', (reason: unknown) => log('error', 'app', `Unhandled: ${inFull(reason)}`))
}
