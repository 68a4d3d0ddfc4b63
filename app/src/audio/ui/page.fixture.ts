// The audiobook page in a real browser, in front of the real host and studio (host.fixture.ts): for tests, and for looking
// at screens from a script (`npx tsx /tmp/look.mts`). Import it before anything else of the suite.
//
//   const browser = await audioBrowser()                          one for a file; `await browser.end()` after the last
//   const it = await browser.open({ signedIn: true, dark: true })   the options of `audioSuite`, and the page's
//   const { id } = await it.audio.sampleBook('recorded')          the host's side: call, heard, steer, desktop …
//   await it.go('project', id)
//   await it.page.getByRole('tab', { name: 'Export' }).click()
//   it.calls('export.book')                                       the arguments of each request
//   it.answer('export.book', () => Promise.reject(new Error('The disk is full.')))   in the host's place; null ends it
//   const release = it.hold('project.get')                        its answers wait until `release()`
//   await it.send('record', { type: 'idle', held: false })        an event that the host didn't send
//   await it.inPage((A, tab) => A.project.goTab(tab), 'cast')     runs in the page; sees only its arguments
//   await it.looks('/tmp/export')                                 four pictures: -light, -dark, -small-light, -small-dark
//   expect([it.errors, await it.barriers()]).toEqual([[], []])    what the page threw; what axe finds serious
//   await it.close()

import { readFile } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname, join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { Browser, Page } from 'playwright-core'
import { barriersOn } from '../../../test/barriers.ts'
import { launchBrowser } from '../../../test/browser.ts'
import { builtPage } from '../../../test/person/built.ts'
import { type AudioSuite, type AudioSuiteOptions, audioSuite, closeWorld } from '../host/host.fixture.ts'
import type { AudioAnswer, AudioApi, AudioEvents } from '../host/table.ts'
import type { Members } from './kit/lib.ts'

/** The page's share of a window of 1280 × 800, and of the smallest one. */
export const USUAL = { width: 1020, height: 752 }
export const SMALLEST = { width: 640, height: 552 }

type Answers = {
  [Method in keyof AudioApi]?: (
    ...args: Parameters<AudioApi[Method]>
  ) => AudioAnswer<Method> | Promise<AudioAnswer<Method>>
}

export interface PageOptions extends AudioSuiteOptions {
  size?: { width: number; height: number }
  dark?: boolean
  platform?: string
  /** A suite that runs already, as when a file's tests share one recorded book; it stays when the page closes. */
  audio?: AudioSuite
  /** Has its turn at the host before the page loads. */
  before?: (audio: AudioSuite) => unknown
  /** In the host's place from the start. */
  answers?: Answers
}

const PATIENCE_MS = 20_000
const TYPES: Record<string, string | undefined> = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css' }

