// The notes in the page's storage by which the site's own scripts decide how they start.

import { askQuietly } from './host.ts'

const ROUTE = 'xm-ai-route'
const CHAT_FOLDED = 'xt_ws_morvith_popup_min'

/** A storage that refuses is as good as an empty one. */
const store = {
  read(key: string) {
    try {
      return localStorage.getItem(key)
    } catch {
      return null
    }
  },
  write(key: string, value: string) {
    try {
      if (value) localStorage.setItem(key, value)
      else localStorage.removeItem(key)
    } catch {}
  },
}

/** Which online AI the page means: 'xandrel', 'own' or ''. */
export const routeNote = () => store.read(ROUTE) ?? ''
export const noteRoute = (note: string) => store.write(ROUTE, note)

export function writeNotes(route: string, pageRoute: string) {
  store.write('xm-welcome-done', '1')
  if (store.read(CHAT_FOLDED) === null) store.write(CHAT_FOLDED, '1')
  const earlier = routeNote()
  if (route) noteRoute(pageRoute)
  // The page chose an online AI before the suite had a route: the suite takes that choice over.
  else if (earlier === 'xandrel' || earlier === 'own') askQuietly('xm:lai-set', { route: 'plan' }, earlier)
}
