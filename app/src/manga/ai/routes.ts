// Where the manga studio's AI works is one setting, the route. The studio's pages and the guard have words of their own
// for it.

import { recordOf } from '../../common/values.ts'
import type { MangaRoute, Mode, PageRoute, StudioRoute } from '../host/channels.ts'

export const ROUTES = ['local', 'own_key', 'plan'] as const

/** `mode` is where pictures are made, `textMode` where writing is done. */
export interface GuardState {
  route: StudioRoute
  mode: Mode
  textMode: Mode
}

const STUDIO_WORDS = { local: 'local', own_key: 'plan', plan: 'plan', '': '' } as const
const PAGE_WORDS = { local: '', own_key: 'own', plan: 'xandrel', '': '' } as const

export const clean = (route: unknown): MangaRoute => ROUTES.find(known => known === route) ?? ''
export const studioRoute = (route: unknown): StudioRoute => STUDIO_WORDS[clean(route)]
export const pageRoute = (route: unknown): PageRoute => PAGE_WORDS[clean(route)]
export const fromPageRoute = (note: unknown): MangaRoute =>
  note === 'xandrel' ? 'plan' : note === 'own' ? 'own_key' : ''

export function guardState(route: unknown): GuardState {
  const mode = route === 'local' ? 'local' : 'cloud'
  return { route: studioRoute(route), mode, textMode: mode }
}

/** Saved keys are used before any route is chosen, too. */
export const sendsKey = (route: unknown) => route !== 'local' && route !== 'plan'

/** The route after a change that the page asked for; null to keep the present one. */
export function fromPatch(current: unknown, patch: unknown, note: unknown, hasKey: boolean): MangaRoute | null {
  const now = clean(current)
  const { route, mode, textMode } = recordOf(patch)
  const isOnline = now === 'own_key' || now === 'plan'
  const online = fromPageRoute(note) || (isOnline ? now : hasKey ? 'own_key' : 'plan')
  if (route === 'local') return now === 'local' ? null : 'local'
  if (route === 'plan') return online === now ? null : online
  // The studio's older pair of switches.
  if (now === '' && (mode === 'local' || textMode === 'local')) return 'local'
  return now === 'local' && (mode === 'cloud' || textMode === 'cloud') ? online : null
}
