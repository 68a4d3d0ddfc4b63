import type { TripReading } from '../computer/guard.ts'
import type { EngineRun, SpawnEngine } from '../programs/engine-run.ts'
import type { RunTool } from '../run-tool.ts'
import type { EngineRequest, EngineResponse } from './engine-http.ts'
import type { Writer } from './text-launch.ts'

export type WriterState = 'stopped' | 'starting' | 'ready' | 'busy' | 'error'

/** Exit code or signal; null when the engine gave no answer. */
export type EngineEnd = number | string | null

export interface CardFailure {
  kind: 'text'
  model: string
  code: EngineEnd
  detail: string
  tail: string
}

export interface TextEngineEvents {
  state: [{ state: WriterState; model: string; variant: string }]
  /** A load is tried another way. */
  fallback: [{ how: 'layers' | 'cpu'; model: string; layers?: number; why?: 'gpu-error' }]
  /** The memory check refused a load (`refused`), or the memory guard stopped the engine. */
  guard: [
    | { model: string; kind: 'text'; refused: true; availableGB: number; needGB: number }
    | ({ model: string; kind: 'text' } & TripReading),
  ]
  /** The graphics card failed while answering, or at a writer that the processor then loaded. */
  'gpu-failed': [CardFailure]
  /** The engine ended while answering. */
  crashed: [{ model: string; code: EngineEnd; gpu: boolean }]
}

export interface TextEngineOptions {
  platform?: string
  arch?: string
  resourcesDir?: string | null
  /** The folder the engine runs in; model files are named relative to it. */
  modelsDir: string
  /** Where the file of a catalog path lies on disk. */
  resolve?: (rel: string) => string
  /** For the engine's socket; the system's temporary folder when left out. */
  socketDir?: string
  /** Asks Windows who holds a port. */
  run?: RunTool
  spawn?: SpawnEngine
}

/** The loaded engine, as work with it needs it. */
export interface AnsweringEngine {
  readonly run: EngineRun | null
  /** Catalog path of the picture reader loaded with the writer, or ''. */
  readonly mmproj: string
  /** Id of the writer loaded or about to be. */
  readonly writerId: string
  /** The answers in flight, each with the run that writes it; none while the engine is loaded again. */
  readonly aborts: Map<AbortController, EngineRun | null>
  /** Those of them that come whole, not as a stream. */
  readonly whole: Set<AbortController>
  answering(): () => void
  send(path: string, request?: EngineRequest): Promise<EngineResponse>
  auth(): Record<string, string>
  /** Loads the writer again after that run ended by itself. */
  reload(model: Writer, lost: EngineRun): Promise<void>
}
