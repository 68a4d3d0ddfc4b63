// The engine that new books record with, and whether it can. Answered from the disk and the saved keys alone.

import { LOCAL, SERVICES } from '../../voice/catalog.ts'
import type { VoicePack } from '../../voice/pack/pack.ts'
import type { Keys } from '../keys.ts'
import type { Send } from '../page-link.ts'
import type { Prefs } from '../prefs.ts'
import type { VoiceModels } from './models.ts'

declare module '../table.ts' {
  interface AudioEvents {
    prefs: { engine: string }
  }
}

interface ChoiceOptions {
  prefs: Prefs
  keys: Keys
  pack: VoicePack
  models: VoiceModels
  send: Send
  aiChanged(): void
}

export const localEngine = (id: string) => LOCAL.find(engine => engine.id === id)

/** The online service behind an engine id; '' for any other engine. */
export const serviceOf = (engineId: string) => (engineId.startsWith('service:') ? engineId.slice(8) : '')

export const engineName = (id: string) =>
  (SERVICES.find(service => service.id === serviceOf(id)) ?? localEngine(id))?.name ?? id

export function narratorChoice({ prefs, keys, pack, models, send, aiChanged }: ChoiceOptions) {
  const chosenEngine = () => prefs.get('engine')
  const isConnected = (serviceId: string) => keys.has(`voice:${serviceId}`)

  function localReady(id: string) {
    const engine = localEngine(id)
    if (!engine || !(engine.engine === 'qwen' ? pack.hasQwen() : pack.status().installed)) return false
    return !engine.repos.length || models.haveRepo(engine.repos[0])
  }

  return {
    chosenEngine,
    isConnected,
    localReady,
    engineUsable: (id: string) => (serviceOf(id) ? isConnected(serviceOf(id)) : localReady(id)),
    /** The default voices were the last engine's. */
    setEngine(engine: string) {
      if (engine !== chosenEngine()) prefs.set({ engine, defaultVoices: {} })
      send('prefs', { engine })
      aiChanged()
    },
  }
}

export type NarratorChoice = ReturnType<typeof narratorChoice>
