import type { Context } from '../../main/context.ts'
import type { TextAi } from '../ai/text-ai.ts'
import type { ReadingWindow } from '../reading-window/reading-window.ts'
import type { Studio } from '../studio/studio.ts'
import type { VoiceEngine } from '../voice/engine.ts'
import type { Services } from '../voice/online/services.ts'
import type { VoicePack } from '../voice/pack/pack.ts'
import type { Abs } from './abs/abs.ts'
import type { AudioAccount } from './account.ts'
import type { Activity } from './activity.ts'
import type { Awake } from './awake.ts'
import type { Folders } from './folders.ts'
import type { Keys } from './keys.ts'
import type { Library } from './library/library.ts'
import type { NarratorChoice } from './narrator/choice.ts'
import type { VoiceModels } from './narrator/models.ts'
import type { SetupQueue } from './narrator/setup-queue.ts'
import type { PageLink } from './page-link.ts'
import type { Prefs } from './prefs.ts'
import type { StudioCounts } from './usage/counts.ts'
import type { Usage } from './usage/usage.ts'

/** The studio and its services: made when something first needs them, and kept for the run. */
export interface Booted {
  readonly studio: Studio
  readonly services: Services
  readonly textAi: TextAi
  readonly library: Library
  readonly activity: Activity
  readonly abs: Abs
  readonly reading: ReadingWindow
  readonly setups: SetupQueue
  /** Null when the counting could not start. */
  readonly counting: { usage: Usage; counts: StudioCounts } | null
}

/** What the host has from its load on. Making it only reads the disk. */
export interface Host {
  readonly ctx: Context
  readonly prefs: Prefs
  readonly keys: Keys
  readonly folders: Folders
  readonly page: PageLink
  readonly account: AudioAccount
  readonly awake: Awake
  readonly pack: VoicePack
  readonly models: VoiceModels
  readonly narrator: NarratorChoice
  /** The narrator's state changed: AI set-up reads it again. */
  aiChanged(): void
  /** The suite's lists of audiobooks are read again in a moment. */
  listsChanged(): void

  booted: Booted | null
  engine: VoiceEngine | null
  /** A quit began; until it is called off, no engine is started. */
  quitting: boolean
  /** The windows are gone: this quit can't be called off any more. */
  leaving: boolean
  /** Tells the person, after the page's next start, that their audiobooks folder can't be used. */
  folderNote: string
}
