// The models as the studio sees them. The shared Local AI leaves out the art models that read tags, which a cover
// can't use; the studio draws with those too, so it makes its own list from the catalog.

import { modelSize } from '../../../local-ai/catalog/catalog.ts'
import { UNKNOWN } from '../../../local-ai/choice/art.ts'
import { writersIn } from '../../../local-ai/choice/writers.ts'
import { rate, recommendBundle } from '../../../local-ai/computer/hardware-rate.ts'
import type { LocalAi } from '../../../local-ai/service/types.ts'
import type { ArtModel, ModelEntry } from '../../../local-ai/types.ts'

export const byRank = (a: ModelEntry, b: ModelEntry) => (a.rank || 50) - (b.rank || 50)

export const isHere = ({ store, catalog }: LocalAi, model: ModelEntry) =>
  store.isInstalled(model.id) && store.isComplete(catalog, model)

export const artModels = (ai: LocalAi) =>
  ai.catalog.models.filter((model): model is ArtModel => model.kind !== 'text' && (!model.retired || isHere(ai, model)))

export const artModel = (ai: LocalAi, id: string) => artModels(ai).find(model => model.id === id) ?? null
export const artHere = (ai: LocalAi) => artModels(ai).filter(model => isHere(ai, model))
export const writersHere = (ai: LocalAi) => writersIn(ai.catalog, () => true).filter(({ id }) => ai.isReady(id))

export function activeArt(ai: LocalAi): ArtModel | null {
  const here = artHere(ai)
  return here.find(({ id }) => id === ai.store.state.active) ?? here.sort(byRank)[0] ?? null
}

export function chooseArt(ai: LocalAi, id: string) {
  if (!artHere(ai).some(model => model.id === id)) return false
  // Its own choice first: that also tells the site which model draws covers.
  if (ai.chooseArt(id)) return true
  ai.store.state.active = id
  ai.store.save()
  ai.emit('change')
  return true
}

/** Every art model as it would run on this computer, and the one to suggest. */
export function rateArt(ai: LocalAi) {
  const hw = ai.hw?.hw ?? UNKNOWN
  const verdict = ai.hw?.overall
  const ok = verdict?.ok === true
  const rated = artModels(ai).map(model => {
    // What is here needs no more room on the disk.
    const rating = rate(
      isHere(ai, model) ? { ...hw, diskFreeGB: Number.POSITIVE_INFINITY } : hw,
      model,
      modelSize(ai.catalog, model),
    )
    return { model, ...rating, ...(!ok && { fit: 'no' as const, note: verdict?.reasons[0] ?? '' }) }
  })
  const offered = rated.filter(({ model }) => !model.retired && !model.own)
  const { art } = recommendBundle(offered, { artOk: ok, textOk: false, unified: hw.appleSilicon || hw.sharedGpu })
  return { rated, recommended: art?.model.id ?? '', ok }
}

/** Where none is to be recommended all are slow, and the smallest is the least so. */
export const bestFirst = <Row extends { model: ArtModel; sizeGB: number }>(
  rated: readonly Row[],
  recommended: string,
) => rated.toSorted((a, b) => (recommended ? byRank(a.model, b.model) : a.sizeGB - b.sizeGB))
