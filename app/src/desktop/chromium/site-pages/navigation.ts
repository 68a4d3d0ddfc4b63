import { sleep } from '../../../common/time.ts'
import type { HistoryEntry, LoadOptions, PageEvents } from '../../page-types.ts'
import type { EventOf, Session } from '../connection.ts'
import { cancellable, type Events } from '../events.ts'
import { ABORTED, codeOf, codeOfReason } from '../net-errors.ts'

type Paused = EventOf<'Fetch.requestPaused'>

/** What is changed in a document's request before it leaves. */
export interface Overrides {
  method?: string
  headers?: Record<string, string>
  postData?: Uint8Array
}

interface Load {
  address: string
  options: LoadOptions
  /** Known once the engine began. */
  loader: string
  settle(error?: Error): void
}

/** Moves that the engine lets be stopped before they begin. */
const HELD = /^(https?|file):/
const QUIET = /^(about|data|blob|javascript):/

/** So many addresses that were let through are remembered until their documents come. */
const MOST_ON_THE_WAY = 8

const plain = (address: string) => {
  const cut = address.split('#')[0]
  return URL.canParse(cut) ? new URL(cut).href : cut
}

class LoadError extends Error {
  constructor(
    readonly code: number,
    text: string,
    address: string,
  ) {
    super(`${text} (${code}) loading ${address}`)
  }
}

/**
 * Where a page is and how it gets elsewhere. Events wait for each other in one line, so that the history is up to date
 * when a listener asks and their order stays the order of what happened.
 */
