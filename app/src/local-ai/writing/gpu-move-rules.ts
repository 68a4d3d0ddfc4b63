import { oneDecimal } from '../units.ts'

/** What one load of the writer put where. */
export interface LoadRecord {
  /** A layer count or the size of a model buffer was read. */
  seen: boolean
  /** -1 when unknown, as is the next. */
  layersOn: number
  layersAll: number
  gpuModelMiB: number
  cpuModelMiB: number
  /** Its other buffers on the card. */
  gpuOtherMiB: number
  /** Of all the context, wherever it lies. */
  kvMiB: number
  /** Working memory of each card: the largest size seen. */
  compute: Map<string, number>
  /** Worked out from what the process holds on the card, not read from its output. */
  inferred: boolean
  /** On the processor because the card had no room. */
  cpuForRoom: boolean
  /** The engine has answered since this load began. */
  ready: boolean
}

export const emptyLoad = (): LoadRecord => ({
  seen: false,
  layersOn: -1,
  layersAll: -1,
  gpuModelMiB: 0,
  cpuModelMiB: 0,
  gpuOtherMiB: 0,
  kvMiB: 0,
  compute: new Map(),
  inferred: false,
  cpuForRoom: false,
  ready: false,
})

/** The least time between two looks. */
export const CHECK_MS = 3 * 60_000
/** No look for so long after a move, and after one that won nothing. */
export const AFTER_MOVE_MS = 10 * 60_000
export const NO_GAIN_MS = 30 * 60_000
/** What the engine leaves free on the card when it fits a writer. */
export const FIT_TARGET_MIB = 1_024
/** For what the estimate misses. */
const SLACK_MIB = 512
/** The least working memory of a load on the card. */
const MIN_COMPUTE_MIB = 1_024
/** The gain asked for is a share of the model, between these two. */
export const BIG_SHARE = 0.25
export const MIN_GAIN_MIB = 768
export const BIG_GAIN_MIB = 3_072
/** Some of every model stays off the card. */
const OFFLOADABLE = 0.95
/** A move that put less than this on the card won nothing. */
export const REAL_GAIN_MIB = 512

const CARD = /^(?:Vulkan|CUDA|ROCm|HIP|SYCL|MUSA|CANN|OpenCL)\d+$/

/** Whether a buffer of this device lies in a graphics card's own memory. */
export const onCard = (device: string) => CARD.test(device)

const LAYERS = /offloaded (\d+)\/(\d+) layers to GPU/
const BUFFER =
  /:\s+(\S+)\s+(model|KV|compute|output|RS|LoRA|layer input|rotation|h_nextn) buffer size\s*(=|is)\s*(\d+(?:\.\d+)?) MiB/

/** Reads one line of the writing engine's output into the record. */
export function readLine(load: LoadRecord, line: string) {
  const [, on, all] = LAYERS.exec(line) ?? []
  if (on !== undefined) return Object.assign(load, { layersOn: Number(on), layersAll: Number(all), seen: true })
  const [, device = '', buffer, sign, size] = BUFFER.exec(line) ?? []
  if (!buffer || (sign === 'is' && buffer !== 'compute')) return load
  const mib = Number(size)
  const card = onCard(device)
  if (buffer === 'model') {
    load[card ? 'gpuModelMiB' : 'cpuModelMiB'] += mib
    load.seen = true
  } else if (buffer === 'compute') {
    // Printed again whenever the engine reserves its working memory again.
    if (card) load.compute.set(device, Math.max(load.compute.get(device) ?? 0, mib))
  } else {
    if (buffer === 'KV') load.kvMiB += mib
    if (card) load.gpuOtherMiB += mib
  }
  return load
}

export const parseLog = (lines: readonly string[]) => lines.reduce(readLine, emptyLoad())

const modelMiB = (load: LoadRecord | null) => (load ? load.gpuModelMiB + load.cpuModelMiB : 0)
const workingMiB = ({ compute }: LoadRecord) => [...compute.values()].reduce((sum, mib) => sum + mib, 0)

/** Whether part of the writer is on the processor. A writer that fits keeps its token table there. */
export function partial(load: LoadRecord | null): load is LoadRecord {
  const model = modelMiB(load)
  if (!load?.seen || model <= 0) return false
  if (load.layersAll > 0 && load.layersOn < load.layersAll) return true
  return load.cpuModelMiB > Math.max(1_024, 0.15 * model)
}

export interface MoveDecision {
  move: boolean
  why: 'unknown' | 'on-card' | 'no-measure' | 'room' | 'little-gain'
  /** The rest is in whole MiB: the model, its weights on the card now and after a reload, the gain and what it takes. */
  modelMiB: number
  gpuMiB: number
  fitsMiB: number
  gainMiB: number
  needMiB: number
}

