// Takes an idea from Home into the studio, and follows the studio to its other page when the format is made there.

import { messageOf } from '../../common/errors.ts'
import { recordOf } from '../../common/values.ts'
import type { Page } from '../../desktop/types.ts'
import type { Context } from '../../main/context.ts'
import { oneOf } from './given.ts'
import { FORMATS, LONGEST_IDEA, LONGEST_TITLE, plan, type Started, script } from './start-idea.ts'
import { isStudio } from './studio-page.ts'

const MOVE_MS = 45_000
const TOAST_MS = 12_000
const COPIED =
  'The studio opened, but your idea couldn’t be put in its box. It has been copied: choose “Start from an idea” and paste it.'
/** Made when it is needed: the first number written out costs a start some hundredths of a second. */
const cutNotice = () =>
  `The studio’s box has only the first ${LONGEST_IDEA.toLocaleString('en-US')} characters of your story. All of it waits on Home.`

export interface Idea {
  idea: string
  format: string
  title: string
}

function startedOf(answer: unknown): Started {
  const said = recordOf(answer)
  const why = oneOf(['studio', 'new', 'format', 'switch', 'brief', 'box'], said.why)
  return { how: oneOf(['filled', 'ready', 'switching', 'kept'], said.how) ?? 'none', ...(why && { why }) }
}

export function mangaStart(ctx: Context) {
  const note = (line: string) => ctx.logger.log('info', 'manga', `Start: ${line}`)
  let pendingStart: (Idea & { until: number }) | null = null

  async function foundNoPlace(idea: string, why = 'unknown') {
    note(`the studio had no place for the idea (${why}).`)
    if (!idea) return
    await ctx.desktop.clipboard.writeText(idea)
    ctx.send('toast', { text: COPIED, ms: TOAST_MS })
  }

  async function run(page: Page, what: Idea, options: Parameters<typeof script>[2]): Promise<Started> {
    const waiting = pendingStart
    let started: Started
    try {
      const routine = script(what.idea, what.format, { title: what.title, ...options })
      started = startedOf(await page.runScript(routine, { asPerson: true }))
    } catch (error) {
      // The page left under the routine, as it does on the way to the other studio.
      if (!waiting) {
        note(messageOf(error))
        return { how: 'none' }
      }
      started = { how: 'switching' }
    }
    if (started.how === 'switching') {
      // The studio's question may have taken minutes: the time for the move counts from here.
      if (waiting) waiting.until = Date.now() + MOVE_MS
    } else if (pendingStart === waiting) pendingStart = null
    if (started.how === 'none') await foundNoPlace(what.idea, started.why)
    if (started.how !== 'filled' || what.idea.length <= LONGEST_IDEA) return started
    ctx.send('toast', { text: cutNotice(), ms: TOAST_MS })
    return { ...started, isCut: true }
  }

  async function start(page: Page | null, given: Partial<Idea>): Promise<Started> {
    const what = {
      idea: given.idea?.trim() ?? '',
      format: oneOf(FORMATS, given.format) ?? '',
      title: given.title?.trim().slice(0, LONGEST_TITLE) ?? '',
    }
    if (!page || page.isDestroyed() || !(what.idea || what.format)) return { how: 'none' }
    if (!isStudio(page.address())) {
      note('the studio is not the page showing.')
      return { how: 'none' }
    }
    const { here, want, willSwitch } = plan(page.address(), what.format)
    pendingStart = willSwitch ? { ...what, until: Date.now() + MOVE_MS } : null
    return run(page, what, { here, want })
  }

  return {
    start,
    /** A studio page has loaded: an idea that waited for it goes on there. */
    carryOn(page: Page) {
      const waiting = pendingStart
      pendingStart = null
      if (!waiting || Date.now() > waiting.until) return
      const { here } = plan(page.address(), waiting.format)
      run(page, waiting, { noNew: true, noFormat: true, here, want: here }).then(
        ({ how, isCut }) => how === 'filled' && !isCut && ctx.taken('manga', waiting.idea),
        () => {},
      )
    },
    forget() {
      pendingStart = null
    },
  }
}

export type MangaStart = ReturnType<typeof mangaStart>
