// Made-up own pages in the real window.

import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page as Tab } from 'playwright-core'
import { onTestFinished } from 'vitest'
import type { Desktop, PageOptions, Rect } from '../../types.ts'
import { type LiveOptions, liveDesktop, SIZE } from '../window/live.fixture.ts'

const BRIDGE = `desktop.expose('suite', {
  args: desktop.args,
  start: desktop.start,
  ask: (...args) => desktop.request('ask', ...args),
  send: (...args) => desktop.send('note', ...args),
  on: handler => desktop.on('news', handler),
  pathFor: file => desktop.pathFor(file),
})`

export const STRICT = "default-src 'none'; script-src 'self'; style-src 'unsafe-inline'; connect-src 'none'"

export interface Made extends PageOptions {
  body?: string
  script?: string
  policy?: string
  rect?: Rect
}

/** The document that an own page has in a browser at this moment. */
export async function frameIn(tab: Tab, name: string) {
  const element = await tab.locator(`iframe[name="${name}"][data-here]`).elementHandle()
  const frame = (await element!.contentFrame())!
  await frame.waitForLoadState()
  return frame
}

function declareSchemes(desktop: Desktop) {
  desktop.declareScheme('xa-media', { stream: true, fetch: true })
  desktop.declareScheme('qf-media', { stream: true, fetch: false })
}

export async function ownPages(options: LiveOptions = {}) {
  const live = await liveDesktop({ prepare: declareSchemes, ...options })
  const main = live.window()

  /** Lays the page's files and answers the path of its document. */
  function write(name: string, { body = '', script = '', policy = STRICT }: Made = {}) {
    const folder = join(live.folder, name)
    mkdirSync(folder, { recursive: true })
    writeFileSync(join(folder, 'bridge.js'), BRIDGE)
    writeFileSync(join(folder, 'index.js'), script)
    const head = `<meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="${policy}"><title>${name}</title>`
    writeFileSync(join(folder, 'index.html'), `<!doctype html>${head}${body}<script src="index.js"></script>`)
    return join(folder, 'index.html')
  }

  /** It is closed when the test ends. */
  async function add(name: string, made: Made = {}) {
    const file = write(name, made)
    const view = live.desktop.createView({ own: name, bridge: join(live.folder, name, 'bridge.js'), ...made })
    const gone = new Promise<void>(resolve => view.page.once('destroyed', resolve))
    onTestFinished(async () => {
      view.close()
      await gone
    })
    view.setBounds(made.rect ?? { x: 0, y: 0, ...SIZE })
    main.addView(view)
    await view.page.loadFile(file)
    return { view, page: view.page, file, frame: await frameIn(live.tab, name) }
  }

  return { ...live, main, write, add }
}
