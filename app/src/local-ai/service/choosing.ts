// Choosing, downloading and removing models. One writer and one picture model are in use for the whole suite.

import { modelSize } from '../catalog/catalog.ts'
import type { DownloadState, DownloadView, ModelEntry, ModelKind } from '../types.ts'
import { gb } from '../units.ts'
import { activeArtId, activeId, artModel, artSummary, isArtReady, isReady, model, needsAge } from './in-use.ts'
import { isLent } from './lending.ts'
import type { State } from './service-parts.ts'
import { endShortage } from './step-down.ts'
import type { LocalAi, ModelView } from './types.ts'
import { rebuild } from './working-catalog.ts'

const UNUSED_MS = 30 * 24 * 60 * 60_000
const UNDER_WAY: readonly DownloadState[] = ['queued', 'downloading', 'verifying', 'paused']

export function chooseArt(ai: State, id: string) {
  if (!isArtReady(ai, id)) return false
  const before = ai.store.state.active
  ai.store.state.active = id
  ai.store.save()
  if (id !== before) ai.emit('art', artSummary(ai))
  ai.emit('change')
  return true
}

export function choose(ai: State, id: string) {
  if (artModel(ai, id)) return chooseArt(ai, id)
  if (!isReady(ai, id) || needsAge(ai, id)) return false
  const { store, text } = ai
  store.state.activeText = id
  store.state.textMode = 'local'
  store.save()
  endShortage(ai)
  if (text.writerId && text.writerId !== id && !isLent(ai)) void text.stop()
  ai.emit('change')
  return true
}

/** Somebody else is here, who was not asked their age: the writer that goes on is the chosen one from now on. */
export function leaveAdults(ai: State) {
  const { state } = ai.store
  if (![state.activeText, ai.text.writerId].some(id => needsAge(ai, id))) return
  state.activeText = activeId(ai)
  ai.store.save()
  if (!isLent(ai)) void ai.text.stop()
  ai.emit('change')
}

/** A finished download is used at once when nothing else is, or when it was chosen beforehand. */
export function useFirstModel(ai: State, id: string) {
  const { active, activeText } = ai.store.state
  if (artModel(ai, id)) {
    if (!activeArtId(ai) || active === id) chooseArt(ai, id)
    ai.emit('art', artSummary(ai))
  } else if (!activeId(ai) || activeText === id) choose(ai, id)
}

const ownModel = (ai: State, id: string) => ai.catalog.models.find(entry => entry.id === id && entry.own)

export function download(ai: State, id: string): ReturnType<LocalAi['download']> {
  if (ownModel(ai, id)) return { ok: false, error: 'This is your own file: there is nothing to download.' }
  const entry = artModel(ai, id) ?? model(ai, id)
  if (!entry) return { ok: false, error: 'Unknown model.' }
  if (entry.kind === 'text' && !ai.store.state.activeText) {
    ai.store.state.activeText = id
    ai.store.save()
  }
  return { ok: true, job: ai.dl.start(ai.catalog, entry) }
}

/** The first unfinished download of a model that would write, or draw, for the whole suite. */
export function downloadOf(ai: State, kind: ModelKind) {
  const find = kind === 'text' ? model : artModel
  return ai.dl.list().find(({ id, state }) => UNDER_WAY.includes(state) && find(ai, id) && !needsAge(ai, id))
}

/** "58%", "58%, paused". Multiplying first keeps 58 of 100 at 58. */
export const shareDone = ({ received, total, state }: DownloadView) =>
  `${total ? Math.floor((received * 100) / total) : 0}%${state === 'paused' ? ', paused' : ''}`

/** Settles when the engine has let go of this writer's file. */
export async function unloadWriter({ text }: State, id: string) {
  // A request may load it again while the engine ends.
  while (id && text.writerId === id) await text.stop()
}

function unlistOwn(ai: State, { id, kind, ownFile = '', ownSource }: ModelEntry) {
  const { state } = ai.store
  const { own } = state
  if (ownSource === 'folder') own.hidden = [...new Set([...own.hidden, ownFile])]
  else own.files = own.files.filter(file => file !== ownFile)
  delete state.installed[id]
  if (state.activeText === id) state.activeText = ''
  if (state.active === id) state.active = ''
  ai.store.save()
  rebuild(ai)
  if (kind === 'art') ai.emit('art', artSummary(ai))
}

/** Answers the bytes freed. */
async function deleteModel(ai: State, id: string) {
  await unloadWriter(ai, id)
  if (id && ai.art.modelId === id) ai.art.cancel()
  // Left running, a download would bring it back.
  for (const job of [id, `${id}:vision`]) ai.dl.cancel(job)
  return ai.store.remove(ai.catalog, id)
}

export async function remove(ai: State, id: string) {
  const own = ownModel(ai, id)
  if (own) {
    await unloadWriter(ai, id)
    unlistOwn(ai, own)
    return 0
  }
  const freed = await deleteModel(ai, id)
  if (artModel(ai, id)) ai.emit('art', artSummary(ai))
  ai.emit('change')
  return freed
}

/** The retired models that were downloaded here and have not been used for a month. */
export function cleanupOffer(ai: State): ModelView['cleanup'] {
  const { installed, lastUsed } = ai.store.state
  const inUse = [activeId(ai), activeArtId(ai)]
  const isSpare = ({ id, own, retired }: ModelEntry) => {
    if (own || !retired || !ai.store.isInstalled(id) || inUse.includes(id)) return false
    const { from, at } = installed[id]
    return !from && Date.now() - Math.max(at, lastUsed[id] ?? 0) >= UNUSED_MS
  }
  return ai.catalog.models
    .filter(isSpare)
    .map(entry => ({ id: entry.id, name: entry.name, kind: entry.kind, sizeGB: gb(modelSize(ai.catalog, entry)) }))
}

export async function cleanup(ai: State) {
  const offer = cleanupOffer(ai)
  let freed = 0
  for (const { id } of offer) freed += await deleteModel(ai, id)
  rebuild(ai)
  return { ok: true as const, count: offer.length, freedGB: gb(freed) }
}
