// A book or comic may be worked on elsewhere, as on a tablet, while its page stays open here. With the next key the page would
// put the older one in the newer one's place, so whoever opens it from a list gets the one that the list tells of.

import type { LibraryItem } from '../../common/records/library-item.ts'
import type { Page } from '../../desktop/types.ts'
import type { Context } from '../context.ts'
import { parse, type SiteWorkspace } from '../core/link-policy.ts'
import { isWriting } from '../core/typed-text.ts'

/** Whoever was away for less goes on where they were. */
const AWAY = 600_000
/** So long the answer to a save may be on its way. */
const LATE = 60_000

export function renewal(ctx: Context, ws: SiteWorkspace, page: Page) {
  /** When the page last had the same as the account. */
  let sameAt = Date.now()
  const same = () => (sameAt = Date.now())
  page.on('navigate', same)
  // The book check reads and saves through a page of Write that goes on showing what it had.
  page.on('saved', isTaken => isTaken && (ws === 'manga' || ctx.studio === ws) && same())

  return async () => {
    const had = sameAt
    if (Date.now() - had < AWAY) return
    const address = page.address()
    const { pathname = '', search = '' } = parse(address) ?? {}
    const isOpen = ({ target }: LibraryItem) => !!target?.path && `${pathname}${search}&`.startsWith(`${target.path}&`)
    const item = (await ctx.api['library.recent']?.(ws))?.find(isOpen)
    if (!item || item.updated - had < LATE) return
    // Opened once more meanwhile, it isn't loaded twice.
    same()
    const isAtWork = ws === 'manga' ? ctx.manga.isAtWork() : await isWriting(page)
    // Without the site the page would be gone.
    if (isAtWork || !(await ctx.account?.siteSignedIn()) || !(await page.lastWords())) return void (sameAt = had)
    if (!page.isDestroyed() && page.address() === address) page.reload()
  }
}
