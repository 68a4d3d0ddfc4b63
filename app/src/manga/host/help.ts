// What the studio's menus, help search and cards ask of the suite: its own screens, folders and guides.

import type { Route } from '../../common/records/route.ts'
import { recordOf, stringOf } from '../../common/values.ts'
import type { Context } from '../../main/context.ts'
import { companyUrl, PAGES } from '../../main/core/config.ts'
import { AUDIO_LINK } from '../../main/studios/site-write.ts'
import type { PageCommand, Place } from './channels.ts'
import type { MangaExports } from './exports.ts'
import type { MangaFiles } from './files.ts'
import type { MangaChannels } from './ipc-guard.ts'
import { ADULT_SETTINGS, SAVE_NOW } from './page-scripts.ts'
import type { MangaSettings } from './settings-file.ts'
import { isStudio, mangaPage, showStudio, studioPath } from './studio-page.ts'
import type { MangaSupport } from './support.ts'

const BOOK_LINK = /^xandreltext:\/\/open\?path=%2Fdashboard%2Fwrite\.php%3Fid%3D(\d{1,10})$/
/** A page that keeps asking must not keep throwing the person out of the studio. */
const BETWEEN_MOVES_MS = 1_000

const PAGE_COMMANDS: readonly PageCommand[] = [
  'feedback',
  'morvith',
  'keys',
  'new-project',
  'save-manga',
  'export',
  'share',
  'outline',
  'cast',
  'project-settings',
  'versions',
  'check',
  'read-mode',
  'studio-options',
]

type Action = () => unknown

/** Where a link of the maker's older apps leads in the suite; null for any other. */
function routeOfLink(app: unknown, link: string): Route | null {
  const book = app === 'text' && BOOK_LINK.exec(link)
  if (book) return { page: 'studio', ws: 'write', target: { path: `/dashboard/write.php?id=${book[1]}` } }
  const audiobook = app === 'audio' && AUDIO_LINK.exec(link)
  try {
    return audiobook ? { page: 'studio', ws: 'audio', route: `book:${decodeURIComponent(audiobook[1])}` } : null
  } catch {
    return null
  }
}

async function runQuietly(actions: Readonly<Record<string, Action>>, given: unknown) {
  const name = stringOf(given)
  try {
    if (Object.hasOwn(actions, name)) await actions[name]()
  } catch {}
}

interface Helpers {
  settings: MangaSettings
  exports: MangaExports
  files: MangaFiles
  support: MangaSupport
}

export function mangaHelp(ctx: Context, channels: MangaChannels, { settings, exports, files, support }: Helpers) {
  let lastMove = 0

  const moveTo = (route: Route) => () => {
    if (Date.now() - lastMove < BETWEEN_MOVES_MS) return
    lastMove = Date.now()
    ctx.send('go', route)
  }
  const aiPage = moveTo({ page: 'ai', ws: 'manga', tab: 'manga' })
  const appSettings = moveTo({ page: 'settings' })
  const helpTab = moveTo({ page: 'settings', tab: 'help' })
  const memory = () => ctx.openMemory({ steal: true })
  const inPage = (script: string) => mangaPage(ctx)?.runScript(script, { asPerson: true })

  const PLACES: Record<Place, Action> = {
    back: () => ctx.send('cmd', 'back'),
    ai: aiPage,
    settings: appSettings,
    signin: () => ctx.send('go', { page: 'signin' }),
    signout: () => ctx.send('cmd', 'signout'),
    home: moveTo({ page: 'home', ws: 'manga' }),
    memory,
    studio: () => showStudio(ctx, { path: studioPath(settings.values.lastStudio) }),
    library: () => showStudio(ctx, { path: PAGES.manga.library }),
    gallery: () => showStudio(ctx, { path: PAGES.manga.gallery }),
  }

  const ACTIONS: Record<string, Action> = {
    guides: () => ctx.openExternal(companyUrl('guides')),
    support: () => support.open({}),
    report: () => support.open({ report: true }),
    welcome: aiPage,
    settings: aiPage,
    'local-ai': aiPage,
    'app-settings': appSettings,
    troubleshoot: helpTab,
    restart: helpTab,
    'check-updates': helpTab,
    'whats-new': helpTab,
    adult: () => inPage(ADULT_SETTINGS),
    memory,
    'exports-folder': exports.showFolder,
    'log-folder': () => ctx.desktop.files.openPath(ctx.logger.dir()),
    'open-file': files.openFileDialog,
    save: () => isStudio(mangaPage(ctx)?.address() ?? '') && inPage(SAVE_NOW),
    ...Object.fromEntries(PAGE_COMMANDS.map(name => [name, () => channels.tell('xm:cmd', name)])),
  }

  channels.on('xm:go', ([place]) => runQuietly(PLACES, place))
  channels.on('xm:help-action', ([name]) => runQuietly(ACTIONS, name))
  channels.handle('xm:suite-open', ([given]) => {
    const { app, link } = recordOf(given)
    const route = routeOfLink(app, stringOf(link))
    if (route) ctx.send('go', route)
    return { how: route ? 'app' : 'none' }
  })
  for (const channel of ['xm:morvith-access', 'xm:onboarded'] as const) channels.on(channel, () => {})
}
