// What every day brings to a real computer and never to the one that runs the tests. A file that a virus scanner holds, and
// what else a disk does, stands in `disk-troubles.ts` beside this.

import type { LaunchOptions, Page } from 'playwright-core'
import { onTestFinished, vi } from 'vitest'
import { WebSocketServer } from 'ws'

/** Plays another system for the rest of the test. What was worked out at a file's start stays. */
export function playSystem(value: NodeJS.Platform) {
  const here = Object.getOwnPropertyDescriptor(process, 'platform')!
  onTestFinished(() => void Object.defineProperty(process, 'platform', here))
  Object.defineProperty(process, 'platform', { ...here, value })
}

/**
 * To be called before the window connects. What it answers cuts all connections that pages have, as Chrome and Edge do on
 * Windows and macOS before the computer sleeps.
 */
export function connections() {
  const made = vi.spyOn(WebSocketServer.prototype, 'handleUpgrade')
  return () => {
    for (const [, line] of made.mock.calls) line.destroy()
    made.mockClear()
  }
}

/** This process stands still while the clock goes on. On waking, timers come before what others have said meanwhile. */
export async function fallAsleep(ms: number) {
  await new Promise(setImmediate)
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms)
}

/** Draws as on a person's graphics card, though in software: else no canvas lies in a card's memory. */
export const WITH_CARD: LaunchOptions = {
  args: [
    '--use-angle=swiftshader',
    '--enable-unsafe-swiftshader',
    '--ignore-gpu-blocklist',
    '--enable-gpu-rasterization',
  ],
  ignoreDefaultArgs: ['--disable-gpu'],
}

/** As after sleep, or with a new driver. Settles when the page's canvases have been told. */
export async function restartGraphics(page: Page) {
  const witness = await page.evaluateHandle(() => {
    const canvas = document.createElement('canvas')
    canvas.getContext('2d')!.fillRect(0, 0, 1, 1)
    return { told: new Promise(resolve => canvas.addEventListener('contextrestored', resolve)) }
  })
  const driver = await page.context().browser()!.newBrowserCDPSession()
  await driver.send('Browser.crashGpuProcess')
  await witness.evaluate(({ told }) => told.then(() => {}))
}

/** One key as a system tells of it: the sign that the press names, and those that it writes, which may be two or none. */
export async function press(page: Page, key: string, signs: string[], autoRepeat = false) {
  const driver = await page.context().newCDPSession(page)
  await driver.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key, autoRepeat })
  for (const text of signs) await driver.send('Input.dispatchKeyEvent', { type: 'char', key: text, text })
  await driver.detach()
}
