import type { LoadOptions, PageEvents } from '../../page-types.ts'
import type { Session } from '../connection.ts'
import type { Events } from '../events.ts'
import { ABORTED, codeOfReason } from '../net-errors.ts'
import { createHistory } from './history.ts'
import { createLine } from './line.ts'
import { createLoads, LoadError } from './loads.ts'
import { createMoves, type Paused } from './moves.ts'

/** What stands before a site answers so when the site itself doesn't. */
const UNREACHED = new Set([502, 503, 504])

/**
 * Where a page is and how it gets elsewhere: hears the engine, and asks those who judge the moves, keep the loads and
 * know the history. Events wait for each other in one line, so that the history is up to date when a listener asks and
 * their order stays the order of what happened.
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
  /** What shows is the engine's own word that the page didn't come. */
  let failed = false
  /** The engine's name for the document that shows. */
  let committed = ''
  let loadedOnce = () => {}
  const firstDocument = new Promise<void>(resolve => {
    loadedOnce = resolve
  })

  const later = createLine()
  const moves = createMoves(events, later, () => loads)
  const loads = createLoads(events, later, moves.expect)
  const history = createHistory()

  function attach(next: Session, frame: string) {
    session = next
    mainFrame = frame
    alive = true
    loads.forgetFrames()

    next.on('Page.frameStartedNavigating', ({ frameId, url, loaderId, navigationType }) => {
      if (/samedocument/i.test(navigationType)) return
      const load = loads.current()
      if (moves.began(url, frameId === mainFrame) && load) load.loader = loaderId
    })
    next.on('Page.frameNavigated', ({ frame: { parentId, unreachableUrl, url, urlFragment, loaderId } }) => {
      if (parentId) return
      alive = true
      failed = Boolean(unreachableUrl)
      const before = address
      address = unreachableUrl || url + (urlFragment ?? '')
      title = ''
      committed = loaderId
      const now = address
      const came = !failed
      const isUnasked = came && moves.isUnasked(now)
      later(async () => {
        if (isUnasked && !moves.mayStay(now)) {
          history.refuse(now)
          address = before
          loads.load(async () => next, moves.wayBack(before)).catch(() => {})
          return
        }
        moves.arrived()
        await history.read(next)
        history.note(now, came)
        if (came) events.emit('navigate', now)
      })
    })
    next.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      const isMainFrame = frameId === mainFrame
      if (isMainFrame) {
        address = url
        moves.expect(null)
      }
      later(async () => {
        if (isMainFrame) await history.read(next)
        events.emit('navigation-started', { address: url, isMainFrame, sameDocument: true })
        events.emit('navigate-in-page', url, isMainFrame)
      })
    })
    next.on('Page.domContentEventFired', () => {
      if (address === '') return
      if (!failed) later(() => void (moves.isRefused() || events.emit('document-ready')))
      later(loadedOnce)
    })
    next.on('Page.loadEventFired', () => {
      if (address === '' || failed) return
      later(() => void (moves.isRefused() || events.emit('finish-load')))
      loads.arrived(committed)
    })
    watchFrames(next)
  }

  /** Frames of other sites live in sessions of their own. */
  function watchFrames(next: Session) {
    next.on('Page.frameStartedLoading', ({ frameId }) => loads.note(frameId, true))
    next.on('Page.frameStoppedLoading', ({ frameId }) => {
      loads.note(frameId, false)
      // Stopped before its load event, by the person or the suite.
      if (frameId === mainFrame && !failed) loads.arrived(committed)
    })
    next.on('Page.frameDetached', ({ frameId, reason }) => {
      if (reason === 'remove') loads.note(frameId, false)
    })
  }

  /** A document is about to be asked for. Null: it must not be. */
  async function requested(event: Paused) {
    const isMainFrame = event.frameId === mainFrame
    const overrides = await moves.requested(event, isMainFrame)
    if (overrides && isMainFrame) await prepare(event.request.url + (event.request.urlFragment ?? ''))
    return overrides
  }

  /**
   * A document's answer came, or none. False: a form did not arrive, and the page that it was filled in on must not give
   * way to the engine's word of that.
   */
  function answered({ responseErrorReason, responseStatusCode = 0, requestId, frameId, request }: Paused) {
    const isMainFrame = frameId === mainFrame
    const load = moves.isOwn(requestId) ? loads.current() : null
    const isForm = isMainFrame && (load?.options.post !== undefined || request.method === 'POST')
    const reason = responseErrorReason ?? (isForm && UNREACHED.has(responseStatusCode) ? 'InvalidResponse' : 'Aborted')
    if (reason === 'Aborted') return true
    const why = codeOfReason(reason)
    // The suite's own load tells the exact failure itself.
    if (load) load.unsent = isForm ? why : null
    else loads.fail(...why, request.url, isMainFrame, isForm)
    return !isForm
  }

  function stepTo(step: 1 | -1) {
    const entry = history.entryTo(step)
    if (!entry) return
    moves.expect(entry.url)
    session?.tell('Page.navigateToHistoryEntry', { entryId: entry.id })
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
    isLoading: loads.isLoading,
    isMainFrameLoading: () => loads.current() !== null || loads.isFrameLoading(mainFrame),
    isAlive: () => alive,
    previous: history.previous,
    entry: history.entry,
    canGoBack: () => history.entryTo(-1) !== null,
    canGoForward: () => history.entryTo(1) !== null,
    load: (open: () => Promise<Session>, where: string, options?: LoadOptions) => loads.load(open, where, options),
    back: () => stepTo(-1),
    forward: () => stepTo(1),
    reload() {
      moves.expect(address)
      session?.tell('Page.reload')
    },
    stop() {
      moves.expect(null)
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
      loads.settle(new Error(`The page stopped (${reason}) loading ${address}`))
      loads.forgetFrames()
      later(() => events.emit('process-gone', reason))
    },
    destroyed() {
      loads.settle(new LoadError(ABORTED, 'ERR_ABORTED', address))
      loads.forgetFrames()
      later(() => events.emit('destroyed'))
    },
  }
}
