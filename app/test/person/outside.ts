// Pages from outside are only pictures in the window: their elements are looked for through the main process, and then
// pressed where the window shows them.

import type { Page } from 'playwright-core'
import { sleep } from '../../src/common/time.ts'
import type { RunningSuite } from './built.ts'

/** A studio's view, or the newest page whose address fits, such as the account window's or a story site's. */
export type Outside = 'write' | 'manga' | RegExp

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

export function outsidePages(suite: () => RunningSuite, window: () => Page, patience: number) {
  const run = (view: Outside, script: string) =>
    suite().inMain(
      async ({ views, desktop }, view, script) => {
        const page =
          typeof view === 'string' ? views[view]?.page : desktop.pages.all().findLast(one => view.test(one.address()))
        return page?.address()
          ? { id: page.id, zoom: 1.2 ** page.zoomLevel(), value: await page.runScript(script) }
          : null
      },
      view,
      script,
    )

  async function until<Value>(what: string, look: () => Promise<Value>) {
    for (const end = Date.now() + patience; Date.now() < end; await sleep(50)) {
      // The page may be on its way to another document.
      const found = await look().catch(() => null)
      if (found) return found
    }
    throw new Error(`Never came: ${what}`)
  }

  /** Where the window shows it, with nothing over it; waits until it does. */
  const sees = (view: Outside, selector: string, text = '') =>
    until(`${selector} “${text}” in ${view}`, async () => {
      const found = await run(view, place(selector, text))
      if (!found?.value) return null
      return window().evaluate(
        ({ id, zoom, at }) => {
          const canvas = document.querySelector(`canvas.painted[data-view="${id}"]`)
          if (!canvas) return null
          const { left, top } = canvas.getBoundingClientRect()
          const point = { x: left + at.x * zoom, y: top + at.y * zoom }
          return document.elementFromPoint(point.x, point.y) === canvas ? point : null
        },
        { id: found.id, zoom: found.zoom, at: found.value as Point },
      )
    })

  async function press(view: Outside, selector: string, text?: string) {
    const { x, y } = await sees(view, selector, text)
    await window().mouse.click(x, y)
  }

  const inPage = async (view: Outside, script: string) => (await run(view, script))?.value

  return {
    sees,
    /** Opens a page of the site anew, and waits for it: until then the one before shows, which may be the same. */
    async openAnew(view: 'write' | 'manga', path: string) {
      await inPage(view, 'void (window.isBefore = true)')
      await suite().inMain(({ api }, view, path) => api['nav.open']?.(view, { path, fresh: true }), view, path)
      await until(path, () => inPage(view, `!window.isBefore && document.readyState === 'complete'`))
    },
    press,
    /** Runs a script in a page from outside and answers its value. */
    inPage,
    async type(view: Outside, selector: string, text: string) {
      await press(view, selector)
      const isFocused = `document.activeElement?.matches(${JSON.stringify(selector)})`
      await until(`the focus in ${selector}`, () => inPage(view, isFocused))
      await window().keyboard.type(text)
    },
  }
}
