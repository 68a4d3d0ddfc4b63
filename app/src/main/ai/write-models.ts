// Write's writers: what the person does with them, and telling the site when another one writes. There is one writer
// for the whole suite, so a change made in another workspace reaches Write's site the same way.

import { refusal } from '../../common/result.ts'
import type { LocalAi } from '../../local-ai/service/types.ts'
import type { Context } from '../context.ts'
import { words } from './older-names.ts'
import type { AiAnswer, ModelAction } from './types.ts'
import { writeWay } from './ways.ts'
import type { WriteRoute } from './write-route.ts'

const writerNow = (localAi: LocalAi) => localAi.activeSummary()?.id ?? ''

/** Each person is asked their age, also about a writer that somebody else downloaded here. */
export function downloadWriter(localAi: LocalAi, id: string): AiAnswer {
  if (!localAi.model(id)) return refusal('That model is no longer offered. Choose another.')
  if (localAi.needsAge(id)) return { ok: false, ask: 'adult' }
  const started = localAi.download(id)
  return started.ok ? { ok: true } : refusal(words(started.error) || 'The download couldn’t start.')
}

export function writeModels(ctx: Context, route: WriteRoute) {
  /** As last seen, so that a change is told to the site once. */
  let writerWas = ''

  function use(localAi: LocalAi, id: string): AiAnswer | Promise<AiAnswer> {
    if (localAi.needsAge(id)) return { ok: false, ask: 'adult' }
    const before = writerWas
    writerWas = id
    if (localAi.choose(id)) return route.useWriter()
    writerWas = before
    return refusal('Download it first.')
  }

  async function remove(localAi: LocalAi, id: string): Promise<AiAnswer> {
    await localAi.remove(id)
    if (writeWay(ctx) === 'local') await route.followWriter()
    return { ok: true }
  }

  return {
    act(action: ModelAction, id: string): AiAnswer | Promise<AiAnswer> {
      const localAi = ctx.getLocalAi()
      if (action === 'download') return downloadWriter(localAi, id)
      if (action === 'use') return use(localAi, id)
      if (action === 'remove') return remove(localAi, id)
      localAi[action](id)
      return { ok: true }
    },

    watch(localAi: LocalAi) {
      writerWas = writerNow(localAi)
      localAi.on('installed', id => {
        if (!localAi.model(id)) return
        writerWas = writerNow(localAi)
        void route.followWriter()
      })
      localAi.on('change', () => {
        const writer = writerNow(localAi)
        if (writer && writer !== writerWas) void route.followWriter()
        writerWas = writer
      })
    },
  }
}
