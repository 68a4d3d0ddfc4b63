import type { Failure, View } from '../../desktop/types.ts'
import { apart } from '../book/web/apart.ts'
import type { Added, Collector } from '../book/web/collector.ts'
import { isBlockPage } from '../book/web/fetch.ts'
import type { ShownPage } from '../reader/shown-page.ts'
import { grab, isWeb, keepInView } from './site-view.ts'

export interface SiteHooks {
  normalizeUrl: (address: string) => string
  /** Something that the panel shows has changed. */
  changed: () => void
  /** The page on screen was read. */
  looked: () => void
  /** The page on screen didn't open; the sentence is for the person. */
  failed: (sentence: string) => void
}

/** The site's page in the reading window: where it goes, what it holds, and its chapters on the way into the list. */
export function showSite(view: View, list: Collector, hooks: SiteHooks) {
  const { page } = view
  const state = { opening: false, shown: {} as ShownPage, note: '' }
  let timer: NodeJS.Timeout | undefined
  let looks = 0
  let moves = 0
  /** The browser's own page about a failure is on screen: no story, however many words it has. */
  let hasFailed = false

  /** One look waits at a time. After the first of a new document comes another: much of a page arrives late. */
  function lookSoon(ms: number, again = 0) {
    looks++
    clearTimeout(timer)
    timer = setTimeout(async () => {
      const mine = looks
      await look()
      if (again && mine === looks - 1) lookSoon(again)
    }, ms)
  }

  async function shownPage(): Promise<ShownPage> {
    const { html, url } = await grab(page)
    if (!isWeb(url)) return {}
    // Only what the page shows decides here: its status is not known.
    if (isBlockPage(403, html)) return { check: true }
    const { title, words, chapters, next, contents, first, locked } = await apart.look(html, url)
    return {
      title,
      words,
      chapters: chapters.length,
      next: next !== null,
      contents,
      first: first !== null,
      firstUrl: first ?? '',
      locked,
    }
  }

  async function look() {
    if (state.opening || page.isDestroyed()) return
    // There is nothing to read, and whoever reads on must hear it.
    if (hasFailed) return hooks.looked()
    const mine = ++looks
    const shown = await shownPage().catch((): ShownPage => ({}))
    // The person or the site has moved on, or a newer look is on its way.
    if (mine !== looks || state.opening) return
    state.shown = shown
    hooks.changed()
    if (isWeb(page.address())) hooks.looked()
  }

  function opened(wait: number, again?: number) {
    state.opening = false
    hooks.changed()
    lookSoon(wait, again)
  }

  keepInView(page)
  page.on('navigation-started', ({ isMainFrame, sameDocument }) => {
    if (!isMainFrame || sameDocument) return
    moves++
    hasFailed = false
    state.opening = true
    state.shown = { pending: true }
    hooks.changed()
  })
  page.on('document-ready', () => opened(500, 2000))
  // An older load that ends may leave a newer one under way.
  page.on('stop-loading', () => !page.isMainFrameLoading() && opened(300))
  page.on('navigate-in-page', (_address, isMainFrame) => {
    if (!isMainFrame) return
    moves++
    state.shown = { pending: true }
    hooks.changed()
    lookSoon(900)
  })
  page.on('title', () => hooks.changed())
  page.on('fail-load', ({ isMainFrame, code, text }: Failure) => {
    if (!isMainFrame) return
    if (code === -3) {
      if (!page.isMainFrameLoading()) opened(300)
      return
    }
    hasFailed = true
    Object.assign(state, { opening: false, shown: {} })
    hooks.failed(`That page didn’t open (${text}).`)
  })

  /** Opens an address; false, with the reason as the note, when it must not be. */
  function go(address: string) {
    try {
      const url = hooks.normalizeUrl(address)
      moves++
      looks++
      clearTimeout(timer)
      Object.assign(state, { note: '', shown: { pending: true } })
      // The events tell of its failure, but not of one that became a download.
      page.load(url).catch(() => !page.isDestroyed() && !page.isMainFrameLoading() && opened(300))
      hooks.changed()
      return true
    } catch (error) {
      state.note = error instanceof Error ? error.message : String(error)
      hooks.changed()
      return false
    }
  }

  const refuse = (note: string) => {
    state.note = note
    hooks.changed()
    return null
  }

  /** Puts the page on screen into the list; null, with the reason as the note, when there is none to add. */
  async function add(): Promise<Added | null> {
    if (state.opening) return refuse('The page is still opening.')
    const grabbed = hasFailed ? null : await grab(page).catch(() => null)
    if (!grabbed?.html) return refuse('This page can’t be read.')
    if (!isWeb(grabbed.url)) return refuse('Open a chapter first.')
    return list.add(grabbed.html, grabbed.url, grabbed.selected)
  }

  async function addAndGo(next: boolean) {
    const from = moves
    const answer = await add()
    if (!answer) return null
    const isListed = answer.added > 0 || answer.already > 0
    const goes = next && isListed && answer.next !== null && from === moves
    if (goes) go(answer.next!)
    state.note =
      answer.message +
      (next && isListed && !answer.next ? ' No “Next” link found: open the next chapter yourself.' : '')
    hooks.changed()
    return answer
  }
  let adding: Promise<Added | null> | null = null

  return {
    state,
    page,
    look,
    lookSoon,
    go,
    add,
    /** Adds the page and, when it is still the one on screen, opens the next chapter. A double click does so once. */
    addAndGo(next: boolean) {
      adding ??= addAndGo(next).finally(() => {
        adding = null
      })
      return adding
    },
    end() {
      looks++
      clearTimeout(timer)
      view.close()
    },
  }
}

export type ShownSite = ReturnType<typeof showSite>
