// Follows the pages of the manga view: what a studio page is given, and what ends when a page goes.

import { cutText } from '../../common/given.ts'
import { recordOf } from '../../common/values.ts'
import type { Page } from '../../desktop/types.ts'
import type { Context } from '../../main/context.ts'
import type { MangaFiles } from './files.ts'
import type { MangaFrame } from './frame.ts'
import type { LongWork } from './long-work.ts'
import { OPEN_PROJECT } from './page-scripts.ts'
import type { MangaSettings } from './settings-file.ts'
import type { MangaStart } from './start.ts'
import { LONGEST_TITLE } from './start-idea.ts'
import { isStudio, kindOf } from './studio-page.ts'
import type { SyncedSettings } from './synced.ts'

const FIRST_LOOK_MS = 800
const LOOK_EVERY_MS = 2_500
const ARRIVES_WITHIN_MS = 60_000
/** The failure of a load that was called off, or became a download. */
const ABORTED = -3

interface Followers {
  files: MangaFiles
  frame: MangaFrame
  settings: MangaSettings
  start: MangaStart
  synced: SyncedSettings
  work: LongWork
  /** Ends the studio's panels and chats. */
  stopAi(): void
}

/** Tells the suite which comic is open, for its top bar. Answers how to stop. */
function watchProject(ctx: Context, page: Page, settings: MangaSettings) {
  let timer = setTimeout(look, FIRST_LOOK_MS).unref()
  let isStopped = false
  let reported = ''
  let lastSeen = 0

  async function report(address: string) {
    const said = recordOf(await page.runScript(OPEN_PROJECT))
    if (isStopped || page.isDestroyed() || page.address() !== address) return
    const id = cutText(said.id, 64)
    const title = cutText(said.title, 2 * LONGEST_TITLE)
      .trim()
      .slice(0, LONGEST_TITLE)
    const { pathname, search } = new URL(address)
    const begun = said.isBegun === true && { isBegun: true }
    const project = id || title || begun ? { id, title, kind: kindOf(address), ...begun } : null
    const note = { path: pathname + search, project }
    if (JSON.stringify(note) === reported) return
    reported = JSON.stringify(note)
    if (begun && !id) settings.noteUnsaved(true)
    ctx.navExtra('manga', note)
  }

  async function look() {
    if (page.isDestroyed()) return
    if (!isStudio(page.address())) return ctx.navExtra('manga', {})
    if (ctx.studio === 'manga') lastSeen = Date.now()
    // Behind other screens the page is left in peace, once what was made there has reached the account and the lists.
    if (!reported || Date.now() - lastSeen < ARRIVES_WITHIN_MS) await report(page.address()).catch(() => {})
    if (!isStopped) timer = setTimeout(look, LOOK_EVERY_MS).unref()
  }

  return () => {
    isStopped = true
    clearTimeout(timer)
  }
}

/** What a page asked for ends when it leaves. A move that turns into a download leaves it there, with its wishes. */
function followLeaving(ctx: Context, page: Page, { files, work, stopAi }: Followers) {
  let shouldItStay: (() => void)[] = []

  /** The end of a view that was signed out may come when the next person's is at work. */
  const isReplaced = () => (ctx.views.manga?.page ?? page) !== page

  function leaves() {
    if (!isReplaced()) shouldItStay.unshift(files.pageLeaves(), work.idle())
  }

  function hasLeft() {
    shouldItStay = []
    // Nobody would get the panel or could stop it, and the next page's would wait behind it.
    if (!isReplaced()) stopAi()
  }

  page.on('navigation-started', ({ isMainFrame, sameDocument }) => isMainFrame && !sameDocument && leaves())
  page.on('navigate', hasLeft)
  page.on('fail-load', ({ isMainFrame, code }) => isMainFrame && code !== ABORTED && hasLeft())
  page.on('stop-loading', () => {
    if (!page.isLoading()) for (const takeUp of shouldItStay.splice(0)) takeUp()
  })
  for (const end of ['process-gone', 'destroyed'] as const)
    page.on(end, () => {
      leaves()
      hasLeft()
    })
}

export function followView(ctx: Context, page: Page, followers: Followers) {
  const { files, frame, settings, start, synced } = followers
  let stopWatching = () => {}
  /** Until the next document is there: what the last one still had on its way is told when its address has gone. */
  let isInStudio = false

  // What is typed or sent on other pages, such as a search, is no comic's.
  page.on('saved', isTaken => isInStudio && settings.noteUnsaved(!isTaken))

  page.on('document-ready', () => {
    isInStudio = isStudio(page.address())
    if (!isInStudio) return
    stopWatching()
    stopWatching = watchProject(ctx, page, settings)
    frame.playScene(page)
    synced.noteStudio(kindOf(page.address()))
  })

  page.on('finish-load', () => {
    page.setPinchZoomLimits(1, 1)
    synced.zoomPage()
    if (isStudio(page.address())) start.carryOn(page)
  })

  // The workspace opens where it was left, which may be no place for a file that waits.
  page.once('finish-load', () => isStudio(page.address()) || files.deliver())
  followLeaving(ctx, page, followers)
}
