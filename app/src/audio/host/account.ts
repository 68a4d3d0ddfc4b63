// The suite's account as the studio uses it: its one door to the studio site, and who is signed in, also offline.

import { stringOf } from '../../common/values.ts'
import type { SiteCall, SiteReply } from '../../main/account/account-site.ts'
import type { Context } from '../../main/context.ts'
import type { Json } from '../../main/core/service-calls.ts'
import { API } from './config.ts'
import type { Prefs, SeenAccount } from './prefs.ts'

export type AccountState =
  | { signedIn: false }
  | ({ signedIn: true; offline?: true } & Pick<SeenAccount, 'name' | 'email' | 'books'> & Partial<SeenAccount>)

declare module './table.ts' {
  interface AudioEvents {
    account: AccountState
  }
}

const RAW_LIMIT_MS = 180_000
const REPAIR_PAUSE_MS = 120_000
const FRESH_MS = 600_000

/** Values that the caller encoded, and its `&name=value` parts, pass as they are. */
const inQuery = (query: string) =>
  query.replace(/[^\w&=%.~-]/gu, sign => Buffer.from(sign).toString('hex').toUpperCase().replace(/../g, '%$&'))

export function audioAccount(ctx: Context, prefs: Prefs) {
  const suite = () => ctx.account!
  const isSignedIn = () => suite().token.get() !== ''
  const hasToken = () => suite().hasSiteToken()
  let repairedAt = Number.NEGATIVE_INFINITY

  function api(pathname: string, init: SiteCall = {}) {
    const bytes = init.raw instanceof Uint8Array && { 'Content-Type': 'application/octet-stream' }
    return suite().api(pathname, { userAgent: ctx.UA.audio, ...init, headers: { ...bytes, ...init.headers } })
  }

  /** Asking for the AI status pairs a refused token anew. True when that left another token. */
  async function repaired() {
    if (!isSignedIn() || Date.now() - repairedAt < REPAIR_PAUSE_MS) return false
    repairedAt = Date.now()
    const before = suite().siteToken.get()
    try {
      await ctx.ai.status(true)
    } catch {}
    const after = suite().siteToken.get()
    return after !== '' && after !== before
  }

  async function retried(run: () => Promise<SiteReply>) {
    const { here } = suite()
    const answer = await run()
    // The next person has a token of their own.
    return answer.status === 401 && (await repaired()) && !here.aborted ? run() : answer
  }

  async function callQ(query: string, body?: Json | null, options: SiteCall = {}) {
    // What was typed in a book a moment ago belongs to it.
    if (query.startsWith('book&')) await ctx.views.write?.page.lastWords()
    return retried(() =>
      api(`${API}?action=${inQuery(query)}`, { method: body ? 'POST' : 'GET', ...(body && { body }), ...options }),
    )
  }

  const status = () => callQ('me')

  /** Another person's record is not this one's. */
  function lastSeen() {
    const seen = prefs.get('account')
    const fp = suite().fingerprint()
    return seen && (!seen.fp || !fp || seen.fp === fp) ? seen : null
  }

  function stateOf(seen: SeenAccount | null) {
    const { profile } = suite()
    const name = profile?.name || seen?.name || ''
    const email = profile?.email || seen?.email || ''
    return { signedIn: true as const, books: 0, ...seen, name, email }
  }

  async function state(refresh = false): Promise<AccountState> {
    if (!isSignedIn()) return { signedIn: false }
    const seen = lastSeen()
    if (!refresh && seen && Date.now() - seen.at < FRESH_MS) return stateOf(seen)
    const asker = suite().token.get()
    const answer = hasToken() || (await suite().ensurePaired()) ? await status() : null
    // Signed out meanwhile, or somebody else is here now.
    if (suite().token.get() !== asker) return state()
    const json = answer?.status === 200 ? answer.json : null
    if (!json?.success) return { ...stateOf(seen), offline: true }
    const account = {
      name: stringOf(json.name),
      email: stringOf(json.email),
      books: Number(json.text_books) || 0,
      at: Date.now(),
      fp: suite().fingerprint(),
    }
    prefs.set({ account })
    return stateOf(account)
  }

  return {
    api,
    isSignedIn,
    hasToken,
    retried,
    status,
    callQ,
    callRaw: (query: string, raw: Uint8Array, options: SiteCall = {}) =>
      callQ(query, null, { method: 'POST', raw, timeoutMs: RAW_LIMIT_MS, ...options }),
    call: (action: string, body?: Json | null, options?: SiteCall) => callQ(encodeURIComponent(action), body, options),
    /** Kept for ten minutes unless refreshed; never signs anybody out. */
    state,
  }
}

export type AudioAccount = ReturnType<typeof audioAccount>
