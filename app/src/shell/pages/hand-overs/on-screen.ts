// Which book, comic or audiobook the studio in front has open, worked out from the shell's state.

import type { Workspace } from '../../../common/records/route.ts'
import { isRecord, stringOf } from '../../../common/values.ts'
import type { State } from '../../shell-state.ts'

type Seen = Pick<State, 'ws' | 'route' | 'nav' | 'recents'>

export const isSiteId = (id: unknown): id is string => typeof id === 'string' && /^\d{1,12}$/.test(id)

const inFront = (S: Seen, ws: Workspace) => (S.ws === ws && S.route.page === 'studio' ? S.nav[ws] : null)

const recentOf = (S: Seen, ws: Workspace, id: string) => S.recents[ws]?.find(item => item.id === id)

export function bookOnScreen(S: Seen) {
  const nav = inFront(S, 'write')
  const query = new URLSearchParams(/^\/dashboard\/write\.php\?([^#]*)/.exec(nav?.path ?? '')?.[1])
  const id = query.get('id')
  if (!isSiteId(id)) return null
  // Only a page's title ends in the site's own name; a book's may hold the same words.
  const ofPage = (nav?.title ?? '').replace(/\s[·|–—-]\s+(?:Write|Publish|Fablewright).*$/is, '').trim()
  return {
    id,
    title: recentOf(S, 'write', id)?.title.trim() || ofPage || 'Untitled book',
    /** Its export pages are open. */
    publishing: ['ship', 'export'].includes(query.get('tab') ?? ''),
  }
}

export function mangaOnScreen(S: Seen) {
  const nav = inFront(S, 'manga')
  // The address can keep an earlier comic's id after the studio has opened another.
  const project = isRecord(nav?.project) ? nav.project : null
  const id = project ? String(project.id ?? '') : /[?&]manga_project_id=(\d+)/.exec(nav?.path ?? '')?.[1]
  if (!isSiteId(id)) return null
  const recent = recentOf(S, 'manga', id)
  const title = stringOf(project?.title) || recent?.title
  if (title === undefined) return null
  const kind: 'manga' | 'comic' = (project?.kind || recent?.kind) === 'comic' ? 'comic' : 'manga'
  return { id, title, kind }
}

export function audiobookOnScreen(S: Seen) {
  const { route, arg = '', title } = inFront(S, 'audio') ?? {}
  return route === 'project' && /^[\w-]{1,64}$/.test(arg) ? { id: arg, title: title || 'Audiobook' } : null
}
