// What the studio's pages are told of Local AI.

import { takesRefImages } from '../../../local-ai/catalog/catalog.ts'
import { recommend } from '../../../local-ai/choice/writers.ts'
import { ART_SUPPORTED, SUPPORTED } from '../../../local-ai/service/supported.ts'
import type { LocalAi } from '../../../local-ai/service/types.ts'
import { isMoving } from '../../../main/ai/job-view.ts'
import type { LocalAiState, MangaRoute } from '../../host/channels.ts'
import { studioRoute } from '../routes.ts'
import { activeArt, artHere, rateArt, writersHere } from './models.ts'
import { NO_VISION, percentOf, visionOf } from './vision.ts'

function withoutLocalAi(route: MangaRoute): LocalAiState {
  const nothing = { available: false, mode: 'cloud' as const, active: '', models: [], engine: { state: 'stopped' } }
  const text = { ...nothing, vision: NO_VISION }
  return { ...nothing, refs: false, text, updates: 0, fits: null, route: studioRoute(route), downloading: null }
}

export function stateOf(ai: LocalAi | null, route: MangaRoute): LocalAiState {
  if (!ai) return withoutLocalAi(route)
  const { hw, store } = ai
  const art = activeArt(ai)
  const writer = ai.active()
  const jobs = ai.dl.list().filter(isMoving)
  const modeWith = (model: object | null) => (route === 'local' && model ? 'local' : 'cloud')
  return {
    available: hw?.overall?.ok ?? ART_SUPPORTED,
    mode: modeWith(art),
    active: art?.id ?? '',
    models: artHere(ai).map(model => ({
      id: model.id,
      name: model.name,
      secondsPerPanel: store.state.speed[model.id]?.seconds ?? 0,
      refs: takesRefImages(model),
    })),
    refs: art !== null && takesRefImages(art),
    engine: ai.art.status(),
    text: {
      available: hw?.overallText.ok ?? SUPPORTED,
      mode: modeWith(writer),
      active: writer?.id ?? '',
      models: writersHere(ai).map(({ id, name }) => ({ id, name })),
      engine: ai.text.status(),
      vision: writer ? visionOf(ai, writer) : NO_VISION,
    },
    updates: 0,
    fits: hw && { art: rateArt(ai).recommended !== '', text: recommend(ai.rated, hw.hw) !== null },
    route: studioRoute(route),
    downloading: jobs.length ? { count: jobs.length, pct: percentOf(jobs) } : null,
  }
}
