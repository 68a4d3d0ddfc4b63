import { pathToFileURL } from 'node:url'
import { ownFile } from '../../common/places.ts'
import type { Desktop, Partition, Sender, Window } from '../../desktop/types.ts'
import type { ImportResult } from '../book/import/index.ts'
import { apart } from '../book/web/apart.ts'
import { type Collector, collector } from '../book/web/collector.ts'
import { type ReaderState, SIDE, TOP } from '../reader/shown-page.ts'
import { createReadOn } from './read-on.ts'
import { type ShownSite, showSite } from './shown-site.ts'
import { readingPartition } from './site-view.ts'

export interface ReadingWindowOptions {
  shell: Pick<Desktop, 'app' | 'screen' | 'createWindow' | 'createView' | 'partition' | 'channels' | 'dialogs'>
  logger: { log(level: 'info', source: string, message: string, detail?: unknown): void }
  /** The window colours of the current look. */
  chrome: () => { page: string }
  /** Makes an address whole; throws a sentence for the person on one that must not be opened. */
  normalizeUrl: (address: string) => string
  /** The suite's main window, which this one then belongs to. */
  parent?: () => Window | null | undefined
  /** Milliseconds of quiet before a page is acted on, and between two chapters. */
  settle?: number
  pause?: number
}

interface Open {
  window: Window
  site: ShownSite
  list: Collector
  readOn: ReturnType<typeof createReadOn>
  state(): ReaderState
  send(): void
  finish(result: ImportResult | null): void
}

const LONGEST_ADDRESS = 4000
const panel = () => ownFile('audio/reader/index.html')

/**
 * A window in which the person opens a site's chapters by hand, for sites that turn apps away. What was added comes
 * back as a web import would. One is open at a time.
 */
