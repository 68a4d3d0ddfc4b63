// The feature modules in the order they load. Some of those named in the comments are not built yet: the suite starts
// without them, and each needs one line here.

import { messageOf } from '../common/errors.ts'
import { apiAccount } from './api-account.ts'
import { apiLibrary } from './api-library.ts'
import type { Context } from './context.ts'
import { qaPreview } from './qa-preview.ts'
import { sales } from './sales.ts'
import { siteTheme } from './site-theme.ts'
import { siteWrite } from './site-write.ts'
import { studio } from './studio.ts'
import { updates } from './updates.ts'
import type { MainWindow } from './window.ts'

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
