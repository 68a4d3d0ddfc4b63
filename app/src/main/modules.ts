// The feature modules in the order they load. Some of those named in the comments are not built yet: the suite starts
// without them, and each needs one line here.

import { messageOf } from '../common/errors.ts'
import { apiAccount } from './account/api-account.ts'
import type { Context } from './context.ts'
import { apiLibrary } from './library/api-library.ts'
import { qaPreview } from './preview/qa-preview.ts'
import { sales } from './sales/sales.ts'
import { siteTheme } from './studios/site-theme.ts'
import { siteWrite } from './studios/site-write.ts'
import { studio } from './studios/studio.ts'
import { updates } from './updates/updates.ts'
import type { MainWindow } from './window/window.ts'

const MODULES: readonly ((ctx: Context, window: MainWindow) => void)[] = [
  apiAccount,
  // ai: before the studio views, which ask it for the one Local AI
  studio,
  siteWrite,
  // mangaHost, audioHost
  siteTheme,
  apiLibrary,
  // covers, apiShare, apiReaders, records, publishAi, manuscript, bookCheck, pictures, kit
  sales,
  // backup
  updates,
  ctx => qaPreview(ctx),
]

/** One that fails is missing from this run; the others still load. */
export function loadModules(ctx: Context, window: MainWindow) {
  for (const load of MODULES) {
    try {
      load(ctx, window)
    } catch (error) {
      const stack = error instanceof Error ? error.stack : undefined
      ctx.logger.log('error', 'app', `${load.name || 'A module'} did not load: ${messageOf(error)}`, stack)
    }
  }
}