export function createNavigation(
  events: Events<PageEvents>,
  /** Runs before a document of the main frame is asked for. */
  prepare: (address: string) => Promise<void>,
) {
  let session: Session | null = null
  let mainFrame = ''
  let address = ''
  let title = ''
  let alive = true
  let failed = false
  let committed = ''
  let history: { entries: { id: number; url: string; title: string }[]; index: number } = { entries: [], index: -1 }
  let current: Load | null = null
  /** The move that the suite asked for and the engine has not begun. */
  let expected: string | null = null
  /** Requests for documents that the suite asked for, and for where they were sent on to. */
  const owned = new Set<string>()
  /** Addresses that the main frame was let go to, and those that it came to unasked and was taken away from. */
  let allowed: string[] = []
  const refused = new Set<string>()
  /** Entries of the history whose page never came. */
  const failures = new Set<number>()
  /** The document that shows is one of the refused, or the way back from one is under way. */
  let isRefused = false
  let isReturning = false
  const loading = new Set<string>()
  let line = Promise.resolve()
  let loadedOnce = () => {}
  const firstDocument = new Promise<void>(resolve => {
    loadedOnce = resolve
  })

  const later = (task: () => void | Promise<void>) => (line = line.then(task).catch(() => {}))

  async function readHistory() {
    // Right after a document took over, the engine may not yet answer for it.
    for (let tries = 0; tries < 50 && session && !session.isClosed(); tries++) {
      const answer = await session.send('Page.getNavigationHistory').catch(() => null)
      if (answer) {
        history = { entries: answer.entries, index: answer.currentIndex }
        return
      }
      await sleep(10)
    }
  }

  function setLoading(frame: string, on: boolean) {
    const before = loading.size > 0
    if (on) loading.add(frame)
    else loading.delete(frame)
    const now = loading.size > 0
    if (before !== now) later(() => events.emit(now ? 'start-loading' : 'stop-loading'))
  }

  function fail(code: number, text: string, where: string, isMainFrame: boolean) {
    later(() => events.emit('fail-load', { code, text, address: where, isMainFrame }))
  }

  function settle(load: Load | null, error?: Error) {
    if (!load) return
    if (current === load) current = null
    later(() => load.settle(error))
  }

  /** The document that the suite asked for is the one that shows. */
  const isHere = () => current !== null && current.loader !== '' && current.loader === committed

  /** A move that the suite starts: it raises no question. */
  function expect(where: string) {
    expected = plain(where)
    allow(where)
  }

  function allow(where: string) {
    allowed = [...allowed.slice(1 - MOST_ON_THE_WAY), plain(where)]
  }

  /**
   * Should the engine bring a document that was never asked for on the net, its question comes late. False: the
   * document is refused, and the page returns to where it was.
   */
  function mayStay(on: Session, where: string, before: string) {
    const question = cancellable()
    if (current) events.emit('will-redirect', question, where)
    else events.emit('will-navigate', question, where, true)
    if (!question.defaultPrevented) {
      events.emit('navigation-started', { address: where, isMainFrame: true, sameDocument: false })
      return true
    }
    refused.add(where)
    isRefused = true
    address = before
    // A way back that leads here again is not tried twice.
    const back = isReturning || !before ? 'about:blank' : before
    isReturning = true
    load(async () => on, back).catch(() => {})
    return false
  }

  function attach(next: Session, frame: string) {
    session = next
    mainFrame = frame
    alive = true
    loading.clear()

    next.on('Page.frameStartedNavigating', ({ frameId, url, loaderId, navigationType }) => {
      if (/samedocument/i.test(navigationType)) return
      const isMainFrame = frameId === mainFrame
      const isOwn = isMainFrame && expected === plain(url)
      if (isOwn && current) current.loader = loaderId
      if (HELD.test(url)) return
      if (isOwn) expected = null
      // Nothing is asked for on the net, so nothing can be held: a mail address goes nowhere by itself anyway.
      if (!QUIET.test(url)) return void later(() => events.emit('will-navigate', cancellable(), url, isMainFrame))
      later(() => events.emit('navigation-started', { address: url, isMainFrame, sameDocument: false }))
    })
    next.on('Page.frameNavigated', ({ frame: { parentId, unreachableUrl, url, urlFragment, loaderId } }) => {
      if (parentId) return
      alive = true
      failed = Boolean(unreachableUrl)
      const before = address
      address = unreachableUrl || url + (urlFragment ?? '')
      title = ''
      const now = address
      const shown = !failed
      committed = loaderId
      const isUnasked = shown && HELD.test(now) && !allowed.includes(plain(now))
      later(async () => {
        if (isUnasked && !mayStay(next, now, before)) return
        isRefused = isReturning = false
        await readHistory()
        // What is shown in its stead may be there already.
        const entry = history.entries.slice(0, history.index + 1).findLast(({ url }) => url === now)
        if (entry && shown) failures.delete(entry.id)
        else if (entry) failures.add(entry.id)
        if (shown) events.emit('navigate', now)
      })
    })
    next.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      const isMainFrame = frameId === mainFrame
      if (isMainFrame) {
        address = url
        expected = null
      }
      later(async () => {
        if (isMainFrame) await readHistory()
        events.emit('navigation-started', { address: url, isMainFrame, sameDocument: true })
        events.emit('navigate-in-page', url, isMainFrame)
      })
    })
    next.on('Page.domContentEventFired', () => {
      if (address === '') return
      if (!failed) later(() => void (isRefused || events.emit('document-ready')))
      later(loadedOnce)
    })
    next.on('Page.loadEventFired', () => {
      if (address === '' || failed) return
      later(() => void (isRefused || events.emit('finish-load')))
      if (isHere()) settle(current)
    })
    watchFrames(next)
  }

  /** Frames of other sites live in sessions of their own. */
  function watchFrames(next: Session) {
    next.on('Page.frameStartedLoading', ({ frameId }) => setLoading(frameId, true))
    next.on('Page.frameStoppedLoading', ({ frameId }) => {
      setLoading(frameId, false)
      // Stopped before its load event, by the person or the suite.
      if (frameId === mainFrame && isHere() && !failed) settle(current)
    })
    next.on('Page.frameDetached', ({ frameId, reason }) => {
      if (reason === 'remove') setLoading(frameId, false)
    })
  }

  /** A document is about to be asked for. Null: it must not be. */
  async function requested(event: Paused): Promise<Overrides | null> {
    const where = event.request.url + (event.request.urlFragment ?? '')
    const isMainFrame = event.frameId === mainFrame
    const { redirectedRequestId } = event
    const own = redirectedRequestId ? owned.has(redirectedRequestId) : isMainFrame && expected === plain(where)
    if (own) {
      expected = null
      owned.clear()
      owned.add(event.requestId)
    }
    let overrides: Overrides = {}
    if (redirectedRequestId) {
      if (!isMainFrame) return overrides
      const question = cancellable()
      await later(() => events.emit('will-redirect', question, where))
      if (question.defaultPrevented) {
        if (own) settle(current, new LoadError(ABORTED, 'ERR_ABORTED', where))
        return null
      }
    } else {
      if (!own) {
        const question = cancellable()
        await later(() => events.emit('will-navigate', question, where, isMainFrame))
        if (question.defaultPrevented) return null
      } else if (current) {
        const { post, headers } = current.options
        overrides = { method: post && 'POST', postData: post, headers }
      }
      await later(() => events.emit('navigation-started', { address: where, isMainFrame, sameDocument: false }))
    }
    if (!isMainFrame) return overrides
    allow(where)
    await prepare(where)
    return overrides
  }

  /** A document's answer came, or none. */
  function answered({ responseErrorReason, requestId, frameId, request }: Paused) {
    if (!responseErrorReason || responseErrorReason === 'Aborted') return
    // The suite's own load tells the exact failure itself.
    if (owned.has(requestId) && current) return
    const [code, text] = codeOfReason(responseErrorReason)
    fail(code, text, request.url, frameId === mainFrame)
  }

  function load(open: () => Promise<Session>, where: string, options: LoadOptions = {}) {
    const replaced = current
    if (replaced) {
      settle(replaced, new LoadError(ABORTED, 'ERR_ABORTED', replaced.address))
      fail(ABORTED, 'ERR_ABORTED', replaced.address, true)
    }
    return new Promise<void>((resolve, reject) => {
      const mine: Load = {
        address: where,
        options,
        loader: '',
        settle: error => (error ? reject(error) : resolve()),
      }
      current = mine
      const begin = async () => {
        const target = await open()
        if (current !== mine) return
        expect(where)
        const answer = await target.send('Page.navigate', { url: where, referrer: options.referrer })
        if (current !== mine) return
        expected = null
        if (answer.errorText) {
          const text = answer.errorText.replace(/^net::/, '')
          const code = codeOf(text)
          if (!answer.isDownload) fail(code, text, where, true)
          settle(mine, new LoadError(code, text, where))
        } else if (!answer.loaderId) settle(mine)
      }
      begin().catch(error => settle(mine, error))
    })
  }

  /** What never came, and what the suite showed in its stead, is passed over. */
  function entryTo(step: 1 | -1) {
    let at = history.index + step
    while (history.entries[at] && (failures.has(history.entries[at].id) || history.entries[at].url.startsWith('file:')))
      at += step
    const entry = history.entries[at]
    // The blank page that every view begins with is no place to go back to.
    return !entry || refused.has(entry.url) || (at === 0 && entry.url === 'about:blank') ? null : entry
  }

  function stepTo(step: 1 | -1) {
    const entry = entryTo(step)
    if (!entry) return
    expect(entry.url)
    session?.tell('Page.navigateToHistoryEntry', { entryId: entry.id })
  }

  function previous(): HistoryEntry | null {
    const entry = entryTo(-1)
    return entry && { address: entry.url, title: entry.title }
  }

  return {
    attach,
    watchFrames,
    requested,
    answered,
    firstDocument,
    address: () => address,
    title: () => title,
    mainFrame: () => mainFrame,
    isLoading: () => current !== null || loading.size > 0,
    isMainFrameLoading: () => current !== null || loading.has(mainFrame),
    isAlive: () => alive,
    previous,
    canGoBack: () => entryTo(-1) !== null,
    canGoForward: () => entryTo(1) !== null,
    load,
    back: () => stepTo(-1),
    forward: () => stepTo(1),
    reload() {
      expect(address)
      session?.tell('Page.reload')
    },
    stop() {
      expected = null
      session?.tell('Page.stopLoading')
    },
    setTitle(text: string) {
      if (text === title) return
      title = text
      later(() => events.emit('title', text))
    },
    /** The page's process ended, or its browser did. */
    died(reason: PageEvents['process-gone'][0]) {
      if (!alive) return
      alive = false
      settle(current, new Error(`The page stopped (${reason}) loading ${address}`))
      loading.clear()
      later(() => events.emit('process-gone', reason))
    },
    destroyed() {
      settle(current, new LoadError(ABORTED, 'ERR_ABORTED', address))
      loading.clear()
      later(() => events.emit('destroyed'))
    },
  }
}
