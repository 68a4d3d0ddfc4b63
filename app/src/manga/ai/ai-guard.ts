// With Local AI chosen, nothing that the studio does may reach an online AI. Its pages see to that themselves; this is
// the backstop for code that doesn't, and for what the site adds later.

import type { RequestDetails } from '../../desktop/types.ts'
import { LIVE_SITE, MANGA_SITE, OLD_SITE } from '../../main/core/config.ts'
import { parse } from '../../main/core/link-policy.ts'
import type { BlockedKind } from '../host/channels.ts'
import { actionIn, isDesignSheet, theOneAction } from './request-body.ts'
import type { GuardState } from './routes.ts'

export interface AiRequest {
  kind: BlockedKind
  endpoint: string
  action: string
  label: string
  /** The page asked by itself, not at a press: the person is not told. */
  background: boolean
}

type Outgoing = Pick<RequestDetails, 'address'> & Partial<Pick<RequestDetails, 'method' | 'body'>>

interface Endpoint {
  /** Of the name between `/api/` and `.php`. */
  name: RegExp
  kind: BlockedKind
  label: string
  background?: true
  /** Actions that are no AI here. */
  except?: ReadonlySet<string>
}

const words = (list: string): ReadonlySet<string> => new Set(list.trim().split(/\s+/))

/** Building a prompt for the local model, saving and finishing a project, taking in a picture. */
export const NOT_AI = words('local_prompt complete_project guest_complete adopt_media')

export const SUPPORT_OK = words(`
  mark_read mark_all_read typing status guest_contact delete_message delete_all_messages delete_thread badge unread poll`)

/** Endpoints that reach no AI provider. */
export const LOCAL_OK = words(`
  manga-project manga-project-story manga-library manga-file manga-gallery manga-collab
  save-tool-book-cover media-save-export image-job xm-help support-contact
  user-writing-preferences user-notifications tool-generation-log tool-generation-history
  track visit-event user-trail report-error product-event session-ping health newsletter-subscribe content-comments
  xm-metrics xm-feedback xm-adult-content xm-android-beta xm-whoami xm-health account-settings`)

/** The first that fits is taken. */
export const AI_ENDPOINTS: readonly Endpoint[] = [
  { name: /^public-tool-manga$/, kind: 'art', label: 'Drawing in the cloud' },
  { name: /^public-tool-manga-(assist|script|next-page)$/, kind: 'text', label: 'Writing in the cloud' },
  { name: /describe|vision|caption|image-to-text|photo-look/, kind: 'art', label: 'Reading a picture in the cloud' },
  { name: /^morvith-(ask|say|guide)$/, kind: 'help', label: 'The help chat' },
  { name: /^support-chat$/, kind: 'help', label: 'The help chat', except: SUPPORT_OK },
  { name: /^morvith-[a-z-]+$/, kind: 'help', label: 'The help chat (in the background)', background: true },
]

const domainOf = (site: string) => new URL(site).hostname.replace(/^www\./, '')
const [LIVE, ...FORMER] = [LIVE_SITE, OLD_SITE, MANGA_SITE].map(domainOf)
const HOSTS = new Set([LIVE, ...FORMER].flatMap(domain => [domain, `www.${domain}`]))

/** What the partition's hook has to hear. */
export const URL_FILTERS = [...FORMER.flatMap(domain => [domain, `*.${domain}`]), LIVE].map(host => `*://${host}/api/*`)

const READING = /^(GET|HEAD|OPTIONS)$/i

/** Null when the request is no AI. */
export function classify(outgoing: Outgoing): AiRequest | null {
  const { address, method } = outgoing
  const url = parse(address)
  if (!url || !HOSTS.has(url.hostname) || READING.test(method || 'GET')) return null
  const endpoint = url.pathname
  const name = /^\/api\/([a-z0-9-]+)\.php$/.exec(endpoint)?.[1] ?? ''
  const row = AI_ENDPOINTS.find(known => known.name.test(name))
  if (!row && (!endpoint.startsWith('/api/') || LOCAL_OK.has(name))) return null

  const { body } = outgoing
  const named = url.searchParams.getAll('action')
  const action = named.some(Boolean) ? theOneAction(named) : actionIn(body)
  if (!row) return { kind: 'unlisted', endpoint, action, label: 'An online feature', background: false }
  if (NOT_AI.has(action) || row.except?.has(action)) return null
  const readsPanel = action === 'focus_read'
  const label = readsPanel ? 'Reading panel art in the cloud' : row.label
  const request = { kind: row.kind, endpoint, action, label, background: readsPanel || !!row.background }
  return isDesignSheet(body)
    ? { ...request, action: action || 'character_sheet', label: 'The design sheet in the cloud' }
    : request
}

/** Which kinds have to stay on this computer. */
export function policy({ route, mode, textMode }: Partial<GuardState> = {}) {
  const all = route === 'local'
  return { all, art: all || mode === 'local', text: all || textMode === 'local', help: all }
}

/** Null lets the request go. */
export function decide(state: Partial<GuardState> | undefined, details: Outgoing) {
  const covered = policy(state)
  const request = covered.art || covered.text ? classify(details) : null
  if (!request || !covered[request.kind === 'unlisted' ? 'all' : request.kind]) return null
  return { ...request, block: true as const }
}
