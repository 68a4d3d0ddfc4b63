// How the chapter calls of the Write page go wrong, when a test asks for it.

import { refuse } from './callers.ts'
import type { Routes } from './http.ts'
import type { Services } from './services.ts'

export interface ChapterTrouble {
  action: string
  /** A chapter's id; any when left out. */
  chapter?: number
  /** 'lose' carries the call out and loses its answer, 'drop' loses the call itself. A promise holds the call back. */
  how: 'refuse' | 'lose' | 'drop' | Promise<unknown>
  /** Once when left out. */
  times?: number
}

export const REFUSED = 'The site is being looked after. Try again in a moment.'

const GATEWAY = { status: 502, body: '<h1>Bad gateway</h1>' }

/** Never kept from one run to the next. */
const lists = new WeakMap<object, ChapterTrouble[]>()

/** The first that fits a call counts. */
export function chapterTroubles({ held }: Pick<Services, 'held'>) {
  const troubles = lists.get(held) ?? []
  lists.set(held, troubles)
  return troubles
}

export const troubled =
  (services: Pick<Services, 'held'>, route: Routes[string]): Routes[string] =>
  async ask => {
    const troubles = chapterTroubles(services)
    const { action, chapter_id } = ask.fields
    const trouble = troubles.find(one => one.action === action && (one.chapter ?? chapter_id) === chapter_id)
    if (!trouble) return route(ask)
    trouble.times = (trouble.times ?? 1) - 1
    if (!trouble.times) troubles.splice(troubles.indexOf(trouble), 1)
    if (trouble.how === 'refuse') return refuse(REFUSED, 503)
    if (trouble.how === 'drop') return GATEWAY
    await trouble.how
    const answer = await route(ask)
    return trouble.how === 'lose' ? GATEWAY : answer
  }
