// Tells the studio site how Write is to run its AI: by the person's choice, or by itself when a writer arrives and
// nothing else could write.

import { type Refusal, refusal } from '../../common/result.ts'
import type { WriterSummary } from '../../local-ai/service/types.ts'
import type { SiteReply } from '../account/account-site.ts'
import type { Context } from '../context.ts'
import { type Json, OFFLINE } from '../core/service-calls.ts'
import { holdsTyped } from '../core/typed-text.ts'
import type { AccountAiCache } from './account-ai.ts'
import { words } from './older-names.ts'
import type { AccountAi, AiAnswer, OwnKey, Way } from './types.ts'
import { noteWay, TO_SITE, writeWay } from './ways.ts'

type Told = { ok: true } | Refusal

/** Ends some seconds after the last key or press in a page; fails when it gives way to another. */
const PAUSE = `new Promise(ended => {
  const look = () => (navigator.userActivation.isActive ? setTimeout(look, 500) : ended())
  look()
})`

/** Whether Write can write that way now. */
export function writeReady({ localAi }: Context, status: AccountAi | null, way: Way | '') {
  if (way === 'local') return !!localAi?.activeSummary()
  if (way === 'own_key') return !!status?.ownKey
  return way === 'plan' && !!status
}

/** The site's own sentence, when it gave one. */
const refusedBy = ({ status, json }: SiteReply, otherwise: string) =>
  refusal((typeof json?.error === 'string' && words(json.error)) || otherwise, status ? undefined : 'offline')

const aboutWriter = ({ id, label, ctx }: WriterSummary) => ({ model: id, label, ctx })

export function writeRoute(ctx: Context, cache: AccountAiCache) {
  const account = ctx.account!

  /** Null when the site can be asked in the name of whoever wished it. */
  async function whyNotAsk(here: AbortSignal) {
    const isPaired = !!account.token.get() && (await account.ensurePaired())
    if (here.aborted || !account.token.get()) return refusal('Sign in first.')
    return isPaired ? null : refusal(String(OFFLINE.error), 'offline')
  }

  /** Leaves the open page as it is. */
  async function tellQuietly(way: Way, extra: Json, here = account.here): Promise<Told> {
    const refused = await whyNotAsk(here)
    if (refused) return refused
    const reply = await account.setRoute(TO_SITE[way], extra)
    if (here.aborted) return refusal('Sign in first.')
    if (reply.status !== 200 || !reply.json?.success)
      return refusedBy(reply, 'Your choice couldn’t be saved. Check your connection and try again.')
    noteWay(ctx, way)
    ctx.relay?.poke()
    cache.outdate()
    ctx.ai.changed()
    return { ok: true }
  }

  /** The open book shows its new AI only after a reload. One with words that the site doesn't have is left alone. */
  async function renew(page = ctx.views.write?.page) {
    if (!page?.isAlive() || !page.address()) return
    if (((await page.lastWords()) || !page.isLosing()) && !(await holdsTyped(page))) page.reload()
  }

  async function tell(way: Way, extra: Json = {}, here = account.here) {
    const told = await tellQuietly(way, extra, here)
    if (told.ok) await renew()
    return told
  }

  async function moveToKey(provider: string, model: string, here: AbortSignal) {
    const told = await tell('own_key', { provider, own_model: model }, here)
    if (told.ok) await account.follow()
    return told
  }

  /** Write moves here only from a way that can't write now, never from one that works. */
  async function followUnasked() {
    if (!ctx.localAi?.activeSummary() || !account.token.get()) return
    const { here } = account
    const status = writeWay(ctx) === 'local' ? null : await cache.status()
    const way = writeWay(ctx)
    const writer = ctx.localAi?.activeSummary()
    if (!writer) return
    if (way === 'local') return void (await tellQuietly('local', aboutWriter(writer), here))
    // Only a good answer of the site can speak against the way that was chosen.
    const isKnown = !way || (status !== null && !cache.isAway())
    if (!isKnown || writeReady(ctx, status, way)) return
    const told = await tellQuietly('local', aboutWriter(writer), here)
    const page = ctx.views.write?.page
    if (!told.ok || !page?.address()) return
    // Somebody may be writing there, and what is typed while a page loads is lost. Or its AI is, and needs no new page.
    const renewed = page.runScript(PAUSE).then(() => (ctx.relay?.current ? undefined : renew(page)))
    renewed.catch(() => {})
  }

  // A first writer is announced twice. In a line, the second finds Write moved and doesn't reload its page again.
  let following = Promise.resolve()

  return {
    /** A writer arrived, or another one writes now. Never rejects. */
    followWriter() {
      following = following.then(followUnasked).catch(() => {})
      return following
    },

    /** The person chose the writer. Signed out, that holds on this computer only. */
    async useWriter(): Promise<AiAnswer> {
      const writer = ctx.localAi?.activeSummary()
      return writer && account.token.get() ? tell('local', aboutWriter(writer)) : { ok: false }
    },

    async choose(way: Way): Promise<AiAnswer> {
      const { here } = account
      const status = await cache.status(true)
      if (way === 'plan') return tell('plan', {}, here)
      if (way === 'own_key') {
        const key = status?.ownKey
        return key ? moveToKey(key.provider, key.model, here) : refusal('Add your key first.')
      }
      const writer = ctx.getLocalAi().activeSummary()
      return writer ? tell('local', aboutWriter(writer), here) : refusal('Download a writing model first.')
    },

    /** The key goes to the site and nowhere else: not to this computer's disk, not into the log. */
    async key({ provider, key: pasted }: OwnKey): Promise<AiAnswer> {
      const key = pasted.trim()
      if (!provider || !key) return refusal('Choose the company and paste your key.')
      const { here } = account
      const refused = await whyNotAsk(here)
      if (refused) return refused
      const tested = await account.testKey(provider, key)
      if (!tested.json) return refusal('The site couldn’t test the key. Try again in a minute.')
      if (!tested.json.success) return refusedBy(tested, 'That key didn’t work. Check it and try again.')
      // The company may take seconds: whoever has signed in since must not get this key.
      const left = await whyNotAsk(here)
      if (left) return left
      const saved = await account.saveKey(provider, key)
      if (!saved.json?.success) return refusedBy(saved, 'The key couldn’t be saved. Try again.')
      cache.outdate()
      const moved = await moveToKey(provider, '', here)
      if (moved.ok) return moved
      return refusal(`The key is saved, but switching to it didn’t work. ${moved.error || 'Try again.'}`)
    },
  }
}

export type WriteRoute = ReturnType<typeof writeRoute>
