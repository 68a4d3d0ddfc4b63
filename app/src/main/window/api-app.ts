// What the shell page asks of the suite itself.

import type { AccountProfile, Workspace } from '../../common/records/route.ts'
import { isRecord, recordOf } from '../../common/values.ts'
import type { Context } from '../context.ts'
import type { Settings } from '../core/prefs.ts'
import { settingsNote } from '../core/settings-file.ts'
import { openLogs } from './menu.ts'
import type { MainWindow } from './window.ts'

const SHOWN = [
  'step',
  'onboarded',
  'appearance',
  'workspace',
  'purpose',
  'aiSeen',
  'sidebar',
  'routes',
  'adultOk',
  'uiZoom',
  'usageCounts',
  'lastPlace',
] as const satisfies (keyof Settings)[]

/** The appearance has a request of its own. */
const CHANGED = [
  'step',
  'onboarded',
  'workspace',
  'purpose',
  'aiSeen',
  'sidebar',
  'adultOk',
  'usageCounts',
  'seenVersion',
] as const satisfies (keyof Settings)[]

type PublicPrefs = Pick<Settings, (typeof SHOWN)[number]>
type PrefsChange = Partial<Pick<Settings, (typeof CHANGED)[number] | 'lastPlace'>>

/** Where a workspace was left. */
export interface Place {
  page: string
  id?: string
  tab?: string
  section?: string
  target?: { route: string; arg: string }
}

declare module '../context.ts' {
  interface Api {
    'app.state': () => {
      version: string
      platform: string
      build: string
      dark: boolean
      prefs: PublicPrefs
      account: AccountProfile | null
      signedIn: boolean
      needs2fa: boolean
      /** A sign-in was cut off: what the pages keep is still the last person's. */
      betweenPeople: boolean
      packaged: boolean
      accountsHost: string
      /** To be told once; '' for nothing. */
      settingsNote: string
    }
    'app.prefs': (patch: PrefsChange) => PublicPrefs
    'app.appearance': (look: 'light' | 'dark' | 'system') => string
    'app.external': (address: string) => boolean
    'app.sitePage': (name: string) => boolean
    'app.layout': (rect: { x: number; y: number; width: number; height: number }) => true
    'app.cover': (on: boolean) => { ok: true; shot: string }
    'app.logs': () => true
  }
}

const PLACES = ['home', 'studio', 'library', 'covers', 'cover', 'publish']
const short = (value: unknown) => String(value ?? '').slice(0, 80)

export function cleanPlace(place: unknown): Place | null {
  if (!isRecord(place) || !PLACES.some(page => page === place.page)) return null
  const kept: Place = { page: String(place.page) }
  for (const field of ['id', 'tab', 'section'] as const) if (place[field]) kept[field] = short(place[field])
  const { target } = place
  if (kept.page === 'studio' && isRecord(target) && target.route)
    kept.target = { route: short(target.route), arg: short(target.arg) }
  return kept
}

export function applyAppearance({ desktop, prefs }: Context) {
  const look = prefs.get('appearance')
  desktop.theme.set(look === 'light' || look === 'dark' ? look : 'system')
}

const isCutOff = (movedIn: object) => Object.keys(movedIn).length > 0 && !Object.hasOwn(movedIn, 'pages')

export function apiApp(ctx: Context, window: MainWindow) {
  const { api, app, config, prefs } = ctx
  const shown = () => Object.fromEntries(SHOWN.map(key => [key, prefs.get(key)])) as PublicPrefs

  api['app.state'] = () => ({
    version: ctx.VERSION,
    platform: app.platform,
    build: ctx.BUILD,
    dark: ctx.desktop.theme.isDark(),
    prefs: shown(),
    account: ctx.account?.profile ?? null,
    signedIn: !!ctx.account?.token.get(),
    needs2fa: prefs.get('needs2fa'),
    betweenPeople: isCutOff(prefs.get('movedIn')),
    packaged: app.isPackaged,
    accountsHost: new URL(ctx.config.ACCOUNTS).host,
    settingsNote: settingsNote(),
  })

  api['app.prefs'] = patch => {
    const given = recordOf(patch)
    const change: Record<string, unknown> = {}
    for (const key of CHANGED) if (Object.hasOwn(given, key)) change[key] = given[key]
    const { lastPlace } = given
    if (isRecord(lastPlace)) {
      const places: Partial<Record<Workspace, unknown>> = { ...prefs.get('lastPlace') }
      for (const ws of config.WORKSPACES) if (Object.hasOwn(lastPlace, ws)) places[ws] = cleanPlace(lastPlace[ws])
      change.lastPlace = places
    }
    prefs.set(change)
    return shown()
  }

  api['app.appearance'] = look => {
    prefs.set({ appearance: look === 'light' || look === 'dark' ? look : 'system' })
    applyAppearance(ctx)
    return prefs.get('appearance')
  }

  api['app.external'] = address => ctx.openExternal(address)

  api['app.sitePage'] = asked => {
    const name = String(asked)
    if (Object.hasOwn(config.COMPANY, name)) return ctx.openExternal(config.companyUrl(name))
    const path = Object.entries(config.PAGES).find(([key]) => key === name)?.[1]
    return ctx.openExternal(ctx.siteUrl(typeof path === 'string' ? path : '/'))
  }

  api['app.layout'] = given => {
    const { x, y, width, height } = recordOf(given)
    const isRect = [x, y, width, height].every(Number.isFinite)
    if (isRect) window.setLayout({ x, y, width, height } as { x: number; y: number; width: number; height: number })
    return true
  }

  api['app.cover'] = async on => ({ ok: true, shot: await window.cover(!!on) })

  api['app.logs'] = () => {
    openLogs(ctx)
    return true
  }
}
