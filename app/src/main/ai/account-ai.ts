// What the studio site knows of the account's AI, and the AI companies it takes keys for: asked when needed, and held
// for a while.

import { listOf, recordOf, stringOf } from '../../common/values.ts'
import type { Context } from '../context.ts'
import type { Json } from '../core/service-calls.ts'
import type { AccountAi, Company } from './types.ts'
import { fromSite, noteWay } from './ways.ts'

const STATUS_MS = 30_000
const COMPANIES_MS = 10 * 60_000
const BUSY = [408, 429]

function statusIn({ route, own_key }: Json): AccountAi {
  const { saved, provider, model } = recordOf(own_key)
  return { way: fromSite(route), ownKey: saved ? { provider: stringOf(provider), model: stringOf(model) } : null }
}

function companyIn(entry: unknown): Company {
  const { id, name, api_key_url, hint, note, key_prefix } = recordOf(entry)
  return {
    id: String(id ?? ''),
    name: stringOf(name) || String(id ?? ''),
    url: stringOf(api_key_url),
    hint: stringOf(hint) || stringOf(note),
    prefix: stringOf(key_prefix),
  }
}

export function accountAi(ctx: Context) {
  const account = ctx.account!
  /** With the account token that it was asked under: a sign-in can end by itself, and the next be another person's. */
  let held: { status: AccountAi; token: string; until: number } | null = null
  let asking: Promise<AccountAi | null> | null = null
  /** Counts the moments from which an earlier answer no longer holds. */
  let turn = 0
  /** The site hasn't answered the last question, or not yet. */
  let isAway = false
  let listed: { companies: Company[]; until: number } | null = null

  const own = () => (held?.token === account.token.get() ? held : null)

  async function ask(): Promise<AccountAi | null> {
    const token = account.token.get()
    if (!token) return null
    isAway = true
    if (!(await account.ensurePaired())) {
      // One that refuses has answered.
      isAway = (await account.siteSignedIn()) === null
      return own()?.status ?? null
    }
    const began = turn
    const { status, json } = await account.status()
    // Out of order, too busy, or another's page in the answer's place: that is no refusal.
    if (!status || !json || status >= 500 || BUSY.includes(status)) return own()?.status ?? null
    isAway = false
    // Overtaken by a change of way or of person, which this answer would undo.
    if (began !== turn || token !== account.token.get()) return ask()
    if (status !== 200 || !json?.success) return null
    held = { status: statusIn(json), token, until: Date.now() + STATUS_MS }
    noteWay(ctx, held.status.way)
    return held.status
  }

  /** Null when signed out or refused; without a connection, what was last known. Never rejects. */
  async function status(force = false) {
    if (!account.token.get()) return null
    const known = own()
    if (known && !force && Date.now() < known.until) return known.status
    asking ??= ask()
      .catch(() => own()?.status ?? null)
      .finally(() => {
        asking = null
      })
    return asking
  }

  /** The last list that came; empty when none did. */
  async function companies() {
    const isFresh = !!listed && Date.now() < listed.until
    if (!isFresh && account.token.get() && account.hasSiteToken()) {
      const { json } = await account.providers()
      if (json?.success && Array.isArray(json.providers))
        listed = { companies: listOf(json.providers).map(companyIn), until: Date.now() + COMPANIES_MS }
    }
    return listed?.companies ?? []
  }

  /** The next question goes to the site. */
  function outdate() {
    turn++
    if (held) held.until = 0
  }

  return {
    status,
    /** The last good answer, however old; null when there was none for this person. */
    lastKnown: () => own()?.status ?? null,
    companies,
    outdate,
    isAway: () => isAway && !!account.token.get(),
    hasCompanies: () => listed !== null,
    companyName: (id: string) => listed?.companies.find(company => company.id === id)?.name || id || 'your AI company',
    forget() {
      outdate()
      held = null
      listed = null
    },
  }
}

export type AccountAiCache = ReturnType<typeof accountAi>
