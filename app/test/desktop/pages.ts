import { isCancelled } from '../../src/common/errors.ts'
import type {
  HistoryEntry,
  LoadOptions,
  Page,
  PageEvents,
  PageOptions,
  Partition,
  Picture,
  View,
  WindowRequest,
} from '../../src/desktop/types.ts'
import { type Call, emitter, type Firing, noted, nothing } from './recording.ts'

/** What answers for the pages' outside; each may be replaced at any time. */
export interface PageAnswers {
  /** The address where the load ends; throws when it fails. */
  load: (page: TestPage, address: string, options?: LoadOptions) => Promise<string> | string
  runScript: (page: TestPage, text: string) => unknown
  capture: (page: TestPage) => Promise<Picture | null> | Picture | null
}

export interface TestPage extends Page, Firing<PageEvents> {
  readonly options: PageOptions
  /** What the page was sent, in order. */
  readonly sent: { channel: string; args: unknown[] }[]
  /** Alters what the page says of itself. */
  state: { title: string; alive: boolean; loading: boolean; unsaved: boolean; history: HistoryEntry[]; at: number }
  /** The page itself goes somewhere: `will-navigate` first, false when it was called off. */
  follow(address: string): Promise<boolean>
  destroy(): void
}

export interface TestView extends View {
  readonly page: TestPage
}

let pageCount = 0

export function testPage(calls: Call[], partition: Partition, options: PageOptions, answers: PageAnswers) {
  const events = emitter<PageEvents>()
  const state: TestPage['state'] = {
    title: '',
    alive: true,
    loading: false,
    unsaved: false,
    history: [],
    at: -1,
  }
  const sent: TestPage['sent'] = []
  let destroyed = false
  let zoom = 0
  let newest = 0

  const current = () => state.history[state.at]

  async function show(wanted: string, load: () => Promise<string> | string, keep: (address: string) => void) {
    const mine = ++newest
    const left = () => mine !== newest || destroyed
    state.loading = true
    events.fire('start-loading')
    try {
      const address = await load()
      if (left()) throw new Error('A newer load took its place.')
      keep(address)
      state.alive = true
      events.fire('navigation-started', { address, isMainFrame: true, sameDocument: false })
      events.fire('navigate', address)
      events.fire('document-ready')
      // A page still says that it is loading when it tells of its end.
      events.fire('finish-load')
      state.loading = false
      events.fire('stop-loading')
    } catch (error) {
      const isCalledOff = left() || isCancelled(error)
      events.fire('fail-load', {
        code: isCalledOff ? -3 : -2,
        text: String(error),
        address: wanted,
        isMainFrame: true,
      })
      if (!left()) {
        state.loading = false
        events.fire('stop-loading')
      }
      throw error
    }
  }

  const visit = (address: string, options?: LoadOptions) =>
    show(
      address,
      () => answers.load(page, address, options),
      end => {
        state.history = [...state.history.slice(0, state.at + 1), { address: end, title: '' }]
        state.at = state.history.length - 1
      },
    )

  const again = (step: number) => {
    const entry = state.history[state.at + step]
    if (entry)
      show(
        entry.address,
        () => entry.address,
        () => {
          state.at += step
        },
      ).catch(nothing)
  }

  async function runScript(text: string) {
    if (options.own) throw new Error('An own page runs only its own scripts.')
    return answers.runScript(page, text)
  }

  const members: Omit<Page, 'on' | 'once'> = {
    id: ++pageCount,
    partition,
    address: () => current()?.address ?? '',
    title: () => state.title,
    isLoading: () => state.loading,
    isMainFrameLoading: () => state.loading,
    isDestroyed: () => destroyed,
    isAlive: () => state.alive && !destroyed,
    canGoBack: () => state.at > 0,
    canGoForward: () => state.at < state.history.length - 1,
    previous: () => state.history[state.at - 1] ?? null,
    entry: () => state.at + 1,
    load: (address, how) =>
      options.own ? Promise.reject(new Error('An own page loads only files of the suite.')) : visit(address, how),
    loadFile: (path, query) => visit(`file://${path}${query ? `?${new URLSearchParams(query)}` : ''}`),
    reload: () => again(0),
    stop: nothing,
    back: () => again(-1),
    forward: () => again(1),
    focus: nothing,
    setUserAgent: nothing,
    openDevTools: nothing,
    send: (channel, ...args) => {
      if (!destroyed) sent.push({ channel, args: structuredClone(args) })
    },
    runScript,
    runScriptApart: (_world, text) => runScript(text),
    capture: async () => (options.own ? null : answers.capture(page)),
    replaceMisspelling: nothing,
    cut: nothing,
    copy: nothing,
    paste: nothing,
    selectAll: nothing,
    zoomLevel: () => zoom,
    setZoomLevel: level => {
      zoom = level
    },
    setPinchZoomLimits: nothing,
    hideLocalAddresses: nothing,
    lastWords: async () => !state.unsaved,
    isUnsaved: () => !destroyed && state.unsaved,
    isLosing: () => !destroyed && state.unsaved,
  }

  const page: TestPage = Object.assign(noted(calls, 'page', members), events, {
    options,
    sent,
    state,
    async follow(address: string) {
      if (events.ask('will-navigate', address, true)) return false
      await visit(address)
      return true
    },
    destroy() {
      if (destroyed) return
      destroyed = true
      events.fire('destroyed')
    },
  })
  return page
}

/** A new window that the person asked for in a page of the address's own site, unless `how` says otherwise. */
export const windowRequest = (address: string, how: Partial<WindowRequest> = {}): WindowRequest => ({
  address,
  referrer: '',
  post: null,
  origin: URL.canParse(address) ? new URL(address).origin : '',
  pressed: true,
  ...how,
})

export function testView(calls: Call[], page: TestPage): TestView {
  let bounds = { x: 0, y: 0, width: 0, height: 0 }
  let visible = true
  return noted(calls, 'view', {
    page,
    setBounds: rect => {
      bounds = { ...rect }
    },
    bounds: () => ({ ...bounds }),
    setVisible: on => {
      visible = on
    },
    isVisible: () => visible,
    setBackground: nothing,
    keepZoomKeys: nothing,
    close: () => page.destroy(),
  } satisfies TestView)
}
