// The whole suite with a person at its window: the real desktop, the built pages, the local services, and a browser in
// which somebody looks, presses and types.
//
//   const suite = await wholeSuite()
//   await suite.type('shell', 'input[type=email]', ADA.email)
//   await suite.press('shell', 'button', 'Sign in')
//   await suite.sees('write', 'h1', 'My books')

import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { expect } from 'vitest'
import { trusting } from '../src/common/trust.ts'
import { startServices } from '../stand-ins/site/services.ts'

type View = 'shell' | 'write' | 'manga'

interface Point {
  x: number
  y: number
}

/** The middle of the first visible element that fits, on its page; null while there is none. */
const place = (selector: string, text: string) => `(() => {
  const fits = element => element.checkVisibility() && !element.disabled && element.textContent.includes(${JSON.stringify(text)})
  const element = [...document.querySelectorAll(${JSON.stringify(selector)})].find(fits)
  if (!element) return null
  element.scrollIntoView({ block: 'nearest' })
  const { x, y, width, height } = element.getBoundingClientRect()
  return width && { x: x + width / 2, y: y + height / 2 }
})()`

/** What a function will be told once. */
function answer<T>() {
  let resolve = (_: T) => {}
  const promise = new Promise<T>(done => {
    resolve = done
  })
  return { promise, resolve }
}

export async function wholeSuite(prefs: object = {}) {
  const services = await startServices()
  const profile = mkdtempSync(join(tmpdir(), 'whole-suite-'))
  mkdirSync(profile, { recursive: true })
  writeFileSync(join(profile, 'prefs.json'), JSON.stringify(prefs))
  Object.assign(process.env, services.env, {
    QF_USER_DATA_DIR: profile,
    // The services' certificate is made for this run, and Node reads the ones it trusts only when it starts.
    NODE_TLS_REJECT_UNAUTHORIZED: '0',
    // The window belongs to the browser below, not to a screen.
    DISPLAY: '',
    WAYLAND_DISPLAY: '',
  })
  const { createDesktop } = await import('../src/desktop/chromium/index.ts')
  const { startSuite } = await import('../src/main/main.ts')

  const exit = answer<number>()
  const address = answer<string>()
  const desktop = createDesktop({
    argv: [],
    exit: exit.resolve,
    onAddress: address.resolve,
    flags: trusting(services.env.QF_TEST_CERT),
  })
  const ctx = (await startSuite(desktop))!
  const browser = await chromium.launch({ executablePath: process.env.QF_CHROMIUM || '/usr/bin/chromium' })
  const window = await browser.newPage({ viewport: { width: 1280, height: 800 } })
  await window.goto(await address.promise)

  /** What a press there would reach, as the window stands at this moment. */
  const reached = ({ x, y }: Point) =>
    window.evaluate(`document.elementFromPoint(${x}, ${y})?.dataset.view`).then(Number)

  /** Where the window shows it; waits until it does. */
  async function find(view: View, selector: string, text = '') {
    let point: Point | null = null
    const look = async () => {
      const page = ctx.views[view]?.page
      const found = page?.address() ? await page.runScript(place(selector, text)).catch(() => null) : null
      if (!found) return false
      const { x, y } = found as Point
      const corner = ctx.views[view]!.bounds()
      point = { x: corner.x + x, y: corner.y + y }
      return (await reached(point)) === page!.id
    }
    await expect.poll(look, { message: `${selector} “${text}” in ${view}`, timeout: 20_000 }).toBe(true)
    return point!
  }

  async function press(view: View, selector: string, text?: string) {
    const { x, y } = await find(view, selector, text)
    await window.mouse.click(x, y)
  }

  return {
    ctx,
    services,
    window,
    sees: find,
    press,
    async type(view: View, selector: string, text: string) {
      await press(view, selector)
      const isFocused = `document.activeElement?.matches(${JSON.stringify(selector)})`
      await expect.poll(() => ctx.views[view]!.page.runScript(isFocused), { timeout: 10_000 }).toBe(true)
      await window.keyboard.type(text)
    },
    /** Quits as the menu does; answers the exit code. */
    async end() {
      desktop.app.quit()
      const code = await exit.promise
      await browser.close()
      await services.close()
      rmSync(profile, { recursive: true, force: true })
      return code
    },
  }
}
