// What the host gives the studio: the computer, as far as the studio needs it.

import type { Hardware } from '../../local-ai/types.ts'
import type { TextAi } from '../ai/text-ai.ts'
import type { ImportResult } from '../book/import/index.ts'
import type { WebOptions } from '../book/web/index.ts'
import type { Command, WireMessage } from '../voice/engine.ts'
import type { VoiceLibrary } from '../voice/library.ts'
import type { Logger } from '../voice/logger.ts'
import type { Services } from '../voice/online/services.ts'
import type { VoicePack } from '../voice/pack/pack.ts'

export interface StudioPaths {
  /** The audio data folder: the recording queue and the narration memory live there. */
  userData: string
  /** The audiobooks folder that this run works in. */
  projects: string
  /** Only sound made from other files; anything in it may be deleted at any time. */
  cache: string
  resources: string
  voicePack: string
  voiceModels: string
}

/** Minutes that an engine takes here for 3,000 words; `real` when learned from chapters, not from the speed test. */
export interface MeasuredPace {
  minutes: number
  at: number
  real?: boolean
}

/** The audio preferences that the studio writes. */
export interface StudioPrefs {
  engine: string
  /** The studio only ever empties them. */
  defaultVoices: Record<string, never>
  lastProject: string
  measured: Record<string, MeasuredPace>
  /** Words a minute at speed 1, by '<engine>|<voice>|<version>'. */
  voiceRates: Record<string, { wpm: number; at: number }>
}

export interface VoiceServer {
  request(command: Command, onEvent?: (event: WireMessage) => void): Promise<WireMessage>
  /** Ends a command that `request` was given, else the one at work. */
  cancel(command?: Command): void
}

export interface StudioOptions {
  paths: StudioPaths
  prefs: {
    get(key: 'engine' | 'defaultVoices' | 'measured' | 'voiceRates'): unknown
    set(patch: Partial<StudioPrefs>): unknown
  }
  logger: Logger
  /** `query` follows "?action=" of the site's audio endpoint. Status 0 when the site can't be reached. */
  account: { callQ(query: string): Promise<{ status: number; json: unknown }> }
  services: Pick<Services, 'has' | 'voices' | 'speak'>
  textAi: TextAi
  voices: VoiceLibrary
  pack: Pick<VoicePack, 'status' | 'install'>
  /** Null while none can run: no voice pack yet, or the suite is quitting. */
  getEngine: () => VoiceServer | null
  /** Whether a voice model is on this computer, read from the disk. */
  hasModel: (repo: string) => boolean
  fetch: WebOptions['fetch']
  hardware: (options: { modelsDir: string }) => Promise<Partial<Hardware>>
  /** A copy run from source lays `QF_QA_VOICE_HW` over the hardware record. */
  fromSource?: boolean
}

/** The reading window: what the person gathered there, or null when it was closed without any. */
export type OpenReader = (url: string, options: { readOn: boolean }) => Promise<ImportResult | null>
