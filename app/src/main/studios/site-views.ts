// The views that show the studio site's pages, one for Write and one for Manga, and what the shell hears of them.

import { existsSync } from 'node:fs'
import { QFStudioTitles } from '../../common/pages/studio-titles.ts'
import { ownFile } from '../../common/places.ts'
import type { NavState } from '../../common/records/route.ts'
import { isRecord, stringOf } from '../../common/values.ts'
import type { Page, View } from '../../desktop/types.ts'
import type { Context } from '../context.ts'
import { isSite, parse, type SiteWorkspace, where } from '../core/link-policy.ts'
import { pageColor } from '../window/look.ts'
import type { MainWindow } from '../window/window.ts'
import { createJourney, type Journey } from './journeys.ts'
import { backOf, watchSight } from './offline-page.ts'
import { siteGuard } from './site-guard.ts'
import type { SiteSession } from './site-session.ts'

const SITE_WORKSPACES: readonly SiteWorkspace[] = ['write', 'manga']
const BRIDGES = { write: 'write/bridge.js', manga: 'manga/page/bridge.js' }
/** Where the site keeps a book's words and notes, and a comic. */
const SAVES_AT = ['/api/chapters.php', '/api/story-wizard.php', '/api/manga-project.php']
const REFRESH_AFTER = 10_000
/** A title is typed letter by letter, and the site saves it a moment after the last. */
const RENAMED_AFTER = 1500
/** A long comic is longer on its way to the account, whose lists have its old name until then: two more looks at them. */
const ARRIVES_AFTER = [10_000, 30_000]
const LONGEST_TITLE = 60
/** By then a page has tried again, and one whose calls are refused for good asks no more often than that. */
const REFUSED_AFTER = 10_000

/** What a page says of itself; it counts only while the page is still at `path`. */
export interface PageNote {
  path?: string
  /** `isBegun`: it holds work, be it saved or not. */
  project?: { id: string; title: string; kind: string; isBegun?: boolean } | null
}

