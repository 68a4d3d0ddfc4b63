import { pathToFileURL } from 'node:url'
import { inTime } from '../../../common/time.ts'
import type { Page, PageEvents, PageOptions } from '../../page-types.ts'
import { BINDING, type FromWorld, WORLD } from '../bridge/messages.ts'
import type { Session } from '../connection.ts'
import type { Desk, LivePage, LivePartition } from '../desk.ts'
import { createEvents } from '../events.ts'
import type { Clip } from '../window-host.ts'
import type { TargetInfo } from './engine.ts'
import { answerDialog } from './js-dialogs.ts'
import { createLastWords } from './last-words.ts'
import { type Link, linkWorlds } from './link.ts'
import { createSurface } from './live-surface.ts'
import { createNavigation } from './navigation.ts'
import { createPageTree } from './page-tree.ts'
import { createPopups } from './popups.ts'
import { type Asker, bypassServiceWorkers, holdRequests } from './requests.ts'
import { createTalk } from './talk.ts'
import { pageScript, worldScript } from './world-script.ts'

type Reason = PageEvents['process-gone'][0]

const REASONS: Record<string, Reason> = {
  killed: 'killed',
  oom: 'oom',
  'clean-exit': 'clean-exit',
  normal: 'clean-exit',
}

/** A frame that is busy with itself doesn't hold up a paste into another. */
const FRAME_ANSWER_MS = 1000

const noColor = { r: 255, g: 255, b: 255, a: 1 }

function rgba(color: string) {
  const hex = /^#([0-9a-f]{6})$/i.exec(color)?.[1]
  if (!hex) return noColor
  const [r, g, b] = [0, 2, 4].map(at => Number.parseInt(hex.slice(at, at + 2), 16))
  return { r, g, b, a: 1 }
}

