// The Chromium in which tests open pages.

import { existsSync } from 'node:fs'
import { chromium, type LaunchOptions, type Page } from 'playwright-core'
import { FEATURES_OFF, findChromium, SELDOM_TIDY } from '../src/desktop/chromium/browser.ts'

/** The driver switches these off itself, but only the last such list counts. */
const OFF_FOR_THE_DRIVER = [
  'AimEnabled',
  'AvoidCorsURLLoaderRestartOnRedirect',
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'DestroyProfileOnBrowserClose',
  'HttpsFirstBalancedModeAutoEnable',
  'HttpsUpgrades',
  'LensOverlay',
  'PaintHolding',
  'PreconnectToSearch',
  'SuppressFullscreenFromUnfocusedView',
  'ThirdPartyStoragePartitioning',
]

/** These it switches on. */
const ON_FOR_THE_DRIVER = ['CDPScreenshotNewSurface', 'SkipListAccountsWithoutGaiaCookies']

/** Pages of the browser's own, which it would load unseen for every window: they cost more than most tests. */
const OWN_PAGES = ['InitialWebUI', 'PreloadTopChromeWebUI', 'SpareRendererForSitePerProcess', 'WebUIReloadButton']

/** The same engine without a browser's window around each page, which would be a third of all its work. */
const WINDOWLESS = '/usr/lib/chromium/chromium-headless-shell'

export function launchBrowser({ args = [], ...options }: LaunchOptions = {}) {
  const off = [...FEATURES_OFF, ...OFF_FOR_THE_DRIVER, ...OWN_PAGES]
  const on = [SELDOM_TIDY, ...ON_FOR_THE_DRIVER]
  return chromium.launch({
    executablePath: !process.env.QF_CHROMIUM && existsSync(WINDOWLESS) ? WINDOWLESS : findChromium(),
    args: [`--disable-features=${off.join(',')}`, `--enable-features=${on.join(',')}`, '--disable-gpu', ...args],
    ...options,
  })
}

interface DriversPage {
  delegate: { _sessions: Map<string, { _client: { send(method: string): Promise<unknown> } }> }
}

/**
 * For benches. The driver has every message of a page's sockets copied out to it, on the page's own thread, and a long
 * one costs ten times what the page spends on it. A person's window does no such thing. The driver has no switch for it,
 * hence the reach inside. From here on it tells nothing of the network, for the frames that are there now.
 */
export async function stopWatchingNetwork(page: Page) {
  const { delegate }: DriversPage = Reflect.get(page, '_connection').toImpl(page)
  await Promise.all([...delegate._sessions.values()].map(({ _client }) => _client.send('Network.disable')))
}
