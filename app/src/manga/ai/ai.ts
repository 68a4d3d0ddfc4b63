// The studio's AI in the main process: the route, and the page kept in step with it and with the one Local AI.

import { cutText } from '../../common/given.ts'
import { recordOf } from '../../common/values.ts'
import type { LocalAi, MemoryWait } from '../../local-ai/service/types.ts'
import type { Context } from '../../main/context.ts'
import type { MangaRoute, PanelProgress, Switches } from '../host/channels.ts'
import { type MangaChannels, sendTo } from '../host/ipc-guard.ts'
import { mangaPage } from '../host/studio-page.ts'
import { accountKeys, keyChannels } from './keys/account-keys.ts'
import { mangaLocal } from './local/local.ts'
import { requestHooks } from './request-hooks.ts'
import { clean, fromPatch, pageRoute, studioRoute } from './routes.ts'
import { mangaRows } from './rows.ts'

const JOIN_AFTER_MS = 4_000
const BROADCAST_MS = 150
const DOWNLOAD_EVERY_MS = 2_000

const LOADING: PanelProgress = { stage: 'loading', completed: null, total: null, seconds: 0 }

const memoryNote = ({ name, needGB }: MemoryWait): PanelProgress => ({
  ...LOADING,
  waitingForMemory: true,
  note: `Waiting for free memory: ${name || 'the model'} needs about ${needGB || '?'} GB. Free up memory shows what is using it.`,
})

export function mangaAi(ctx: Context, channels: MangaChannels) {
  const { logger, prefs } = ctx
  const getRoute = () => clean(prefs.get('routes').manga)
  const keys = accountKeys(ctx)
  const local = mangaLocal(ctx, { getRoute, changed })
  let joined: LocalAi | null = null
  let timer: NodeJS.Timeout | undefined

  function tellState() {
    try {
      if (mangaPage(ctx)) channels.tell('xm:lai-changed', local.studioState())
    } catch {
      // The next change tries again.
    }
  }

  function broadcast() {
    clearTimeout(timer)
    timer = setTimeout(tellState, BROADCAST_MS).unref()
  }

  function changed() {
    broadcast()
    ctx.ai.changed()
  }

  /** For a change that the page asked for, and so knows of. False when it is none. */
  function keepRoute(route: MangaRoute) {
    if (route === getRoute()) return false
    prefs.setIn('routes', 'manga', route)
    logger.log('info', 'manga', `AI route: ${route || 'none'}`)
    changed()
    return true
  }

  function setRoute(route: MangaRoute) {
    if (keepRoute(route)) channels.tell('xm:route', { page: pageRoute(route), studio: studioRoute(route) })
  }

  function join() {
    const localAi = local.la()
    if (!localAi || localAi === joined) return
    joined = localAi
    let downloadToldAt = 0
    for (const name of ['change', 'engine', 'art-engine'] as const) localAi.on(name, broadcast)
    localAi.on('progress', () => {
      if (Date.now() - downloadToldAt <= DOWNLOAD_EVERY_MS) return
      downloadToldAt = Date.now()
      broadcast()
    })
    localAi.on('installed', () => {
      if (!getRoute() && local.ready()) setRoute('local')
      broadcast()
    })
    localAi.on('need-memory', wait => {
      if (local.busy()) channels.tell('xm:lai-progress', memoryNote(wait))
    })
    localAi.on('memory-wait', () => {
      if (local.busy()) channels.tell('xm:lai-progress', { ...LOADING, waitingForMemory: false })
    })
  }

  function joinedLocal() {
    join()
    return local
  }

  function setSwitches(patch: Record<string, unknown>, note: unknown): Switches {
    join()
    const [art, writer] = [cutText(patch.active, 64), cutText(patch.activeText, 64)]
    if (art) local.chooseArt(art)
    // One for adults stays out of use until AI set-up has asked the person's age.
    if (writer) local.la()?.choose(writer)
    keepRoute(fromPatch(getRoute(), patch, note, keys.mine().status().has) ?? getRoute())
    const { mode, active, text, route } = local.studioState()
    const wanted = route === 'local' ? 'local' : 'cloud'
    return {
      mode,
      active,
      textMode: text.mode,
      activeText: text.active,
      route,
      wantMode: wanted,
      wantTextMode: wanted,
      keepLoadedMinutes: 0,
      compute: 'auto',
      computeChoices: [],
    }
  }

  channels.handle('xm:lai-state', () => joinedLocal().studioState())
  channels.handle('xm:lai-generate', ([request], { page }) =>
    joinedLocal().generate(request, progress => sendTo(page, 'xm:lai-progress', progress)),
  )
  channels.handle('xm:lai-stop', local.stop)
  channels.handle('xm:lai-chat', ([request]) => joinedLocal().chat(request))
  channels.handle('xm:lai-chat-stop', local.stopChat)
  channels.handle('xm:lai-get-vision', () => joinedLocal().getVision())
  channels.handle('xm:lai-set', ([patch, note]) => setSwitches(recordOf(patch), note))
  keyChannels(ctx, channels, keys, () => getRoute() || keepRoute('own_key'))
  setTimeout(join, JOIN_AFTER_MS).unref()

  return {
    route: getRoute,
    stop: local.stop,
    rows: mangaRows(ctx, { local, keys, getRoute, setRoute, join, broadcast }),
    session: requestHooks(ctx, channels, keys, getRoute),
    /** The keys stay on this computer, used by nobody until their account is back. */
    signOut: () => keys.assumeOwner(''),
    reset() {
      keys.assumeOwner('')
      if (getRoute() !== 'local') setRoute('')
      ctx.ai.changed()
    },
  }
}
