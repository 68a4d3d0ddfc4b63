// Judges where a page goes. What the suite asked for raises no question; what the page does by itself is asked about
// before it leaves, and where the engine asks too late, the page is taken back.

import type { LoadOptions, PageEvents } from '../../page-types.ts'
import type { EventOf } from '../connection.ts'
import { cancellable, type Events } from '../events.ts'
import { ABORTED } from '../net-errors.ts'
import type { Later } from './line.ts'
import { LoadError, type Loads } from './loads.ts'

export type Paused = EventOf<'Fetch.requestPaused'>

/** What is changed in a document's request before it leaves. */
export interface Overrides {
  method?: string
  headers?: Record<string, string>
  postData?: Uint8Array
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

const withForm = ({ post, headers }: LoadOptions): Overrides => ({ method: post && 'POST', postData: post, headers })

export function createMoves(events: Events<PageEvents>, later: Later, loads: () => Loads) {
  /** The move that the suite asked for and the engine has not begun. */
  let expected: string | null = null
  /** Requests for documents that the suite asked for, and for where they were sent on to. */
  const owned = new Set<string>()
  /** Addresses that the main frame was let go to. */
  let allowed: string[] = []
  /** The document that shows was refused, or the way back from one is under way. */
  let isRefused = false
  let isReturning = false

  const starts = (address: string, isMainFrame: boolean, posted = false) =>
    events.emit('navigation-started', { address, isMainFrame, sameDocument: false, ...(posted && { posted }) })

  function allow(address: string) {
    allowed = [...allowed.slice(1 - MOST_ON_THE_WAY), plain(address)]
  }

  /** Whether a document's request may leave. */
  async function mayGo(event: Paused, address: string, isMainFrame: boolean, isOwn: boolean, isPosted: boolean) {
    const question = cancellable()
    if (event.redirectedRequestId) {
      if (isMainFrame) await later(() => events.emit('will-redirect', question, address))
      if (question.defaultPrevented && isOwn) loads().settle(new LoadError(ABORTED, 'ERR_ABORTED', address))
      return !question.defaultPrevented
    }
    if (!isOwn) await later(() => events.emit('will-navigate', question, address, isMainFrame))
    if (question.defaultPrevented) return false
    await later(() => starts(address, isMainFrame, isPosted))
    return true
  }

  return {
    /** A move that the suite starts: it raises no question. Null: the engine has begun it, or it was called off. */
    expect(address: string | null) {
      expected = address === null ? null : plain(address)
      if (address !== null) allow(address)
    },

    /** The engine begins to go somewhere. True when the suite asked for it. */
    began(address: string, isMainFrame: boolean) {
      const isOwn = isMainFrame && expected === plain(address)
      if (HELD.test(address)) return isOwn
      if (isOwn) expected = null
      // Nothing is asked for on the net, so nothing can be held: a mail address goes nowhere by itself anyway.
      if (QUIET.test(address)) later(() => starts(address, isMainFrame))
      else later(() => events.emit('will-navigate', cancellable(), address, isMainFrame))
      return isOwn
    },

    /** A document of one of the page's frames is about to be asked for. Null: it must not be. */
    async requested(event: Paused, isMainFrame: boolean): Promise<Overrides | null> {
      const address = event.request.url + (event.request.urlFragment ?? '')
      const { redirectedRequestId } = event
      const isOwn = redirectedRequestId ? owned.has(redirectedRequestId) : isMainFrame && expected === plain(address)
      if (isOwn) {
        expected = null
        owned.clear()
        owned.add(event.requestId)
      }
      const load = isOwn && !redirectedRequestId ? loads().current() : null
      const overrides = load ? withForm(load.options) : {}
      const isPosted = (overrides.method ?? event.request.method) === 'POST'
      if (!(await mayGo(event, address, isMainFrame, isOwn, isPosted))) return null
      if (isMainFrame) allow(address)
      return overrides
    },

    isOwn: (requestId: string) => owned.has(requestId),

    /** The engine brings a document that was never asked for on the net. */
    isUnasked: (address: string) => HELD.test(address) && !allowed.includes(plain(address)),

    /** The question about such a document, which comes late. False: it is refused, and the page has to go back. */
    mayStay(address: string) {
      const question = cancellable()
      if (loads().current()) events.emit('will-redirect', question, address)
      else events.emit('will-navigate', question, address, true)
      isRefused = question.defaultPrevented
      if (!isRefused) starts(address, true)
      return !isRefused
    },

    /** Where a refused page goes back to. A way back that leads to it again is not tried twice. */
    wayBack(before: string) {
      const back = isReturning || !before ? 'about:blank' : before
      isReturning = true
      return back
    },

    arrived() {
      isRefused = isReturning = false
    },

    isRefused: () => isRefused,
  }
}
