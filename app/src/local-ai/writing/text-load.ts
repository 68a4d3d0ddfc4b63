import { looksLikeGpuCrash } from '../computer/gpu.ts'
import { oneDecimal } from '../units.ts'
import type { Writer } from './text-launch.ts'
import type { CardFailure } from './text-types.ts'

/** Where a load runs: the chosen build, part of the writer on the card, or the processor. */
export interface LoadPlan {
  cpuOnly: boolean
  how: '' | 'layers' | 'cpu'
  /** How the load before failed on the card. Told only when this one succeeds: a broken file fails on both. */
  cardFailure?: CardFailure
  /** The same once more: another program had taken the engine's port in the moment before. */
  again?: true
}

export const PROCESSOR: LoadPlan = { cpuOnly: true, how: 'cpu' }

/** What a writer adds to the memory check to read pictures. */
const VISION_GB = 1
/** The engine itself, beside a writer that lies on the card. */
const ENGINE_GB = 2

/** GB of the computer's own memory that a load takes. `ownCard`: on a graphics card with memory of its own. */
export function loadNeedGB({ memoryGB, systemGB, _mmproj }: Writer, ownCard: boolean) {
  const spill = systemGB && systemGB > 0 && systemGB < memoryGB ? systemGB + 1 : 0
  const need = ownCard ? Math.max(Math.min(memoryGB, ENGINE_GB), spill) : memoryGB
  return oneDecimal(need + (_mmproj ? VISION_GB : 0))
}

/** About half of the writer's layers; the engine caps it at what the model has. */
export const layerGuess = ({ memoryGB }: Pick<Writer, 'memoryGB'>) => Math.max(4, Math.round((memoryGB || 4) * 3))

const NO_ROOM = /unable to allocate|out of memory|failed to allocate|ErrorOutOfDeviceMemory|insufficient memory/i
const PORT_TAKEN = /EADDRINUSE|address already in use|couldn['’]t bind/i
/** The lines that follow this one only say that loading failed. */
const CAUSE = /error loading model.*/

/** The last lines of the engine's output, on one line. */
export const tailOf = (log: readonly string[], lines: number, chars: number) =>
  log.slice(-lines).join(' ').slice(0, chars)

interface Failure {
  plan: LoadPlan
  /** The load put layers on the graphics. */
  gpu: boolean
  vulkan: boolean
  log: readonly string[]
  /** Exit code or signal; null when the engine still ran. */
  code: number | string | null
}

export type AfterFailure =
  | { next: 'layers' }
  | { next: 'cpu' }
  /** The card failed: `detail` says how. */
  | { next: 'cpu'; detail: string }
  | { next: null; sentence: string }

export const lostItsPort = (log: readonly string[]) => log.some(line => PORT_TAKEN.test(line))

/** What follows when the engine did not come up: another way to load the writer, or the sentence that ends it. */
export function afterFailure({ plan, gpu, vulkan, log, code }: Failure): AfterFailure {
  // The line that says why is often not among the last ones.
  const noRoom = log.some(line => NO_ROOM.test(line))
  if (noRoom && gpu) return vulkan && plan.how !== 'layers' ? { next: 'layers' } : { next: 'cpu' }
  if (gpu && vulkan) {
    const word = looksLikeGpuCrash(code, log.join('\n')) ? 'crash' : 'error'
    return { next: 'cpu', detail: `${word} (${code === null ? 'no answer' : `exit ${code}`})` }
  }
  if (noRoom)
    return {
      next: null,
      sentence: 'There is not enough memory to load this writing model. Close other apps, or choose a smaller model.',
    }
  const cause = CAUSE.exec(log.join('\n'))?.[0] ?? tailOf(log, 4, 500)
  return { next: null, sentence: `The writing model could not be loaded.${cause && ` (${cause})`}` }
}