async function serve(built: string, audio: AudioSuite) {
  async function answer({ url = '', headers }: IncomingMessage, response: ServerResponse) {
    const { pathname, searchParams } = new URL(url, 'http://localhost')
    if (pathname !== '/media') {
      const file = await readFile(join(built, pathname))
      return void response.writeHead(200, { 'content-type': TYPES[extname(pathname)] ?? 'font/woff2' }).end(file)
    }
    const found = await audio.media(searchParams.get('of') ?? '', headers.range ? { range: headers.range } : {})
    response.writeHead(found.status, found.headers)
    if (found.body instanceof Readable) await pipeline(found.body, response)
    else response.end(found.body)
  }
  const server = createServer((request, response) =>
    answer(request, response).catch(() => (response.headersSent ? response.end() : response.writeHead(404).end())),
  )
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}/audio/ui/index.html`,
    close: () => server.close().closeAllConnections(),
  }
}

/** What the window gives an own page and its bridge. Runs in the page. */
function playWindow(platform: string) {
  const closers = new Set<() => unknown>()
  Object.assign(globalThis, {
    desktop: {
      args: [`--xa-platform=${platform}`, '--qf-embedded=1'],
      request: (_channel: string, ...asked: unknown[]) =>
        Reflect.get(
          globalThis,
          'askHost',
        )(...asked).then(({ answer, error }: { answer?: unknown; error?: string }) =>
          error === undefined ? answer : Promise.reject(new Error(error)),
        ),
      on: (_channel: string, hear: unknown) => Object.assign(globalThis, { hearHost: hear }),
      expose: (name: string, members: unknown) => Object.assign(globalThis, { [name]: members }),
    },
    ownPage: {
      mediaAddress: (address: string) =>
        address.startsWith('xa-media:') ? `${location.origin}/media?of=${encodeURIComponent(address)}` : address,
      onClosing(save: () => unknown) {
        closers.add(save)
        return () => closers.delete(save)
      },
    },
    sayClosing: () => Promise.all([...closers].map(save => save())),
  })
}

/** Between the page and the host: notes, holds and answers requests. */
function wire(audio: AudioSuite, given: Answers) {
  const asked: [string, unknown[]][] = []
  const answers = new Map<string, unknown>(Object.entries(given))
  const holds = new Map<string, Promise<void>>()

  async function ask(method: string, args: unknown[]) {
    asked.push([method, args])
    const [own, held] = [answers.get(method), holds.get(method)]
    const outcome = await (async () =>
      own instanceof Function ? own(...args) : audio.callAnyhow(method, ...args))().then(
      answer => ({ answer }),
      (error: Error) => ({ error: error.message }),
    )
    await held
    return outcome
  }

  return {
    ask,
    calls: <Method extends keyof AudioApi>(method: Method) =>
      asked.filter(([name]) => name === method).map(([, args]) => args as Parameters<AudioApi[Method]>),
    answer: <Method extends keyof AudioApi>(method: Method, own: Answers[Method] | null) =>
      void answers.set(method, own),
    hold(method: keyof AudioApi) {
      let release = () => {}
      holds.set(method, new Promise(resolve => (release = resolve)))
      return () => {
        holds.delete(method)
        release()
      }
    },
  }
}

function views(page: Page) {
  async function setDark(dark: boolean) {
    await page.emulateMedia({ colorScheme: dark ? 'dark' : 'light' })
    await page.locator(`html[data-theme="${dark ? 'dark' : 'light'}"]`).waitFor()
  }
  const screenshot = (path: string) => page.screenshot({ path, animations: 'disabled' })

  return {
    setDark,
    screenshot,
    resize: (size: { width: number; height: number }) => page.setViewportSize(size),
    /** Ends light, at the usual size. */
    async looks(path: string) {
      for (const [name, size] of Object.entries({ '-small': SMALLEST, '': USUAL })) {
        await page.setViewportSize(size)
        for (const dark of [true, false]) {
          await setDark(dark)
          await screenshot(`${path}${name}-${dark ? 'dark' : 'light'}.png`)
        }
      }
    },
    /** In dark and in light; ends light. */
    async barriers() {
      const found: string[] = []
      await page.emulateMedia({ reducedMotion: 'reduce' })
      for (const dark of [true, false]) {
        await setDark(dark)
        found.push(...(await barriersOn(page)))
      }
      return found
    },
  }
}

async function openPage(browser: Browser, built: string, options: PageOptions) {
  const { size = USUAL, dark = false, platform = 'linux' } = options
  const audio = options.audio ?? (await audioSuite(options))
  await options.before?.(audio)
  const server = await serve(built, audio)
  const context = await browser.newContext({
    viewport: size,
    colorScheme: dark ? 'dark' : 'light',
    locale: 'en-GB',
    // What moves costs as much as the test itself.
    reducedMotion: 'reduce',
    permissions: ['clipboard-read', 'clipboard-write', 'microphone'],
  })
  context.setDefaultTimeout(PATIENCE_MS)
  const page = await context.newPage()
  const errors: string[] = []
  page.on('pageerror', error => errors.push(error.stack ?? error.message))

  const { ask, ...requests } = wire(audio, options.answers ?? {})
  await page.exposeFunction('askHost', ask)
  const bridge = await readFile(join(built, 'audio/ui/bridge.js'), 'utf8')
  // Scripts run by tsx name their functions with a helper that the page lacks.
  await page.addInitScript(`globalThis.__name = made => made; (${playWindow})(${JSON.stringify(platform)}); ${bridge}`)
  const tell = (channel: string, payload: unknown) =>
    page.evaluate(message => Reflect.get(globalThis, 'hearHost')?.(message), { channel, payload })
  const stopHearing = audio.onEvent((channel, payload) => void tell(channel, payload).catch(() => {}))

  /** Until start-up has finished, and the page has said where it is. */
  async function load() {
    const reports = requests.calls('app.route').length
    await page.goto(server.address)
    for (const end = Date.now() + PATIENCE_MS; requests.calls('app.route').length === reports; ) {
      if (errors.length || Date.now() > end) throw new Error(`The page did not start. ${errors.join('\n')}`)
      await page.waitForTimeout(10)
    }
  }
  await load()

  const inPage = <Args extends unknown[], Value>(work: (A: Members, ...args: Args) => Value, ...args: Args) =>
    page.evaluate(`(${work})(A, ...${JSON.stringify(args)})`) as Promise<Awaited<Value>>

  return {
    page,
    audio,
    errors,
    ...requests,
    ...views(page),
    inPage,
    reload: load,
    send: <Channel extends keyof AudioEvents>(channel: Channel, payload: AudioEvents[Channel]) =>
      tell(channel, payload),
    /** As the suite's sidebar does. */
    go: (route: string, arg?: string) => tell('go', { route, arg }),
    /** The window is about to go: runs what was given to `saveOnClose`, and waits for it. */
    sayClosing: () => page.evaluate('sayClosing()'),
    async close() {
      stopHearing()
      await context.close()
      server.close()
      if (!options.audio) await audio.close()
    },
  }
}

export type AudioPage = Awaited<ReturnType<typeof openPage>>

/** `microphone` is a WAV file that it hears, over and over; left out, Chromium's own beeps. */
export async function audioBrowser({ microphone }: { microphone?: string } = {}) {
  const built = await builtPage('audio/ui')
  const browser = await launchBrowser({
    args: [
      '--use-fake-device-for-media-stream',
      '--use-fake-ui-for-media-stream',
      '--autoplay-policy=no-user-gesture-required',
      ...(microphone ? [`--use-file-for-fake-audio-capture=${microphone}`] : []),
    ],
  })
  return {
    open: (options: PageOptions = {}) => openPage(browser, built.folder, options),
    /** Also closes the stand-ins. */
    async end() {
      await browser.close()
      await closeWorld()
      built.remove()
    },
  }
}

export type AudioBrowser = Awaited<ReturnType<typeof audioBrowser>>
