import { afterAll, expect, test } from 'vitest'
import { shellBrowser } from '../../../test/shell-page.ts'
import type { Forge } from '../lib.ts'

declare const QF: Forge

const browser = await shellBrowser()
afterAll(browser.end)

test('a double click presses once, but a press that a disabled button did not hear is none of two', async () => {
  const { page } = await browser.open()
  await page.evaluate(() => {
    const button = Object.assign(document.createElement('button'), { id: 'go', textContent: 'Go on', disabled: true })
    button.style.cssText = 'position: fixed; inset: 0 auto auto 0; width: 99px; height: 40px; z-index: 9999'
    button.addEventListener('click', () => (button.title += '+'))
    document.body.append(button)
  })
  const button = page.locator('#go')
  await page.mouse.click(20, 20)
  await button.evaluate((it: HTMLButtonElement) => (it.disabled = false))
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  expect(await button.getAttribute('title')).toBe('+')
  await button.dblclick()
  expect(await button.getAttribute('title')).toBe('++')
  await button.evaluate((it: HTMLButtonElement) => (it.disabled = true))
  await page.mouse.down()
  // In the middle of the press.
  await button.evaluate((it: HTMLButtonElement) => (it.disabled = false))
  await page.mouse.up()
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  expect(await button.getAttribute('title')).toBe('+++')
})

test('a second Enter does not press what a redraw put in the button’s place', async () => {
  const { page } = await browser.open()
  await page.evaluate(() => {
    const root = document.createElement('div')
    const button = (name: string, onclick: () => void) =>
      Object.assign(document.createElement('button'), { textContent: name, onclick })
    const stop = () => (document.title += ' stopped')
    const begin = () => QF.redraw(root, () => button('Stop', stop))
    document.body.append(root)
    QF.redraw(root, () => button('Begin', begin))
    root.querySelector('button')?.focus()
    document.title = 'begun'
  })
  for (const _ of [1, 2]) await page.keyboard.press('Enter')
  expect(await page.evaluate(() => [document.activeElement?.textContent, document.title])).toEqual(['Stop', 'begun'])
  await page.waitForTimeout(500)
  await page.keyboard.press('Enter')
  expect(await page.title()).toBe('begun stopped')
})

test('what is drawn again while another program is in front takes the keys from nobody', async () => {
  const { page } = await browser.open()
  await page.evaluate(() => {
    const list = Object.assign(document.createElement('div'), { id: 'list' })
    const draw = () => QF.redraw(list, () => Object.assign(document.createElement('button'), { textContent: 'Stop' }))
    const field = Object.assign(document.createElement('input'), { id: 'field' })
    list.addEventListener('click', draw)
    list.addEventListener('news', draw)
    document.body.append(list, field)
    draw()
  })
  const newsWhileAway = () =>
    page.evaluate(() => {
      document.hasFocus = () => false
      window.dispatchEvent(new Event('blur'))
      document.getElementById('list')!.dispatchEvent(new Event('news'))
      document.hasFocus = () => true
      document.getElementById('list')!.dispatchEvent(new Event('news'))
      return document.activeElement?.id || document.activeElement?.textContent
    })
  await page.locator('#list button').press('Enter')
  expect(await newsWhileAway()).toBe('Stop')
  await page.locator('#field').focus()
  expect(await newsWhileAway()).toBe('field')
})

test('what goes at the press itself leaves nothing under the pointer for the second click', async () => {
  const { page } = await browser.open()
  await page.evaluate(() => {
    const pay = Object.assign(document.createElement('button'), { id: 'pay', textContent: 'Pay' })
    pay.style.cssText = 'position: fixed; inset: 0 auto auto 0; width: 99px; height: 40px; z-index: 9998'
    pay.addEventListener('click', () => (pay.title += '+'))
    const over = document.createElement('div')
    over.style.cssText = 'position: fixed; inset: 0; z-index: 9999'
    over.addEventListener('mousedown', () => over.remove())
    document.body.append(pay, over)
  })
  await page.mouse.dblclick(20, 20)
  expect(await page.locator('#pay').getAttribute('title')).toBe(null)
  await page.mouse.click(20, 20)
  expect(await page.locator('#pay').getAttribute('title')).toBe('+')
})
