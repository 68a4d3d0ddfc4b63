// Tells the site's picture endpoint whether this computer can draw, and with which model.

import type { ArtSummary } from '../../../local-ai/service/types.ts'
import { ART_HELLO, isTaken, type Note, type Post } from './site.ts'

export const HELLO_MS = 5 * 60_000
export const HELLO_RETRY_MS = 60_000

/** The descriptions last tried and last taken, as JSON, and when the last try began. */
interface HelloState {
  tried: string
  sent: string
  at: number
}

export const helloDue = ({ tried, sent, at }: HelloState, key: string, now: number) =>
  key !== tried || now - at >= (key === sent ? HELLO_MS : HELLO_RETRY_MS)

/** One for each run of the relay: the next may be another account's, whose site has heard nothing yet. */
export function artHello(post: Post, note: Note, artNow: () => ArtSummary | null, isRunning: () => boolean) {
  const state: HelloState = { tried: '', sent: '', at: 0 }
  let out: Promise<boolean> | null = null
  let again = false

  async function pass(): Promise<boolean> {
    const art = artNow()
    const key = JSON.stringify(art)
    again = false
    state.tried = key
    state.at = performance.now()
    const reply = await post(ART_HELLO, { art })
    if (isTaken(reply)) state.sent = key
    else note('warn', `The site did not take the art hello (${reply.status || 'offline'}).`)
    return again && isRunning() ? pass() : isTaken(reply)
  }

  /** Answers whether the site took it. */
  return function hello(force: boolean) {
    if (out) {
      again ||= force
      return out
    }
    if (!force && !helloDue(state, JSON.stringify(artNow()), performance.now())) return Promise.resolve(false)
    out = pass().finally(() => {
      out = null
    })
    return out
  }
}