export function createReadingWindow(options: ReadingWindowOptions) {
  const { shell, logger, normalizeUrl, settle = 1200, pause = 3000 } = options
  let current: Open | null = null
  let partition: Partition | null = null
  let hasKeeper = false
  let isWired = false

  function makeWindow() {
    let area = { width: 1280, height: 860 }
    try {
      area = shell.screen.primary()
    } catch {}
    const width = Math.min(1280, area.width)
    const height = Math.min(880, area.height)
    const parent = options.parent?.()
    const background = options.chrome().page
    const window = shell.createWindow({
      width,
      height,
      minWidth: Math.min(760, width),
      minHeight: Math.min(480, height),
      title: 'Reading window',
      background,
      parent: parent && !parent.isDestroyed() ? parent : null,
      autoHideMenu: shell.app.platform !== 'darwin',
      page: { own: 'reader', bridge: ownFile('audio/reader/bridge.js'), spellcheck: false, background },
    })
    window.page!.on('will-navigate', event => event.preventDefault())
    window.page!.on('will-redirect', event => event.preventDefault())
    return window
  }

  function note(text: string) {
    if (!current) return
    current.site.state.note = text
    current.send()
  }

  /** A browser forgets what sites keep for a session, such as a sign-in, with its last page: so an empty one stays. */
  function keepSignIns(partition: Partition) {
    if (hasKeeper) return
    hasKeeper = true
    const { page } = shell.createView({ partition, spellcheck: false })
    page.load('about:blank').catch(() => {
      hasKeeper = false
    })
  }

  function begin(resolve: (result: ImportResult | null) => void) {
    const window = makeWindow()
    partition ??= readingPartition(shell, () =>
      note('Downloads are off in this window. To bring in a file, download it in your browser and use Import a file.'),
    )
    const view = shell.createView({ partition, spellcheck: false })
    window.addView(view)
    const place = () => {
      const { width, height } = window.contentSize()
      view.setBounds({ x: 0, y: TOP, width: Math.max(100, width - SIDE), height: Math.max(100, height - TOP) })
    }
    place()
    keepSignIns(partition)

    const list = collector(apart.look)
    const site = showSite(view, list, {
      normalizeUrl,
      changed: () => opened.send(),
      looked: () => opened.readOn.looked(),
      failed(sentence) {
        opened.readOn.stop()
        site.state.note = sentence
        opened.send()
      },
    })
    const readOn = createReadOn(site, { count: () => list.count, changed: () => opened.send(), settle, pause })
    let isPending = true
    let isAsking = false
    const opened: Open = {
      window,
      site,
      list,
      readOn,
      state: () => ({
        url: site.page.address(),
        pageTitle: site.page.title(),
        loading: site.state.opening,
        canBack: site.page.canGoBack(),
        canForward: site.page.canGoForward(),
        note: site.state.note,
        readOn: readOn.isOn(),
        ...list.list(),
        page: site.state.shown,
      }),
      send() {
        if (!window.isDestroyed()) window.page!.send('xa-reader:state', opened.state())
      },
      finish(result) {
        if (!isPending) return
        isPending = false
        if (current === opened) current = null
        resolve(result)
        // The request that ended it is still to be answered.
        setImmediate(() => window.destroy())
      },
    }

    async function askToUse() {
      const { count } = list
      const answer = await shell.dialogs.message(window, {
        kind: 'question',
        message: count === 1 ? 'Use the 1 chapter you added?' : `Use the ${count} chapters you added?`,
        detail: 'They go on to Prepare the book, as with any import.',
        buttons: ['Use them', 'Discard', 'Keep reading'],
        defaultIndex: 0,
        cancelIndex: 2,
      })
      if (answer === 0) opened.finish(list.result())
      if (answer === 1) opened.finish(null)
    }
    window.on('close', event => {
      if (!isPending || !list.count) return
      event.preventDefault()
      if (isAsking) return
      isAsking = true
      void askToUse().finally(() => {
        isAsking = false
      })
    })
    window.on('closed', () => {
      readOn.stop()
      opened.finish(null)
      site.end()
    })
    window.on('resize', place)
    window.once('ready-to-show', () => {
      place()
      window.show()
      window.focus()
    })
    window.page!.on('finish-load', () => {
      place()
      opened.send()
    })
    current = opened
    window.page!.loadFile(panel()).catch(() => {})
    return opened
  }

  const siteOf = (address: string) => {
    try {
      return new URL(normalizeUrl(address)).hostname
    } catch {
      return ''
    }
  }

  function show() {
    if (!current) return false
    current.window.show()
    current.window.focus()
    return true
  }

  /** The open window, when it is its own panel that asks. */
  function asker({ page, isMainFrame, address }: Sender) {
    const isPanel = isMainFrame && address.split(/[?#]/, 1)[0] === pathToFileURL(panel()).href
    return current && page === current.window.page && isPanel ? current : null
  }

  function handle(name: string, refused: unknown, answer: (open: Open, argument: unknown) => unknown) {
    shell.channels.handle(`xa-reader:${name}`, (sender, argument) => {
      const open = asker(sender)
      return open ? answer(open, argument) : refused
    })
  }

  return {
    /** Settles when the person is done or closes the window; null at once when one is open already. */
    open(address = '', { readOn = false }: { readOn?: boolean } = {}): Promise<ImportResult | null> {
      if (show()) return Promise.resolve(null)
      return new Promise(resolve => {
        const { site, readOn: reading } = begin(resolve)
        if (address) site.go(address)
        if (readOn) reading.start()
        logger.log('info', 'import', 'Reading window opened', { site: address && siteOf(address) })
      })
    },
    cancel: () => current?.finish(null),
    show,
    isOpen: () => current !== null,
    /** Answers the panel's requests; once a run. */
    wire() {
      if (isWired) return
      isWired = true
      handle('state', null, open => open.state())
      handle('go', false, ({ site }, address) => site.go(String(address ?? '').slice(0, LONGEST_ADDRESS)))
      handle('nav', false, ({ site: { page } }, what) => {
        if (what === 'back' && page.canGoBack()) page.back()
        if (what === 'forward' && page.canGoForward()) page.forward()
        if (what === 'reload') page.reload()
        if (what === 'stop') page.stop()
        return true
      })
      handle('add', null, ({ site }, next) => site.addAndGo(next === true))
      handle('first', false, ({ site }) => {
        const { contents, firstUrl } = site.state.shown
        if (contents && firstUrl) return site.go(firstUrl)
        note('Open the first chapter yourself.')
        return false
      })
      handle('readOn', false, ({ readOn }, on) => {
        if (on === true) readOn.start()
        else readOn.stop('Stopped. The chapters added so far are kept.')
        return true
      })
      handle('remove', true, ({ site, list }, place) => {
        if (typeof place === 'number') list.remove(place)
        site.state.note = ''
        current?.send()
        return true
      })
      handle('done', false, ({ list, finish }) => {
        if (!list.count) {
          note('Add a chapter first.')
          return false
        }
        finish(list.result())
        return true
      })
      handle('cancel', true, ({ finish }) => {
        finish(null)
        return true
      })
    },
  }
}

export type ReadingWindow = ReturnType<typeof createReadingWindow>
