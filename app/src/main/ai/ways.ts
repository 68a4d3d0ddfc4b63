// The three ways in which Write runs its AI, in the suite's words and in the studio site's. The choice lives on the
// site; the preferences hold a copy of it.

import type { Context } from '../context.ts'
import type { Way } from './types.ts'

export const WAYS: readonly Way[] = ['local', 'own_key', 'plan']

export const TO_SITE: Readonly<Record<Way | '', string>> = {
  local: 'local',
  own_key: 'own_key',
  plan: 'xandrel',
  '': '',
}

export const fromSite = (word: unknown) => WAYS.find(way => TO_SITE[way] === word) ?? ''

export const writeWay = ({ prefs }: Context) => WAYS.find(way => way === prefs.get('routes').write) ?? ''

/** Keeps what the site said, or agreed to. */
export function noteWay(ctx: Context, way: Way | '') {
  if (way !== writeWay(ctx)) ctx.prefs.setIn('routes', 'write', way)
  if (ctx.relay) ctx.relay.route = TO_SITE[way]
}