/** Whether a reload pays. `free`: the card's free memory in MiB while the writer is loaded. */
export function decide(load: LoadRecord | null, free: number | null | undefined): MoveDecision {
  const model = modelMiB(load)
  const stay = (why: MoveDecision['why']): MoveDecision => ({
    move: false,
    why,
    modelMiB: Math.round(model),
    gpuMiB: Math.round(load?.gpuModelMiB ?? 0),
    fitsMiB: 0,
    gainMiB: 0,
    needMiB: 0,
  })
  if (!load?.seen || model <= 0) return stay('unknown')
  if (!partial(load)) return stay('on-card')
  if (typeof free !== 'number' || !Number.isFinite(free) || free < 0) return stay('no-measure')
  const working = workingMiB(load)
  const ours = load.gpuModelMiB + load.gpuOtherMiB + working
  // All of the context moves with the layers.
  const reserve = load.kvMiB + Math.max(working, MIN_COMPUTE_MIB) + FIT_TARGET_MIB + SLACK_MIB
  const fits = Math.max(0, Math.min(free + ours - reserve, OFFLOADABLE * model))
  const need = Math.max(MIN_GAIN_MIB, Math.min(BIG_GAIN_MIB, BIG_SHARE * model))
  const gain = fits - load.gpuModelMiB
  const move = gain >= need
  return {
    ...stay(move ? 'room' : 'little-gain'),
    move,
    fitsMiB: Math.round(fits),
    gainMiB: Math.round(gain),
    needMiB: Math.round(need),
  }
}

export interface IdleFacts {
  state: string
  /** Requests that the writing engine answers. */
  busy: number
  starting: boolean
  /** Requests being written across the suite, and how many of them are the caller's own. */
  writing: number
  own?: number
  drawing: number
  memWait: boolean
  relayBusy: boolean
}

export function idle({ state, busy, starting, writing, own = 0, drawing, memWait, relayBusy }: IdleFacts) {
  if (state !== 'ready' || busy > 0 || starting) return false
  if (writing > own || drawing > 0 || memWait) return false
  return own > 0 || !relayBusy
}

/** When the last look began, and the time before which there is none. */
export interface Timing {
  checkedAt: number
  holdUntil: number
}

export const due = ({ checkedAt, holdUntil }: Timing, now: number) => now - checkedAt >= CHECK_MS && now >= holdUntil

export interface AppliesFacts {
  platform: string
  unified: boolean
  computeMode: string
  gpuBroken: boolean
  /** The chosen build is the Vulkan build. */
  vulkan: boolean
  onGpu: boolean
  cpuForRoom: boolean
}

/** Whether this computer and this load have anything to move. */
export const applies = ({ platform, unified, computeMode, gpuBroken, vulkan, onGpu, cpuForRoom }: AppliesFacts) =>
  platform !== 'darwin' && !unified && computeMode === 'gpu' && !gpuBroken && vulkan && (onGpu || cpuForRoom)

/** A load worked out from what its process holds on the card and the size of the model file, both in MiB. */
export function inferLoad(used: number, file: number): LoadRecord {
  const load = emptyLoad()
  if (!Number.isFinite(used) || used < 0 || !(file > 0)) return load
  const gpuModelMiB = Math.min(file, Math.max(0, used - MIN_COMPUTE_MIB))
  return {
    ...load,
    seen: true,
    inferred: true,
    gpuModelMiB,
    cpuModelMiB: file - gpuModelMiB,
    compute: new Map([['card', Math.min(used, MIN_COMPUTE_MIB)]]),
  }
}

/** MiB in GB, for the log. */
export const inGB = (mib: number) => oneDecimal(mib / 1024)

export function words(load: LoadRecord | null) {
  if (!load?.seen) return 'unknown'
  const layers = load.layersAll > 0 ? `${load.layersOn}/${load.layersAll} layers, ` : ''
  return `${layers}${inGB(load.gpuModelMiB)} of ${inGB(modelMiB(load))} GB`
}

export function moveWords(before: LoadRecord, after: LoadRecord) {
  const counted = before.layersAll > 0 && after.layersAll > 0
  const layers = counted ? `${before.layersOn}/${before.layersAll} -> ${after.layersOn}/${after.layersAll} layers ` : ''
  const model = modelMiB(after) || modelMiB(before)
  return `${layers}(${inGB(before.gpuModelMiB)} -> ${inGB(after.gpuModelMiB)} of ${inGB(model)} GB on the card)`
}
