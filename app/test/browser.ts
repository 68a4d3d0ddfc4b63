// The Chromium in which tests open pages.

import { chromium, type LaunchOptions } from 'playwright-core'
import { FEATURES_OFF, findChromium } from '../src/desktop/chromium/browser.ts'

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

/** Pages of the browser's own, which it would load unseen for every window: they cost more than most tests. */
const OWN_PAGES = ['InitialWebUI', 'PreloadTopChromeWebUI', 'SpareRendererForSitePerProcess', 'WebUIReloadButton']

export function launchBrowser({ args = [], ...options }: LaunchOptions = {}) {
  const off = [...FEATURES_OFF, ...OFF_FOR_THE_DRIVER, ...OWN_PAGES]
  return chromium.launch({
    executablePath: findChromium(),
    args: [`--disable-features=${off.join(',')}`, '--disable-gpu', ...args],
    ...options,
  })
}
