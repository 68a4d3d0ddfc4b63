// The manga studio on the suite's one Local AI. Every operation answers a result: nothing is thrown at the page.

import { isCancelled, messageOf } from '../../../common/errors.ts'
import { refusal } from '../../../common/result.ts'
import { unlessStopped } from '../../../common/time.ts'
import type { LocalAi } from '../../../local-ai/service/types.ts'
import { isMoving } from '../../../main/ai/job-view.ts'
import type { ModelAction } from '../../../main/ai/types.ts'
import type { Context } from '../../../main/context.ts'
import type { MangaRoute, PanelProgress, VisionResult } from '../../host/channels.ts'
import { BASE, localOption, modelAction } from './card.ts'
import { chatWith } from './chat.ts'
import { failure, failureOf, NO_LOCAL_AI } from './failures.ts'
import { stateOf } from './local-ai-state.ts'
import { activeArt, chooseArt } from './models.ts'
import { drawPanel, type Job } from './panel.ts'
import { chatRequest, panelRequest } from './requests.ts'
import { getVision } from './vision.ts'

interface Options {
  getRoute(): MangaRoute
  /** Something that the studio and AI set-up show has changed outside a request. */
  changed(): void
}

type Running = Set<AbortController>

/** Answers whether there was something to stop. Only the studio's own work ends, with its waits for turns and memory. */
function stopAll(running: Iterable<AbortController>) {
  const going = [...running].filter(({ signal }) => !signal.aborted)
  for (const handle of going) handle.abort()
  return going.length > 0
}

export function mangaLocal(ctx: Context, { getRoute, changed }: Options) {
  const { logger } = ctx
  const panels: Running = new Set()
  const chats: Running = new Set()
  let checking: Promise<unknown> | null = null

  /** Makes the Local AI on the first call; null when that can't be done. */
  function la() {
    try {
      return ctx.getLocalAi()
    } catch (error) {
      if (!isCancelled(error)) logger.log('warn', 'manga', `Local AI: ${messageOf(error)}`)
      return null
    }
  }

  /** The first check of the computer takes up to half a minute; after one that failed, callers go on without. */
  async function checked(ai: LocalAi) {
    if (ai.hw) return
    checking ??= ai
      .info(false)
      .then(changed, () => {})
      .finally(() => {
        checking = null
      })
    await checking
  }

  async function run<Made>(running: Running, work: (ai: LocalAi, job: Job) => Promise<Made>) {
    const ai = la()
    if (!ai) return failure(NO_LOCAL_AI, 'unsupported')
    const handle = new AbortController()
    const { signal } = handle
    running.add(handle)
    try {
      return await work(ai, { signal, checked: () => unlessStopped(checked(ai), signal) })
    } finally {
      running.delete(handle)
    }
  }

  /** Reads the Local AI only when there is one already. */
  function summary() {
    const ai = ctx.localAi
    const art = ai && activeArt(ai)
    const writer = ai?.activeSummary()
    return {
      art: art ? { id: art.id, name: art.name } : null,
      writer: writer ? { id: writer.id, name: writer.label } : null,
      downloading: ai?.dl.list().some(isMoving) ?? false,
    }
  }

  return {
    la,
    summary,
    /** The studio can draw on this computer. */
    ready: () => summary().art !== null,
    busy: () => panels.size + chats.size > 0,
    stop: () => stopAll([...panels, ...chats]),
    stopChat: () => stopAll(chats),

    studioState() {
      const ai = la()
      if (ai) void checked(ai)
      return stateOf(ai, getRoute())
    },

    generate: (request: unknown, onProgress: (progress: PanelProgress) => void) =>
      run(panels, (ai, job) => drawPanel(ai, panelRequest(request), job, onProgress)).catch(error =>
        failureOf(error, 'Drawing on this computer failed.'),
      ),

    chat: (request: unknown) =>
      run(chats, (ai, job) => chatWith(ai, chatRequest(request), job)).catch(error => {
        if (!isCancelled(error))
          logger.log('error', 'manga', `Writing on this computer failed: ${messageOf(error) || 'unknown'}`)
        return failureOf(error, 'Writing on this computer failed.')
      }),

    async getVision(): Promise<VisionResult> {
      const ai = la()
      if (!ai) return failure(NO_LOCAL_AI)
      const result = await getVision(ai, () => checked(ai)).catch(error =>
        failureOf(error, 'The download couldn’t start.'),
      )
      if ('download' in result) changed()
      return result
    },

    chooseArt(id: string) {
      const ai = la()
      return ai !== null && chooseArt(ai, id)
    },

    async option(hosted: boolean) {
      const ai = la()
      return ai ? localOption(ai, hosted) : { option: BASE, machine: '' }
    },

    async model(action: ModelAction, id: string) {
      const ai = la()
      return ai ? modelAction(ai, action, id) : refusal(NO_LOCAL_AI)
    },
  }
}

export type MangaLocal = ReturnType<typeof mangaLocal>
