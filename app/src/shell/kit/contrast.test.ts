import type { Locator } from 'playwright-core'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { shellBrowser } from '../../../test/shell-page.ts'
import type { Forge } from '../lib.ts'

declare const QF: Forge

const browser = await shellBrowser()
afterAll(browser.end)

const greys = (png: Buffer) => sharp(png).greyscale().raw().toBuffer()

test.each([
  { forcedColors: 'active', colorScheme: 'light' },
  { forcedColors: 'active', colorScheme: 'dark' },
  { contrast: 'more', colorScheme: 'light' },
  { contrast: 'more', colorScheme: 'dark' },
] as const)('with %j it is plain what is chosen, what has the keys and how far work is', async media => {
  const { page } = await browser.open()
  await page.emulateMedia({ ...media, reducedMotion: 'reduce' })
  await page.locator(`html[data-theme="${media.colorScheme}"]`).waitFor()
  /** How much the strongest of its dots changes, of 255. */
  async function change(place: Locator, work: () => Promise<unknown>) {
    const before = await greys(await place.screenshot())
    await work()
    const after = await greys(await place.screenshot())
    return Math.max(...before.map((grey, at) => Math.abs(grey - after[at])))
  }
  const chosen = page.getByRole('tab', { selected: true })
  const unchoose = () => chosen.evaluate(element => element.setAttribute('aria-selected', 'false'))
  const changes = [await change(page.locator('#switch'), unchoose)]

  await page.evaluate(() => {
    const bar = '<div class="bar" style="width: 100px"><i style="width: 20%"></i></div>'
    void QF.sheet({ title: 'Work', body: Object.assign(document.createElement('div'), { innerHTML: bar }) })
    const entry = (label: string) => ({ label, run() {} })
    QF.menu(document.querySelector<HTMLElement>('.sheet h2')!, [entry('One'), entry('Two')])
  })
  const done = page.locator('.sheet .bar > i')
  changes.push(
    await change(page.getByRole('menu'), () => page.keyboard.press('ArrowDown')),
    await change(page.locator('.sheet .bar'), () => done.evaluate(element => (element.style.width = '70%'))),
  )
  expect(changes.map(strongest => strongest > 100)).toEqual([true, true, true])
})
