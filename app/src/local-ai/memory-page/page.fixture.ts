// The page and its bridge in a real browser, with the main process scripted.

import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { launchBrowser } from '../../../test/browser.ts'
import { builtPage } from '../../../test/person/built.ts'
import type { MemoryState } from './memory-state.ts'

const PAGE = 'local-ai/memory-page'

/** A chapter waits on a computer with 16 GB. */
export const SHORT: MemoryState = {
  kind: 'text',
  platform: 'win32',
  mas: false,
  totalGB: 16,
  availableGB: 3.5,
  spareGB: 1.7,
  pressure: 'ok',
  need: { name: 'Wren 4B', needGB: 4, targetGB: 2.4 },
  enough: false,
  moreGB: 0.7,
  waiting: true,
  drawing: false,
  apps: [
    { id: 'browser', name: 'Big Browser', gb: 4, canQuit: true, icon: '' },
    { id: 'painter', name: 'Painter', gb: 1.5, canQuit: true, icon: '' },
    { id: 'server', name: 'server <b>', gb: 0.4, canQuit: false, icon: '' },
  ],
  otherGB: 3.2,
  ours: [],
}

const DESKTOP = `globalThis.desktop = {
  expose: (name, members) => { globalThis[name] = members },
  request: (...args) => askMain(...args),
  on: (_channel, handler) => { globalThis.update = handler },
}`

export async function memoryPages() {
  const built = await builtPage(PAGE)
  const folder = join(built.folder, PAGE)
  const browser = await launchBrowser()

  return {
    async open(first: Partial<MemoryState> = {}, colorScheme: 'light' | 'dark' = 'light') {
      let state = { ...SHORT, ...first }
      /** By channel, without its prefix. */
      const answers: Record<string, (given: string) => unknown> = { state: () => state }
      const context = await browser.newContext({ viewport: { width: 600, height: 700 }, colorScheme })
      const page = await context.newPage()
      await page.exposeFunction('askMain', (channel: string, given: string) => answers[channel.slice(7)](given))
      await page.addInitScript(DESKTOP)
      await page.addInitScript({ path: join(folder, 'bridge.js') })
      await page.goto(pathToFileURL(join(folder, 'index.html')).href)
      await page.waitForSelector('#apps > li')
      return {
        page,
        answers,
        text: (selector: string) => page.locator(selector).allInnerTexts(),
        update(news: Partial<MemoryState>) {
          state = { ...state, ...news }
          return page.evaluate(`update(${JSON.stringify(state)})`)
        },
      }
    },
    async end() {
      await browser.close()
      built.remove()
    },
  }
}
