// Starts the suite on this computer's desktop.

import { messageOf, PersonError } from './common/errors.ts'
import { trusting } from './common/trust.ts'
import { createDesktop } from './desktop/chromium/index.ts'
import type { Context } from './main/context.ts'

function log(error: unknown) {
  console.error(error)
  running?.logger.log('warn', 'desktop', messageOf(error))
}

/** Null until the suite has started, and in a copy that handed over to another. */
export let running: Context | null = null

const desktop = createDesktop({ flags: trusting(process.env.QF_TEST_CERT), log })

// A shipped suite talks to its own services only. The settings are read when the main process's files load.
const FROM_SOURCE_ONLY = ['QF_SITE', 'QF_ACCOUNTS', 'XT_DESKTOP_SITE', 'QF_MODEL_HUB', 'QF_CATALOG_KEY', 'QF_ENGINES']
if (desktop.app.isPackaged) for (const name of FROM_SOURCE_ONLY) delete process.env[name]

const WAITING_MS = 2000
const AGAIN_MS = 20_000

/** Asked once, the suite quits in order, which a question in its window may call off; asked again soon, it ends at once. */
function quitAt(signal: NodeJS.Signals) {
  process.once(signal, () => {
    desktop.app.quit()
    // By an exit, which takes the engines along.
    const endNow = () => process.exit(1)
    process.once(signal, endNow)
    if (signal === 'SIGINT')
      setTimeout(
        () => console.log('Still open: the window may have a question. Ctrl+C again ends it at once.'),
        WAITING_MS,
      ).unref()
    setTimeout(() => {
      process.off(signal, endNow)
      quitAt(signal)
    }, AGAIN_MS).unref()
  })
}

for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) quitAt(signal)

const { startSuite } = await import('./main/main.ts')
running = await startSuite(desktop).catch(error => {
  // Anything else is told in the window, and logged.
  if (!(error instanceof PersonError)) throw error
  console.error(error.message)
  return process.exit(1)
})
