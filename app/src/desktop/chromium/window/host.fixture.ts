import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { escapeXml } from '../../../common/text.ts'
import type { Size } from '../../basic-types.ts'
import type { Page, PageEvents, PageOptions } from '../../page-types.ts'
import type { Theme } from '../../types.ts'
import { createEvents, type Events } from '../events.ts'
import type { Frame, PageInput, Surface } from '../site-pages/surface.ts'
import type { WindowHost } from '../window-host.ts'

type Handler<Name extends keyof Surface> = Surface[Name] extends (handler: infer H) => unknown ? H : never

/** A made-up page for tests of the window alone: one colour, its typed text on it, and a list of what it was sent. */
export interface TestPage {
  page: Page
  events: Events<PageEvents>
  surface: Surface
  inputs: PageInput[]
  color: string
  text: string
  size: Size
  scale: number
  isShown: boolean
  isFocused: boolean
  /** It was asked for its last words. */
  hasSaved: boolean
  frames: number
  paint(): Promise<void>
  copied?: Handler<'onCopy'>
  cursor?: Handler<'onCursor'>
  chooser?: Handler<'onFileChooser'>
}

function testPage(id: number, options: PageOptions): TestPage {
  const events = createEvents<PageEvents>(console.error)
  let onFrame: ((frame: Frame) => void) | null = null
  let isTaken = true
  let isDue = false
  const it: TestPage = {
    page: {
      id,
      on: events.on,
      once: events.once,
      lastWords: async () => (it.hasSaved = true),
    } as Page,
    events,
    inputs: [],
    color: options.background ?? '#888888',
    text: '',
    size: { width: 0, height: 0 },
    scale: 1,
    isShown: false,
    isFocused: false,
    hasSaved: false,
    frames: 0,
    async paint() {
      if (!onFrame || !it.size.width) return
      if (!isTaken) {
        isDue = true
        return
      }
      isTaken = false
      const width = Math.round(it.size.width * it.scale)
      const height = Math.round(it.size.height * it.scale)
      const words = `<text x="20" y="60" font-size="40" fill="black">${escapeXml(it.text)}</text>`
      const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="100%" height="100%" fill="${it.color}"/>${words}</svg>`
      const picture = await sharp(Buffer.from(svg)).jpeg({ quality: 95 }).toBuffer()
      it.frames++
      onFrame?.({ picture, ...it.size })
    },
    surface: {
      get page() {
        return it.page
      },
      resize(size, scale) {
        it.size = size
        it.scale = scale
        it.paint()
      },
      show(handler) {
        onFrame = handler
        it.isShown = true
        isTaken = true
        it.paint()
      },
      hide() {
        onFrame = null
        it.isShown = false
      },
      taken() {
        isTaken = true
        if (!isDue) return
        isDue = false
        it.paint()
      },
      input(input) {
        it.inputs.push(input)
        const typed =
          input.type === 'key' && input.action === 'down' && input.key.length === 1 && !(input.modifiers & 7)
        if (typed) it.text += input.key
        else if (input.type === 'text' || input.type === 'paste') it.text += input.text
        else return
        it.paint()
      },
      setFocused: on => {
        it.isFocused = on
      },
      onCopy: handler => keep('copied', handler),
      onCursor: handler => keep('cursor', handler),
      onCaret: () => () => {},
      followTree() {},
      onTree: () => () => {},
      onTabOut: () => () => {},
      onFileChooser: handler => keep('chooser', handler),
    },
  }
  const keep = <Key extends 'copied' | 'cursor' | 'chooser'>(key: Key, handler: TestPage[Key]) => {
    it[key] = handler
    return () => {}
  }
  return it
}

export interface TestHost extends WindowHost {
  pages: TestPage[]
  of(page: Page): TestPage
  /** What was asked of the suite: 'quit', 'all-closed', 'focus 1'. */
  asked: string[]
  setDark(dark: boolean): void
}

export function testHost(): TestHost {
  const pages: TestPage[] = []
  const asked: string[] = []
  const theme = createEvents<{ updated: [] }>(console.error)
  const folder = mkdtempSync(join(tmpdir(), 'window-test-'))
  let dark = false
  const of = (page: Page) => pages.find(one => one.page === page)!
  const host: TestHost = {
    pages,
    asked,
    of,
    surfaceOf: page => of(page).surface,
    frameOf: () => null,
    ownDoor: { answer: async () => false, connector: () => null },
    log: console.error,
    makePage(options) {
      const made = testPage(pages.length + 1, options)
      pages.push(made)
      return made.page
    },
    closePage: page => of(page).events.emit('destroyed'),
    userDataPath: () => folder,
    quit: () => asked.push('quit'),
    emitWindowFocus: window => asked.push(`focus ${window.id}`),
    emitAllClosed: () => asked.push('all-closed'),
    setSystemDark() {},
    setWishes() {},
    setDark(on) {
      dark = on
      theme.emit('updated')
    },
    theme: { ...theme, isDark: () => dark, set() {} } satisfies Theme,
  }
  return host
}
