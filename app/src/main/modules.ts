// The feature modules in the order they load.

import { audioHost } from '../audio/host/host.ts'
import { messageOf } from '../common/errors.ts'
import { mangaHost } from '../manga/host/host.ts'
import { apiAccount } from './account/api-account.ts'
import { ai } from './ai/ai.ts'
import { backup } from './backup/backup.ts'
import { bookCheck } from './book-check/book-check.ts'
import type { Context } from './context.ts'
import { covers } from './covers/covers.ts'
import { apiLibrary } from './library/api-library.ts'
import { qaPreview } from './preview/qa-preview.ts'
import { publishAi } from './publish/drafts/drafts.ts'
import { kit } from './publish/kit/kit.ts'
import { manuscript } from './publish/manuscript/manuscript.ts'
import { pictures } from './publish/pictures/pictures.ts'
import { records } from './publish/records/records.ts'
import { apiReaders } from './readers/api-readers.ts'
import { sales } from './sales/sales.ts'
import { apiShare } from './share/api-share.ts'
import { siteTheme } from './studios/site-theme.ts'
import { siteWrite } from './studios/site-write.ts'
import { studio } from './studios/studio.ts'
import { updates } from './updates/updates.ts'
import type { MainWindow } from './window/window.ts'

const MODULES: readonly ((ctx: Context, window: MainWindow) => void)[] = [
  apiAccount,
  // Before the studio views, which ask it for the one Local AI.
  ai,
  studio,
  siteWrite,
  mangaHost,
  audioHost,
  siteTheme,
  apiLibrary,
  covers,
  apiShare,
  apiReaders,
  records,
  publishAi,
  manuscript,
  bookCheck,
  pictures,
  kit,
  sales,
  backup,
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
