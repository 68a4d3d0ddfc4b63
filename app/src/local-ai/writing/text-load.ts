import { looksLikeGpuCrash } from '../computer/gpu.ts'
import type { Writer } from './text-launch.ts'
import type { CardFailure } from './text-types.ts'

/** A load that failed on the card. It is the card's fault when the processor succeeds: a broken file fails on both. */
interface FailedOnCard {
  report: CardFailure
  /** It crashed, which a broken file hardly does. */
  crash: boolean
  /** The person's sentence, should the processor not be tried. */
  sentence: string
}

/** Where a load runs: the chosen build, part of the writer on the card, or the processor. */
export interface LoadPlan {
  cpuOnly: boolean
  how: '' | 'layers' | 'cpu'
  /** How the load before failed on the card. */
  cardFailure?: FailedOnCard
  /** The same once more: another program had taken the engine's port in the moment before. */
  again?: true
}

export const PROCESSOR: LoadPlan = { cpuOnly: true, how: 'cpu' }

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
  | ({ next: 'cpu'; detail: string } & Omit<FailedOnCard, 'report'>)
  /** `cause`: the engine's own words, for the log. */
  | { next: null; sentence: string; cause: string }

export const lostItsPort = (log: readonly string[]) => log.some(line => PORT_TAKEN.test(line))

const NO_MEMORY = 'There is not enough memory to load this writing model. Close other apps, or choose a smaller model.'
const WHY: readonly (readonly [RegExp, string])[] = [
  [NO_ROOM, NO_MEMORY],
  [
    /corrupted or incomplete|within the file bounds|(?:invalid|bad|wrong) magic|failed to read|end of file/i,
    'This writer’s file is damaged. Remove the writer in AI set-up, then download it again.',
  ],
  [
    /unknown (?:model architecture|pre-tokenizer|tokenizer)|unsupported/i,
    'The writing engine can’t read this kind of model. Choose another writer in AI set-up.',
  ],
]
const NOT_LOADED = 'The writing model could not be loaded. Details are in Help › Show Log Folder.'

/** What follows when the engine did not come up: another way to load the writer, or the sentence that ends it. */
export function afterFailure({ plan, gpu, vulkan, log, code }: Failure): AfterFailure {
  const said = log.join('\n')
  // The line that says why is often not among the last ones.
  const noRoom = NO_ROOM.test(said)
  if (noRoom && gpu) return vulkan && plan.how !== 'layers' ? { next: 'layers' } : { next: 'cpu' }
  const sentence = WHY.find(([sign]) => sign.test(said))?.[1] ?? NOT_LOADED
  if (gpu && vulkan) {
    const crashed = looksLikeGpuCrash(code, said)
    const detail = `${crashed ? 'crash' : 'error'} (${code === null ? 'no answer' : `exit ${code}`})`
    return { next: 'cpu', detail, crash: crashed || code === null, sentence }
  }
  return { next: null, sentence, cause: CAUSE.exec(said)?.[0] ?? tailOf(log, 4, 500) }
}
