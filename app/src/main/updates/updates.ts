// Chooses, once at start, how this copy is kept up to date, and answers the menu and the shell about it.

import { join } from 'node:path'
import { messageOf } from '../../common/errors.ts'
import { writeFileAtomic } from '../../common/files/atomic-file.ts'
import { readJson } from '../../common/files/json-file.ts'
import type { MenuItem } from '../../desktop/types.ts'
import type { Context } from '../context.ts'
import type { UpdateOptions, Updater, UpdateState } from './update-dialogs.ts'
import { storeName } from './update-install-kind.ts'
import { chooseUpdateMode, createUpdateNotice } from './update-notice.ts'
import { createUpdater } from './updater.ts'

export interface Updates {
  state(): UpdateState
  menuItem(): MenuItem | null
  check(fromMenu?: boolean): Promise<void>
}

declare module '../context.ts' {
  interface Context {
    /** Not there when its module failed to load, which must not keep the menu, and so the window, from opening. */
    updates?: Updates
  }
  interface Api {
    'app.checkUpdates': () => { ok: boolean; text: string }
  }
  interface Events {
    update: UpdateState
  }
}

const NOTICE_LIMIT = 15_000

/** What a restart would cut off. */
function workOf(ctx: Context) {
  if (ctx.relay?.current) return 'The AI on this computer is still writing'
  try {
    const work = ctx.audio.busy()
    return typeof work === 'string' ? work : work ? 'An audiobook is still recording' : ''
  } catch {
    return ''
  }
}

function attempt<T>(work: () => T, otherwise: T) {
  try {
    return work()
  } catch {
    return otherwise
  }
}

async function readText({ desktop }: Context, address: string) {
  const answer = await desktop.fetch(address, {
    headers: { Accept: 'application/json, text/yaml;q=0.9' },
    cache: 'no-store',
    signal: AbortSignal.timeout(NOTICE_LIMIT),
  })
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`)
  return answer.text()
}

export function updates(ctx: Context) {
  const { app, desktop, logger } = ctx
  const stateFile = join(ctx.USER_DATA, 'update-notice.json')

  const shared: UpdateOptions = {
    app,
    dialogs: desktop.dialogs,
    logger,
    getWindow: () => (ctx.win && !ctx.win.isDestroyed() ? ctx.win : null),
    platform: app.platform,
    isMacStore: app.isMacStore,
    isOnline: () => app.isOnline(),
    onChange() {
      attempt(() => ctx.rebuildMenu(), undefined)
      ctx.send('update', state())
    },
  }

  const notice = () =>
    createUpdateNotice({
      ...shared,
      fetchText: address => readText(ctx, address),
      openPage: address => void ctx.openExternal(address),
      readState: () => readJson(stateFile),
      writeState: change => attempt(() => writeFileAtomic(stateFile, JSON.stringify(change)), undefined),
    })

  function make(): Updater | null {
    const mode = chooseUpdateMode({
      platform: app.platform,
      mas: app.isMacStore,
      configured: app.packageRecord.qfUpdateMode,
      store: storeName(process.env, app.isWindowsStore),
    })
    if (mode === 'none') return null
    if (mode === 'notify') return notice()
    const own = createUpdater({
      ...shared,
      app,
      load: () => desktop.updater,
      isWindowsStore: app.isWindowsStore,
      resourcesPath: app.resourcesPath,
      busy: () => workOf(ctx),
      beforeInstall: () => {
        ctx.quitting = true
      },
      // Else every later quit would cut off work unasked.
      installFailed: () => {
        ctx.quitting = false
      },
    })
    return own.notifyInstead() ? notice() : own
  }

  const updater = make()
  const state = (): UpdateState =>
    attempt<UpdateState | undefined>(() => updater?.state(), undefined) ?? { phase: 'idle', version: '' }

  ctx.updates = {
    state,
    menuItem: () => attempt(() => updater?.menuItem() ?? null, null),
    check: async fromMenu => updater?.check(fromMenu),
  }

  ctx.api['app.checkUpdates'] = () => {
    const reason = updater ? attempt(() => updater.whyOff(), '') : 'its store keeps this copy up to date'
    if (reason.includes('source'))
      return { ok: false, text: 'This copy runs from source, so it doesn’t update itself.' }
    if (reason) return { ok: false, text: `This copy doesn’t check for updates here: ${reason}.` }
    updater?.check(true).catch(error => logger.log('warn', 'update', `Check: ${messageOf(error)}`))
    return { ok: true, text: 'Checking for updates…' }
  }

  updater?.start()
}
