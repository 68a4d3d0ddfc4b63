// The module AI set-up, with the Local AI of this computer.

import { join } from 'node:path'
import { createLocalAi } from '../../local-ai/service/local-ai.ts'
import type { Context } from '../context.ts'
import { setUpAi } from './set-up.ts'

/** The maker's older apps, whose models are used instead of being downloaded again. */
const SIBLINGS = [
  { folders: ['Xandrel Text'], label: 'Xandrel Text' },
  { folders: ['Xandrel Manga', 'Xandrel Text Comic Studio'], label: 'Xandrel Manga' },
]

export function ai(ctx: Context) {
  const { app, desktop, logger } = ctx
  setUpAi(ctx, () =>
    createLocalAi({
      home: join(ctx.USER_DATA, 'local-models'),
      appData: app.getPath('appData'),
      logger,
      scrub: logger.scrub,
      fetch: desktop.fetch,
      siblings: SIBLINGS,
      resourcesDir: app.resourcesPath,
      storeBuild: app.isMacStore,
      isAdult: () => !app.isMacStore && ctx.prefs.get('adultOk'),
    }),
  )
}
