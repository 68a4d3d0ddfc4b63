// For a host that has more counted than the studio's own work: the errors in the log, and pages that stopped. The
// suite's audio host does not, since its log and its pages are every workspace's.

import type { App } from '../../../desktop/types.ts'
import type { LastError } from '../../../main/core/logger.ts'
import { type CountedStudio, studioCounts } from './counts.ts'
import { crashReason, errorKind } from './events.ts'
import type { Usage } from './usage.ts'

interface Whole {
  version: string
  studio: CountedStudio
  app: Pick<App, 'on'>
  logger: { last(): LastError | null; onError(listener: (source: string) => void): void }
}

export function fromLog(usage: Usage, source: string, last: LastError | null) {
  usage.problem(errorKind(source), last?.message ?? '', { screen: source, detail: last?.detail })
}

export function watchApp(usage: Usage, app: Whole['app']) {
  app.on('page-created', page =>
    page.on('process-gone', how => {
      const reason = crashReason(how)
      if (reason) usage.add('page_crash', reason)
    }),
  )
}

/** Starts all the counting in one call; requests still have to be handed to what it answers. */
export function wire(usage: Usage, { version, studio, app, logger }: Whole) {
  const counts = studioCounts(usage, studio)
  usage.appOpened(version)
  logger.onError(source => fromLog(usage, source, logger.last()))
  counts.watch()
  watchApp(usage, app)
  usage.start()
  return counts
}
