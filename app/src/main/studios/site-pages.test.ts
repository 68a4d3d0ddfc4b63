// What the main process shows in a studio view or runs there, in a real browser.

import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { build } from 'esbuild'
import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/browser.ts'
import { ownFile } from '../../common/places.ts'
import { ideaScript } from './write-idea.ts'

let browser: Browser
const folder = mkdtempSync(join(tmpdir(), 'offline-page-'))
const offline = pathToFileURL(join(folder, 'index.html')).href

beforeAll(async () => {
  await build({ entryPoints: [ownFile('main/studios/offline/index.ts')], bundle: true, format: 'iife', outdir: folder })
  cpSync(ownFile('main/studios/offline/index.html'), join(folder, 'index.html'))
  browser = await launchBrowser()
})
afterAll(async () => {
  await browser?.close()
  rmSync(folder, { recursive: true })
})

/** The offline page, and a site that has come back. */
async function open({ isOffline = false, back = 'https://studio.quillane.example/dashboard/' } = {}) {
  const context = await browser.newContext({ offline: isOffline })
  await context.route('https://**', route => route.fulfill({ body: 'The site' }))
  const page = await context.newPage()
  await page.clock.install({ time: 0 })
  // Only the test moves the time on: else it runs as well.
  await page.clock.pauseAt(1_000)
  await page.goto('data:text/html,Before')
  await page.goto(`${offline}?back=${encodeURIComponent(back)}`)
  return { context, page, main: page.locator('main') }
}

test('a page that did not open: the countdown leads back', async () => {
  const { page, main } = await open()
  expect(await main.innerText()).toContain('The page didn’t open')
  expect(await page.getByRole('button').evaluate(button => button === document.activeElement)).toBe(true)
  await page.clock.runFor(1_000)
  expect(await main.innerText()).toContain('Trying again in 19 s')
  // Behind another screen nobody could see it.
  const unseen = (on: boolean) =>
    page.evaluate(on => void document.documentElement.toggleAttribute('data-unseen', on), on)
  await unseen(true)
  await page.clock.runFor(60_000)
  expect(await main.innerText()).toContain('Trying again in 19 s')
  await unseen(false)
  await page.clock.runFor(18_000)
  expect(await main.innerText()).toContain('Trying again in 1 s')
  await page.clock.runFor(1_000)
  await page.waitForURL('https://studio.quillane.example/dashboard/')
})

test('offline: no countdown, and back as soon as the connection is', async () => {
  const { context, page, main } = await open({ isOffline: true })
  await page.clock.runFor(30_000)
  const words = await main.innerText()
  expect(words).toContain('You’re offline')
  expect(words).not.toContain('Trying again')
  await context.setOffline(false)
  await page.waitForURL('https://studio.quillane.example/dashboard/')
})

test('an address that is no page of the web leads one step back', async () => {
  const { page } = await open({ back: 'javascript:alert(1)' })
  await page.getByRole('button').click()
  await page.waitForURL('data:text/html,Before')
})

test('an idea arrives in the start page’s box as it was typed, and starts when it is long enough', async () => {
  const page = await browser.newPage()
  const put = async (idea: string, html: string) => {
    await page.setContent(`${html}<script>
      window.heard = []
      for (const name of ['input', 'change', 'click'])
        document.addEventListener(name, event => heard.push(name + ' ' + (event.target.value || event.target.id)))
    </script>`)
    return page.evaluate(ideaScript(idea))
  }
  const heard = () => page.evaluate('heard') as Promise<string[]>
  const box = '<textarea id="xtSsPremiseText"></textarea>'
  const button = '<button id="xtSsPremiseBtn">Begin</button>'
  const odd = 'It’s "a" `b` </script>\u2028\\n'

  expect(await put('A long enough idea', '<p>')).toBe('none')
  expect(await put(odd, box)).toBe('filled')
  expect(await heard()).toEqual([`input ${odd}`, `change ${odd}`])
  expect(await put(' eleven char ', box + button)).toBe('filled')
  expect(await put('A long enough idea', box + button.replace('>', ' disabled>'))).toBe('filled')
  expect(await put('twelve chars', box + button)).toBe('sent')
  await expect.poll(heard, { timeout: 20_000 }).toContain('click xtSsPremiseBtn')
})