export function createPage(desk: Desk, id: number, options: PageOptions): LivePage {
  const partition = (options.partition ?? desk.partition('')) as LivePartition
  const events = createEvents<PageEvents>(desk.log)
  let opened: Promise<Session> | null = null
  let target = ''
  let destroyed = false
  /** Its browser ended. A new one may be there for whoever asked something of the page, and shows nothing yet. */
  let isLost = false
  let ownAgent = ''
  let worldScriptId = ''
  const frames = new Set<string>()
  const apart = new Map<number, number>()
  const popups = createPopups()
  /** The documents of each of its sessions. */
  const worlds = new Set<() => Link[]>()

  const start = (address: string) => {
    try {
      return options.atStart?.(address) ?? {}
    } catch (error) {
      desk.log(error)
      return {}
    }
  }

  const scriptFor = (address: string | null) =>
    worldScript(
      {
        platform: desk.platform,
        carrier: desk.carrier.name,
        bridge:
          options.bridge && address !== null
            ? { args: options.args ?? [], start: start(address), address: address.split('#')[0] }
            : null,
      },
      address === null ? undefined : options.bridge,
    )

  /**
   * The world's script carries what this very document is told, so it is laid anew before each one. While a document is
   * on its way the engine keeps such messages and hands them on before the first script runs: nothing waits for them.
   * A number that was given back is given out again, so the script always has the same one.
   */
  function layScript(session: Session, address: string) {
    if (worldScriptId) session.tell('Page.removeScriptToEvaluateOnNewDocument', { identifier: worldScriptId })
    return session
      .send('Page.addScriptToEvaluateOnNewDocument', { source: scriptFor(address), worldName: WORLD })
      .then(({ identifier }) => {
        worldScriptId = identifier
      })
  }

  const navigation = createNavigation(events, async address => {
    const session = await opened
    if (!session) return
    layScript(session, address).catch(() => {})
    await partition.permit(page, address)
  })

  const links = () => [...worlds].flatMap(linksOf => linksOf())
  const tree = createPageTree(links, news => surface.tellTree(news))

  function hear(message: FromWorld, from: Link) {
    tree.hear(message, from)
    if (message.kind === 'title') navigation.setTitle(message.title)
    else if (!talk.hear(message, from)) surface.hear(message)
  }

  async function offer({ text, html, picture }: Clip) {
    const all = links()
    const depths = await Promise.all(all.map(link => inTime(link.depthOfKeys(), FRAME_ANSWER_MS, () => -1)))
    await all[depths.indexOf(Math.max(...depths))]?.send({ kind: 'paste', text, html, picture })
  }

  const asker: Asker = {
    get page() {
      return page
    },
    isMainFrame: frame => frame === navigation.mainFrame(),
    requested: navigation.requested,
    answered: navigation.answered,
  }

  /** What a session of this page needs before its first script runs, whether it holds the page or a frame of it. */
  function setUp(session: Session, isMain: boolean): Promise<unknown>[] {
    const links = linkWorlds(session, desk.carrier, hear, desk.log)
    worlds.add(links)
    session.onClosed(() => worlds.delete(links))
    popups.watch(session)
    words.watch(session)
    session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => addChild(session, sessionId, targetInfo))
    session.on('Page.frameAttached', ({ frameId }) => frames.add(frameId))
    session.on('Page.frameDetached', ({ frameId, reason }) => reason === 'remove' && frames.delete(frameId))
    return [
      session.send('Page.enable'),
      session.send('Runtime.enable'),
      session.send('Runtime.addBinding', { name: BINDING, executionContextName: WORLD }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: pageScript() }),
      isMain
        ? layScript(session, 'about:blank')
        : session.send('Page.addScriptToEvaluateOnNewDocument', { source: scriptFor(null), worldName: WORLD }),
      session.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'iframe' }, { type: 'worker' }],
      }),
      holdRequests(desk, partition, session, asker),
      ...bypassServiceWorkers(session),
      session.send('Emulation.setUserAgentOverride', { userAgent: ownAgent || partition.ownUserAgent() }),
      setLook(session),
    ]
  }

  const setLook = (session: Session) =>
    session.send('Emulation.setEmulatedMedia', {
      features: [
        { name: 'prefers-color-scheme', value: desk.theme.isDark() ? 'dark' : 'light' },
        { name: 'prefers-reduced-motion', value: desk.wishes().calm ? 'reduce' : 'no-preference' },
        // The theme's own colours belong to the person's browser, so these pages keep theirs and show what is chosen.
        { name: 'prefers-contrast', value: desk.wishes().contrast ? 'more' : 'no-preference' },
      ],
    })

  function addChild(parent: Session, sessionId: string, info: TargetInfo) {
    const child = parent.child(sessionId)
    const work = info.type === 'iframe' ? setUp(child, false) : [holdRequests(desk, partition, child, asker)]
    if (info.type === 'iframe') navigation.watchFrames(child)
    for (const step of work) step.catch(() => {})
    child.tell('Runtime.runIfWaitingForDebugger')
  }

  async function open() {
    const engine = await partition.engine()
    const { session, targetId } = await engine.openTarget()
    target = targetId
    frames.add(targetId)
    worldScriptId = ''
    navigation.attach(session, targetId)
    session.onClosed(() => {
      opened = null
      isLost = true
      talk.forget()
      if (destroyed) ended()
      else navigation.died('crashed')
    })
    session.on('Page.javascriptDialogOpening', dialog => void answerDialog(desk, page, session, dialog))
    session.on('Runtime.executionContextsCleared', () => apart.clear())
    const work = setUp(session, true)
    if (options.background)
      work.push(session.send('Emulation.setDefaultBackgroundColorOverride', { color: rgba(options.background) }))
    work.push(surface.attach(session, targetId), session.send('Runtime.runIfWaitingForDebugger'))
    await Promise.all(work)
    if (destroyed) engine.browser.browser.tell('Target.closeTarget', { targetId })
    return session
  }

  /** The page's last words are heard before its end is told. */
  let ended = () => {}
  const gone = new Promise<void>(resolve => {
    ended = () => {
      resolve()
      ended = () => {}
      navigation.destroyed()
    }
  })

  const session = () => {
    if (destroyed) return Promise.reject(new Error('The page is closed'))
    opened ??= open().catch(error => {
      opened = null
      throw error
    })
    return opened
  }
  const withSession = (run: (session: Session) => void) => {
    if (!destroyed) session().then(run).catch(desk.log)
  }

  function settled(answer: { result: { value?: unknown }; exceptionDetails?: EventDetails }) {
    if (!answer.exceptionDetails) return answer.result.value
    const { exception, text } = answer.exceptionDetails
    const words = exception?.description?.split('\n')[0].replace(/^(Uncaught )?\w*Error: /, '')
    throw new Error(words ?? String(exception?.value ?? text))
  }

  /** A world that holds nothing but the document and what was run in it before. */
  async function contextApart(on: Session, world: number) {
    const known = apart.get(world)
    if (known !== undefined) return known
    const { executionContextId } = await on.send('Page.createIsolatedWorld', {
      frameId: navigation.mainFrame(),
      worldName: `apart-${world}`,
    })
    apart.set(world, executionContextId)
    return executionContextId
  }

  const page: Page = {
    id,
    partition,
    on: events.on,
    once: events.once,
    address: navigation.address,
    title: navigation.title,
    isLoading: () => !destroyed && navigation.isLoading(),
    isMainFrameLoading: () => !destroyed && navigation.isMainFrameLoading(),
    isDestroyed: () => destroyed,
    isAlive: () => !destroyed && navigation.isAlive(),
    canGoBack: navigation.canGoBack,
    canGoForward: navigation.canGoForward,
    previous: navigation.previous,
    entry: navigation.entry,
    load: (address, loadOptions) => navigation.load(session, address, loadOptions),
    loadFile(path, query) {
      const address = pathToFileURL(path)
      if (query) address.search = String(new URLSearchParams(query))
      return navigation.load(session, address.href)
    },
    reload() {
      // After the browser itself ended there is nothing to load again but the address.
      if ((isLost || !opened) && navigation.address()) navigation.load(session, navigation.address()).catch(() => {})
      else navigation.reload()
    },
    stop: navigation.stop,
    back: navigation.back,
    forward: navigation.forward,
    focus: () => desk.windows.focusPage(page),
    setUserAgent(text) {
      ownAgent = text
      withSession(on => on.tell('Emulation.setUserAgentOverride', { userAgent: text }))
    },
    openDevTools: () => desk.log(new Error('This desktop has no developer tools.')),
    send: (channel, ...args) => talk.send({ kind: 'event', channel, args }),
    async runScript(text, { asPerson = false } = {}) {
      const on = await session()
      await navigation.firstDocument
      return settled(
        await on.send('Runtime.evaluate', {
          expression: text,
          awaitPromise: true,
          returnByValue: true,
          userGesture: asPerson,
        }),
      )
    },
    async runScriptApart(world, text) {
      const on = await session()
      return settled(
        await on.send('Runtime.evaluate', {
          expression: text,
          contextId: await contextApart(on, world),
          awaitPromise: true,
          returnByValue: true,
        }),
      )
    },
    async capture() {
      const png = await surface.capture().catch(() => null)
      return png && desk.picture(png)
    },
    replaceMisspelling: word => surface.input({ type: 'text', text: word }),
    cut: () => surface.press('x'),
    copy: () => surface.press('c'),
    selectAll: () => surface.press('a'),
    paste() {
      desk.windows
        .readClipboard()
        .then(clip => surface.input({ type: 'paste', ...(clip ?? surface.lastCopied()) }))
        .catch(desk.log)
    },
    zoomLevel: () => surface.zoomLevel(),
    setZoomLevel: level => surface.setZoomLevel(level),
    // Pages are shown without touch, so nothing zooms them by pinching.
    setPinchZoomLimits: () => {},
    // Every page of this host keeps to the proxy: see the browser's flags.
    hideLocalAddresses: () => {},
    lastWords: async () => destroyed || !opened || !/^https?:/.test(navigation.address()) || words.say(),
    isUnsaved: () => !destroyed && words.isUnsaved(),
    isLosing: () => !destroyed && words.isLosing(),
  }

  async function runLast(script: string) {
    await surface.caughtUp()
    return page.runScript(script)
  }
  const words = createLastWords(navigation.address, runLast, {
    at: options.savesAt ?? [],
    ended: isTaken => events.emit('saved', isTaken),
  })
  events.on('navigate', () => {
    isLost = false
    words.forget()
  })

  const talk = createTalk(desk, page)
  const surface = createSurface({
    page,
    log: desk.log,
    session,
    alwaysAwake: options.alwaysAwake ?? false,
    tellFiles: files => talk.send({ kind: 'files', files }),
    offer,
    tree,
    async isTabbedOut() {
      const ask = (link: Link) => inTime(link.run('desktopTabbedOut()'), FRAME_ANSWER_MS, () => false)
      return (await Promise.all(links().map(ask))).includes(true)
    },
    menu: info => events.emit('context-menu', info),
    tellKeys: on => talk.send({ kind: 'keys', on }),
  })

  const live: LivePage = {
    page,
    surface,
    session,
    targetId: () => target,
    hasFrame: frame => frames.has(frame),
    originOf: popups.originOf,
    popup(popupSession, { targetId, openerFrameId = '' }) {
      const close = () =>
        partition.engine().then(({ browser }) => browser.browser.tell('Target.closeTarget', { targetId }))
      popups
        .read(popupSession, openerFrameId, () => void close())
        .then(request => request && !destroyed && events.emit('window-request', request), desk.log)
    },
    crashed(status) {
      talk.forget()
      void opened?.then(on => on.abandon())
      navigation.died(REASONS[status] ?? 'crashed')
    },
    renewLook: () => withSession(on => void setLook(on).catch(() => {})),
    close() {
      if (destroyed) return gone
      words.forget()
      destroyed = true
      desk.pages.delete(id)
      if (!opened) ended()
      opened
        ?.then(async () => {
          const { browser } = await partition.engine()
          await browser.browser.send('Target.closeTarget', { targetId: target })
        })
        .catch(() => ended())
      return gone
    },
  }
  events.on('stop-loading', () => void partition.tellCookies().catch(() => {}))
  desk.pages.set(id, live)
  desk.pageCreated(page)
  session().catch(desk.log)
  return live
}

type EventDetails = { text: string; exception?: { description?: string; value?: unknown } }
