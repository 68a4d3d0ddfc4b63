// A book or comic may be worked on elsewhere, as on a tablet, while its page stays open here. With the next key the page would
// put the older one in the newer one's place, so it is loaded anew when its person comes back to it.

import type { LibraryItem } from '../../common/records/library-item.ts'
import { inTime } from '../../common/time.ts'
import type { Page } from '../../desktop/types.ts'
import type { Context } from '../context.ts'
import { parse, type SiteWorkspace } from '../core/link-policy.ts'
import { holding, isWriting, RELEASE } from '../core/typed-text.ts'

/** A page in use is left alone. */
const AWAY = 600_000
/** So long the answer to a save may be on its way. */
const LATE = 60_000
const ANSWER_MS = 5000

const NEWEST = 'The newest version is on its way. You can go on in a moment.'

/** The time by the site's clock, which may differ. Nothing where the page could not be loaded anew. */
const SITE_TIME = `fetch(location.href, { cache: 'no-store' }).then(({ ok, headers }) => ok && Date.parse(headers.get('date')))`

export function renewal(ctx: Context, ws: SiteWorkspace, page: Page) {
  /** When the page last had the same as the account. */
  let sameAt = Date.now()
  const same = () => (sameAt = Date.now())
  const ask = (script: string) => inTime(page.runScript(script), ANSWER_MS).catch(() => undefined)
  page.on('navigate', same)
  // The book check reads and saves through a page of Write that goes on showing what it had.
  page.on('saved', (isTaken, isTyped) => isTaken && (isTyped || ws === 'manga' || ctx.studio === ws) && same())

  return async () => {
    const had = sameAt
    if (Date.now() - had < AWAY) return
    const address = page.address()
    const { pathname = '', search = '' } = parse(address) ?? {}
    const isOpen = ({ target }: LibraryItem) => !!target?.path && `${pathname}${search}&`.startsWith(`${target.path}&`)
    const item = (await ctx.api['library.recent']?.(ws))?.find(isOpen)
    if (!item || item.updated - had < LATE) return
    const isAtWork = ws === 'manga' ? ctx.manga.isAtWork() : await isWriting(page)
    if (isAtWork) return
    // What is typed until the new page is there would be lost, or take the older state along.
    const isHeld = await ask(holding(NEWEST))
    // The book check holds it, and loads it anew.
    if (isHeld === false) return
    const siteTime = isHeld ? Number(await ask(SITE_TIME)) : 0
    const isNewer = siteTime > 0 && item.updated - siteTime + Date.now() - had >= LATE
    const isSaved = isNewer && (await page.lastWords())
    if (!isSaved || page.address() !== address || sameAt !== had) return void ask(RELEASE)
    same()
    page.reload()
  }
}
