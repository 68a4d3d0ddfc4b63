// What the one Local AI is made of. The files of this room are plain functions over it.

import type { EventEmitter } from 'node:events'
import type { ArtRow } from '../choice/art.ts'
import type { WriterRow } from '../choice/writers.ts'
import type { Computer } from '../computer/hardware.ts'
import type { Downloader } from '../download/downloader.ts'
import type { Engine } from '../drawing/draw-engine.ts'
import type { SpawnEngine } from '../programs/engine-run.ts'
import type { Store } from '../store/store.ts'
import type { Catalog, GraphicsDecision, Hardware, HttpFetch, Log, ModelKind, SelfTest } from '../types.ts'
import type { TextEngine } from '../writing/text-engine.ts'
import type { Writer } from '../writing/text-launch.ts'
import type { ComputerCheck, LocalAiEvents, MemoryWait, OwnView } from './types.ts'

/** One of the maker's older apps, whose downloaded models are used here too. */
export interface SiblingApp {
  /** Its data folders, the latest name first. */
  folders: readonly string[]
  label: string
}

/** Where the published list is fetched, and whose signature it must carry. The signature lies at `url` + ".sig". */
export interface ListSource {
  url: string
  /** Ed25519, base64. */
  publicKey: string
}

export interface LocalAiOptions {
  /** The `local-models` folder; made at once. */
  home: string
  /** The system's application-data folder; without it no older app is found. */
  appData?: string
  logger?: { log: Log }
  /** Takes names and secrets out of an engine's lines before they go into a `problem`. */
  scrub?: (text: string) => string
  /** Without it nothing is fetched. */
  fetch?: HttpFetch
  siblings?: readonly SiblingApp[]
  /** Where an installed suite keeps the engines' builds. */
  resourcesDir?: string | null
  /** The Mac App Store build. */
  storeBuild?: boolean
  /** Whether the person has said that they are an adult. Left out: they haven't. */
  isAdult?: () => boolean
  /** Left out: the maker's own. */
  publishedList?: ListSource
  /** Tests put in another computer, and another way to start the writing engine. */
  platform?: string
  arch?: string
  computer?: Partial<Computer>
  spawn?: SpawnEngine
}

export interface WritingSpeed {
  /** Tokens a second. */
  tps: number
  /** Answers counted. */
  n: number
  at: number
}

/** What the last look at the person's own files found. */
export type OwnLook = Pick<Extract<OwnView, { available: true }>, 'folders' | 'missing' | 'skipped'>

/** One who has the writer, or waits for it. */
export interface Borrower {
  readonly turn: number
  readonly writer: Writer
  /** Null once it has the writer. */
  lend: (() => void) | null
}

/** Times are `Date.now()`. */
export interface Fields {
  readonly home: string
  readonly appData: string
  readonly storeBuild: boolean
  readonly isAdult: () => boolean
  readonly machine: { platform: string; arch: string; resourcesDir: string | null }
  readonly computer: Partial<Computer>
  readonly logger: { log: Log }
  readonly scrub: (text: string) => string
  readonly fetch: HttpFetch | null
  readonly publishedList: ListSource | null
  readonly store: Store
  readonly dl: Downloader
  readonly text: TextEngine
  readonly art: Engine

  catalog: Catalog
  ownView: OwnLook
  ownAt: number
  /** Null until the file was read. */
  speedSeen: Map<string, WritingSpeed> | null

  /** The computer as it was read, before the graphics decision. */
  found: Hardware | null
  hw: ComputerCheck | null
  /** 0 makes the next check run. */
  hwAt: number
  checking: Promise<void> | null
  gpuTest: SelfTest | null
  gpuChoice: GraphicsDecision | null
  /** How the graphics card failed during a run, or ''. */
  gpuBroken: string
  rated: WriterRow[]
  artRated: ArtRow[]

  writing: number
  drawing: number
  /** Those who have the writer and those who wait for it, in the order of asking. */
  readonly borrowers: Borrower[]
  lastWarm: number
  drawQueue: Promise<unknown>
  cpuLine: Promise<void>
  cpuHolder: ModelKind | ''
  relayBusy: (() => boolean) | null
  beforeTextLoad: (() => Promise<unknown>) | null

  memWait: MemoryWait | null
  /** The writer's last memory refusal or stop. */
  lastGuard: { availableGB: number; at: number } | null
  /** After a shortage, until `endShortage`: a writer reads less at once, or another answers for the chosen one. */
  contextCap: { id: string; ctx: number; memoryGB: number } | null
  writerCap: { from: string; to: string } | null

  /** Fires when the shutdown begins. */
  readonly closing: AbortController
}

export type State = Fields & EventEmitter<LocalAiEvents>

export const log = (ai: State, level: Parameters<Log>[0], message: string, extra?: object) =>
  ai.logger.log(level, 'local-ai', message, extra)

/** Tells a listener whose failure is its own affair. */
export function tell<News>(listener: ((news: News) => unknown) | undefined, news: News) {
  try {
    listener?.(news)
  } catch {}
}
