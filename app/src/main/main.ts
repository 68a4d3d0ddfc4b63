// The main process from its first line to its last: one suite for each profile folder, the context that every feature
// module is handed, the modules in their order, the window.

import type { EventEmitter } from 'node:events'
import { resolve } from 'node:path'
import { ownFile } from '../common/places.ts'
import type { Desktop } from '../desktop/types.ts'
import { Account } from './account/account.ts'
import { answerRequests, type Context, createContext } from './context.ts'
import { APP_ID, build, PARTITION, PRODUCT, SCHEME, userAgent } from './core/config.ts'
import { opener } from './core/external.ts'
import { watchFailures } from './core/failures.ts'
import * as logger from './core/logger.ts'
import { Prefs } from './core/prefs.ts'
import { Secrets } from './core/secrets.ts'
import { apiApp, applyAppearance } from './window/api-app.ts'
import { buttonColors, pageColor, shellColor } from './window/look.ts'
import { buildMenu } from './window/menu.ts'
import { openings } from './window/openings.ts'
import { pageRules } from './window/page-rules.ts'
import { type MainWindow, mainWindow } from './window/window.ts'

const DEVICES = { mac: 'Mac', win: 'Windows', linux: 'Linux' }

declare module './context.ts' {
  interface Events {
    theme: { dark: boolean; appearance: string }
  }
}

function openProfile(desktop: Desktop): Context {
  const { app } = desktop
  app.setAppId(APP_ID)
  app.disableFeature('WebRtcHideLocalIpsWithMdns')
  desktop.declareScheme('xa-media', { stream: true, fetch: true })
  desktop.declareScheme('qf-media', { stream: true, fetch: false })

  const USER_DATA = app.getPath('userData')
  logger.init(USER_DATA)
  const agent = (ws: string) => userAgent(app.userAgent(), app.version, ws, app.platform)
  const UA = { shell: agent('shell'), write: agent('write'), manga: agent('manga'), audio: agent('audio') }
  app.setUserAgent(UA.shell)

  return createContext({
    VERSION: app.version,
    BUILD: build(app.platform),
    SRC: ownFile('.'),
    USER_DATA,
    UA,
    app,
    desktop,
    prefs: new Prefs(USER_DATA),
    secrets: new Secrets(USER_DATA, desktop.crypto, logger),
    openExternal: opener(desktop),
  })
}

function followTheme(ctx: Context, window: MainWindow) {
  const { theme } = ctx.desktop
  theme.on('updated', () => {
    const { background, symbols } = buttonColors(ctx)
    ctx.win?.setBackground(pageColor(ctx))
    ctx.win?.setButtonColors(background, symbols)
    ctx.views.shell?.setBackground(shellColor(ctx))
    ctx.send('theme', { dark: theme.isDark(), appearance: ctx.prefs.get('appearance') })
    ctx.onTheme?.()
    window.renewStill()
  })
}

type LoadModules = typeof import('./modules.ts').loadModules

/** Waits on nothing: whatever comes after it finds every module loaded and the window open. */
function begin(ctx: Context, window: MainWindow, opened: ReturnType<typeof openings>, loadModules: LoadModules) {
  const { app, desktop, prefs, UA } = ctx
  desktop.partition(PARTITION).setUserAgent(UA.write)
  ctx.account = new Account({
    desktop,
    secrets: ctx.secrets,
    appId: prefs.get('appId'),
    logger,
    partition: PARTITION,
    ua: UA,
    device: `${PRODUCT} on ${DEVICES[ctx.BUILD]}`,
  })
  ctx.rebuildMenu = () => buildMenu(ctx)
  loadModules(ctx, window)
  buildMenu(ctx)
  const workspace = opened.firstWorkspace()
  if (workspace) prefs.set({ workspace })
  window.open()
  app.on('activate', () => void window.open())
  opened.ready()
  followTheme(ctx, window)
  logger.log('info', 'app', `${PRODUCT} ${app.version} (${ctx.BUILD}) started.`)
}

/**
 * Null when the suite runs already (that copy has been handed this start's arguments, and this one ends), and when it
 * was told to quit before it had begun.
 */
export async function startSuite(desktop: Desktop, own: Pick<EventEmitter, 'on'> = process) {
  const { app } = desktop
  app.setName(PRODUCT)
  const profile = process.env.QF_USER_DATA_DIR
  if (!app.isPackaged && profile) app.setPath('userData', resolve(profile))
  if (!(await app.lock())) {
    app.exit(0)
    return null
  }

  const ctx = openProfile(desktop)
  const window = mainWindow(ctx)
  pageRules(ctx)
  answerRequests(ctx)
  apiApp(ctx, window)
  const opened = openings(ctx, window)
  if (app.isPackaged && app.platform !== 'darwin') app.registerLinks(SCHEME)
  app.on('window-all-closed', () => {
    if (app.platform !== 'darwin') app.quit()
  })
  // Before any module's: the quit may still be called off by one of them.
  app.on('before-quit', () => {
    try {
      ctx.onQuit?.()
    } catch {}
  })
  watchFailures(own, desktop)

  await app.whenReady()
  applyAppearance(ctx)
  // The desktop gets the window ready while the modules' files are read.
  const prepared = window.prepare()
  const { loadModules } = await import('./modules.ts')
  if (prepared.isDestroyed()) return null
  begin(ctx, window, opened, loadModules)
  return ctx
}
