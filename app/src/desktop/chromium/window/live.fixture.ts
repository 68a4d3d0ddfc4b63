// The real desktop with a browser at its window, for tests that go from the person's hand to a page and back.

import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page as Tab } from 'playwright-core'
import sharp from 'sharp'
import { vi } from 'vitest'
import { launchBrowser } from '../../../../test/browser.ts'
import { removeFolder } from '../../../../test/remove-folder.ts'
import { messageOf } from '../../../common/errors.ts'
import type { Desktop } from '../../types.ts'
import { createDesktop } from '../index.ts'
import { soon } from '../wait.fixture.ts'

export const SIZE = { width: 1000, height: 700 }

export interface LiveOptions {
  flags?: string[]
  /** Has its turn before the app is ready. */
  prepare?: (desktop: Desktop) => void
  /** Of an earlier run; it stays. */
  folder?: string
}

export async function liveDesktop(options: LiveOptions = {}) {
  // No window of its own on the screen of whoever runs this.
  vi.stubEnv('DISPLAY', '')
  vi.stubEnv('WAYLAND_DISPLAY', '')
  const addresses: string[] = []
  vi.spyOn(console, 'log').mockImplementation(line => addresses.push(...(/http:\S+/.exec(String(line)) ?? [])))
  const folder = options.folder ?? mkdtempSync(join(tmpdir(), 'live-window-'))
  const logged: string[] = []
  let exit = () => {}
  const ended = new Promise<void>(resolve => {
    exit = resolve
  })
  const desktop = createDesktop({ argv: [], flags: options.flags, exit, log: error => logged.push(messageOf(error)) })
  desktop.app.setPath('userData', join(folder, 'data'))
  options.prepare?.(desktop)
  await desktop.app.lock()
  await desktop.app.whenReady()

  const args = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream']
  const browser = await launchBrowser({ args })
  const permissions = ['clipboard-read', 'clipboard-write', 'microphone']
  const context = await browser.newContext({ viewport: SIZE, permissions, colorScheme: null })
  context.setDefaultTimeout(soon.timeout)
  const tab = await context.newPage()
  await tab.goto(addresses[0])

  return {
    desktop,
    folder,
    context,
    tab,
    /** What the host refused or failed at. */
    logged,
    ended,
    /** One that fills the browser's page. */
    window: () =>
      desktop.createWindow({ ...SIZE, title: 'Quillane Forge', background: '#ffffff', show: true, autoHideMenu: true }),
    async stop() {
      desktop.app.quit()
      await ended
      await browser.close()
      if (!options.folder) await removeFolder(folder)
    },
  }
}

/** Red, green and blue at a place of the window, each from 0 to 5: near is the same. */
export async function colorAt(tab: Tab, x: number, y: number) {
  const shot = await tab.screenshot({ clip: { x, y, width: 1, height: 1 } })
  const values = await sharp(shot).removeAlpha().raw().toBuffer()
  return [...values].map(value => Math.round(value / 51)).join('')
}
