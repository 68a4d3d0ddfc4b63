// Starts the suite on this computer's desktop.

import { trusting } from './common/trust.ts'
import { createDesktop } from './desktop/chromium/index.ts'

const desktop = createDesktop({ flags: trusting(process.env.QF_TEST_CERT) })

// A shipped suite talks to its own services only. The settings are read when the main process's files load.
if (desktop.app.isPackaged) for (const name of ['QF_SITE', 'QF_ACCOUNTS', 'XT_DESKTOP_SITE']) delete process.env[name]

// Asked once, the suite quits in order; asked again, it ends at once.
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => desktop.app.quit())

const { startSuite } = await import('./main/main.ts')
await startSuite(desktop)