const pageIn = (address: string) => address.split(/[?#]/)[0]

/** What the page's bridge reads as its arguments. */
export const siteArgs = ({ app, config, BUILD, VERSION }: Context, ws: SiteWorkspace) => [
  `--xt-version=${config.COMPAT[ws].version}`,
  `--xt-build=${BUILD}`,
  `--xt-site=${new URL(config.SITE).origin}`,
  `--xt-platform=${app.platform}`,
  `--qf-version=${VERSION}`,
]

/** A bridge that is not in the build leaves its pages as they are on the web. From source it is not bundled yet. */
export function bridgeOf(name: string) {
  const bridge = ownFile(name)
  return existsSync(bridge) || existsSync(bridge.replace(/\.js$/, '.ts')) ? { bridge } : {}
}

const pathOf = (address: string) => {
  const url = parse(address)
  return url ? url.pathname + url.search : ''
}

/** What Back leads to: while another page is on its way, the one that still shows. */
function pageBehind(ws: SiteWorkspace, page: Page, isComing: boolean) {
  const before = isComing ? { address: page.address(), title: page.title() } : page.previous()
  if (!before) return { canBack: page.canGoBack(), backTitle: '' }
  const name = QFStudioTitles.name(ws, parse(before.address)?.pathname ?? '', before.title)
  return { canBack: true, backTitle: name.slice(0, LONGEST_TITLE) }
}

export function siteViews(ctx: Context, window: MainWindow, session: SiteSession) {
  const { config, prefs, views } = ctx
  const states = new Map<SiteWorkspace, NavState>()
  const notes = new Map<SiteWorkspace, PageNote>()
  const refreshes = new Map<SiteWorkspace, NodeJS.Timeout>()
  const renames = new Map<SiteWorkspace, NodeJS.Timeout>()
  const journeys = new Map<SiteWorkspace, Journey>()
  const guard = siteGuard(ctx, session, ws => journeys.get(ws))

  /** Another page is on its way, and this one still shows. */
  function isLeaving(ws: SiteWorkspace, page: Page) {
    const next = journeys.get(ws)?.next()
    return !!next && next !== page.address() && isSite(page.address())
  }

  function stateOf(ws: SiteWorkspace, page: Page): NavState {
    const next = journeys.get(ws)?.next()
    const missing = next ? '' : backOf(page.address())
    const url = next || missing || page.address()
    // The place stays marked, but the book or comic that the address names is not on screen.
    const path = missing ? (parse(missing)?.pathname ?? '') : pathOf(url)
    const note = notes.get(ws)
    const project = note?.path === path ? note.project : null
    const name = QFStudioTitles.name(ws, parse(url)?.pathname ?? '', next || missing ? '' : page.title())
    return {
      ws,
      url,
      path,
      ...(project && { project }),
      title: project?.title || name,
      loading: page.isLoading(),
      ...pageBehind(ws, page, isLeaving(ws, page)),
      canForward: page.canGoForward(),
      // Of what is still on its way nobody knows it yet.
      ...(!next && { entry: page.entry() }),
    }
  }

  function tell(ws: SiteWorkspace, more: Pick<NavState, 'front'> = {}) {
    const page = views[ws]?.page
    if (!page || page.isDestroyed()) return
    const state = { ...stateOf(ws, page), ...more }
    states.set(ws, state)
    ctx.send('nav', state)
  }

  /** One refresh for a burst of pages, 10 s after its first. */
  function listsMayHaveChanged(ws: SiteWorkspace) {
    if (refreshes.has(ws) || !ctx.libraryChanged) return
    const timer = setTimeout(() => {
      refreshes.delete(ws)
      ctx.libraryChanged(ws)
    }, REFRESH_AFTER)
    refreshes.set(ws, timer.unref())
  }

  /** The hand-overs take a book's name from the lists: without this, a book that was just named gets a cover without it. */
  function titleChanged(ws: SiteWorkspace, later: readonly number[] = []) {
    tell(ws)
    if (states.get(ws)?.loading) return
    clearTimeout(renames.get(ws))
    function refreshAfter(wait: number, [next, ...more]: readonly number[]) {
      const refresh = () => {
        ctx.libraryChanged(ws)
        if (next) refreshAfter(next, more)
      }
      renames.set(ws, setTimeout(refresh, wait).unref())
    }
    refreshAfter(RENAMED_AFTER, later)
  }

  /** A comic has a copy on this computer; what is typed in a book and refused is only in its page. */
  function goOnSaving(page: Page) {
    let refused: NodeJS.Timeout | undefined
    function goOn() {
      refused = undefined
      // On the sign-in screen there is none in front.
      if (ctx.studio === 'write' && !page.isDestroyed()) void session.goOnSaving(page)
    }
    page.on('saved', isTaken => {
      if (!isTaken) refused ??= setTimeout(goOn, REFUSED_AFTER).unref()
      else refused = void clearTimeout(refused)
    })
  }

  function siteView(ws: SiteWorkspace): View {
    const known = views[ws]
    if (known) return known
    const view = ctx.desktop.createView({
      ...bridgeOf(BRIDGES[ws]),
      args: siteArgs(ctx, ws),
      atStart: address => ctx.siteStart[ws]?.(address) ?? {},
      partition: ctx.desktop.partition(config.PARTITION),
      spellcheck: true,
      alwaysAwake: true,
      savesAt: SAVES_AT,
      background: pageColor(ctx),
    })
    views[ws] = view
    view.setVisible(false)
    const { page } = view
    page.setUserAgent(ctx.UA[ws])
    // A view that was signed out may still have something to say.
    const ifMine = (work: () => void) => () => {
      if (views[ws] === view) work()
    }
    const changed = ifMine(() => tell(ws))
    const journey = createJourney(page, changed, () => ctx.mayTurn(ws))
    journeys.set(ws, journey)
    guard.guard(page, ws, journey)
    watchSight(page, () => ctx.studio === ws && !ctx.covered && ctx.win?.isMinimized() === false)
    page.on('start-loading', changed)
    page.on('stop-loading', changed)
    page.on('navigate-in-page', changed)
    // It may take back what its address told it to do, such as to begin a book: the next start must not have that done again.
    page.on('navigate-in-page', (address, isMainFrame) =>
      ifMine(() => {
        const isOfLast = pageIn(address) === pageIn(String(prefs.get('lastUrl')[ws]))
        if (isMainFrame && isOfLast) prefs.setIn('lastUrl', ws, address)
      })(),
    )
    page.on(
      'title',
      ifMine(() => titleChanged(ws)),
    )
    page.on('navigate', address =>
      ifMine(() => {
        tell(ws)
        const to = where(address, ws)
        if (to.kind === 'view' && to.ws === ws && isSite(address) && !journey.isAnswer())
          prefs.setIn('lastUrl', ws, address)
        listsMayHaveChanged(ws)
      })(),
    )
    if (ws === 'write') goOnSaving(page)
    ctx.win!.addView(view)
    window.placeStudio()
    ctx.onSiteView?.(ws, view)
    return view
  }

  /** Ends the views, and keeps where they were for the next ones. */
  function close() {
    window.showStudio(null)
    for (const ws of SITE_WORKSPACES) {
      const view = views[ws]
      views[ws] = null
      states.delete(ws)
      notes.delete(ws)
      journeys.delete(ws)
      if (!view) continue
      ctx.win?.removeView(view)
      view.close()
    }
  }

  return {
    guard,
    siteView,
    journey(ws: SiteWorkspace) {
      siteView(ws)
      return journeys.get(ws)!
    },
    tell,
    /** Back, while another page is on its way: the one that shows stays. False when none is on its way. */
    stay(ws: SiteWorkspace) {
      const page = views[ws]?.page
      if (!page || !isLeaving(ws, page)) return false
      journeys.get(ws)!.stay()
      tell(ws)
      return true
    },
    listsMayHaveChanged,
    close,
    forget() {
      close()
      prefs.set({ lastUrl: {} })
    },
    state: (ws: unknown) => SITE_WORKSPACES.flatMap(name => (name === ws ? states.get(name) : undefined)).find(Boolean),
    pages: () => SITE_WORKSPACES.flatMap(ws => views[ws]?.page ?? []).filter(page => !page.isDestroyed()),
    /** Keeps what a workspace's page says of itself; an empty note when it shows nothing of its own. */
    note(ws: SiteWorkspace, note: PageNote | null | undefined) {
      const { path, project } = note ?? {}
      const before = notes.get(ws)?.project
      notes.set(ws, { path: stringOf(path), project: isRecord(project) ? project : null })
      // A comic is first saved long after its page was opened, and no page follows it.
      if (!isRecord(project) || (project.id === before?.id && project.title === before?.title)) return tell(ws)
      titleChanged(ws, project.id && project.id === before?.id ? ARRIVES_AFTER : [])
    },
  }
}
