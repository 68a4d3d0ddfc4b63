import type { Fit, Hardware, ModelEntry, Rating } from '../types.ts'
import { gb, oneDecimal } from '../units.ts'

/** What the rules read of a model. */
export type RatedModel = Pick<ModelEntry, 'memoryGB' | 'recommendedGB' | 'speed' | 'moe'>

/** A large model wants 16 GB and 8 cores, a small one 8 GB and 4; computers report a little less than they have. */
export function cpuCanDraw({ armEmulated, ramGB, cpu }: Hardware, { memoryGB }: Pick<ModelEntry, 'memoryGB'>) {
  if (armEmulated) return false
  return memoryGB <= SMALL_GB ? ramGB >= 7.5 && cpu.cores >= 4 : ramGB >= 15 && cpu.cores >= 8
}

/** A picture model that needs no more than this draws on the processor in a minute or two. */
const SMALL_GB = 3

const withDiskNote = ({ diskFreeGB }: Hardware, fit: Fit, note: string, sizeGB: number) =>
  fit !== 'no' && diskFreeGB > 0 && diskFreeGB < sizeGB + 1
    ? `${note} Free up disk space first: it needs ${sizeGB} GB and ${diskFreeGB} GB is free.`
    : note

const graphicsName = ({ appleSilicon }: Hardware) => (appleSilicon ? 'your Mac’s graphics' : 'your graphics card')

/** How well this computer draws with a picture model. `sizeBytes` is its download. */
export function rate(hw: Hardware, model: RatedModel, sizeBytes: number): Rating & { onCpu: boolean } {
  const sizeGB = gb(sizeBytes)
  const { fit, note, onCpu = false } = drawing(hw, model)
  return { fit, note: withDiskNote(hw, fit, note, sizeGB), sizeGB, onCpu }
}

function drawing(hw: Hardware, model: RatedModel): { fit: Fit; note: string; onCpu?: boolean } {
  const { gpuBudgetGB, offloadGB, ramGB, appleSilicon } = hw
  const need = model.memoryGB
  const chosen = hw.compute?.why === 'setting'
  if (gpuBudgetGB >= model.recommendedGB)
    return { fit: 'great', note: `Runs fully on ${graphicsName(hw)} with room to spare.` }
  if (gpuBudgetGB >= need)
    return { fit: 'good', note: `Fits on ${graphicsName(hw)}. Close other big apps while drawing.` }
  if (!appleSilicon && gpuBudgetGB >= 0.5 * need && offloadGB >= need)
    return {
      fit: 'slow',
      note: 'Your graphics card has less memory than it needs, so part of it runs from system memory. Expect about a minute a panel.',
    }
  if (hw.accel === 'cpu' && offloadGB >= need && model.speed === 'fast') {
    if (cpuCanDraw(hw, model)) {
      const why = chosen
        ? 'Runs on the processor, as chosen in AI set-up.'
        : 'No graphics card it can use, so it runs on the processor.'
      const time = need <= SMALL_GB ? '1–3 minutes' : '5–15 minutes'
      return { fit: 'slow', note: `${why} Expect ${time} a panel.`, onCpu: true }
    }
    return {
      fit: 'no',
      note: chosen
        ? 'On the processor (chosen in AI set-up) this computer would take over 20 minutes a panel. Choose Automatic there to draw on the graphics card.'
        : `Without a graphics card it can use, this computer (${ramGB} GB, ${hw.cpu.cores || '?'} cores) would take over 20 minutes a panel. Drawing needs a graphics card, or 16 GB and 8 cores for the processor (8 GB and 4 cores for the small TansyMix model).`,
    }
  }
  if (chosen)
    return {
      fit: 'no',
      note: `Needs about ${need} GB of graphics memory, and Local AI is set to the processor in AI set-up. Choose Automatic there to use the graphics card.`,
    }
  if (appleSilicon)
    return { fit: 'no', note: `Needs about ${need} GB of memory; this computer has ${ramGB} GB in all.` }
  const has = gpuBudgetGB > 0 ? `${gpuBudgetGB} GB` : 'no graphics card it can use'
  return { fit: 'no', note: `Needs about ${need} GB of graphics memory; this computer has ${has}.` }
}

/** How well this computer runs a writer. `sizeBytes` is its download. */
export function rateText(hw: Hardware, model: RatedModel, sizeBytes: number): Rating {
  const sizeGB = gb(sizeBytes)
  const { fit, note } = writing(hw, model)
  return { fit, note: withDiskNote(hw, fit, note, sizeGB), sizeGB }
}

function writing(hw: Hardware, model: RatedModel): { fit: Fit; note: string } {
  const { gpuBudgetGB, armEmulated, appleSilicon } = hw
  const need = model.memoryGB
  if (gpuBudgetGB >= model.recommendedGB)
    return { fit: 'great', note: `Runs fully on ${graphicsName(hw)} with room to spare.` }
  if (gpuBudgetGB >= need)
    return { fit: 'good', note: `Fits on ${graphicsName(hw)}. Close other big apps while it writes.` }
  if (appleSilicon)
    return {
      fit: 'no',
      note: `Needs about ${need} GB of memory for writing; this computer has ${gpuBudgetGB} GB to spare for it.`,
    }

  /** What a writer on the processor may take. */
  const cpuGB = oneDecimal(0.5 * hw.ramGB)
  if (model.moe && !hw.sharedGpu && gpuBudgetGB >= 6 && gpuBudgetGB + cpuGB >= 1.15 * need)
    return {
      fit: 'good',
      note: 'Runs on your graphics card with part of it in system memory, and still writes quickly. Close other big apps while it writes.',
    }
  if (model.moe && hw.accel === 'cpu' && !armEmulated && cpuGB >= need && hw.cpu.cores >= 8)
    return {
      fit: 'good',
      note: 'Runs on the processor. Only part of it works on each word, so it still writes at a fair pace; a chapter takes a few minutes.',
    }
  if (need <= 4 && cpuGB >= model.recommendedGB)
    return armEmulated
      ? {
          fit: 'slow',
          note: 'Runs on the processor through Windows’ x64 emulation: fine for short ideas, slow for whole chapters.',
        }
      : {
          fit: 'good',
          note: 'Runs on the processor. Fine for ideas and dialogue; a chapter takes several minutes.',
        }
  if (cpuGB >= need)
    return { fit: 'slow', note: 'Runs on the processor, a few words a second. A smaller writer is quicker here.' }
  return {
    fit: 'no',
    note: `Needs about ${need} GB of memory for writing; this computer has ${Math.max(gpuBudgetGB, cpuGB)} GB.`,
  }
}

/** A model as it was rated; callers carry what else they like. */
export interface RatedRow {
  model: Pick<ModelEntry, 'kind' | 'suggest' | 'content' | 'rank' | 'speed' | 'memoryGB'>
  fit: Fit
  onCpu?: boolean
}

interface BundleOptions {
  artOk?: boolean
  textOk?: boolean
  /** The writer shares its memory with drawing. */
  unified?: boolean
}

/** The picture model and the writer to suggest, from models rated on this computer. */
export function recommendBundle<Row extends RatedRow>(rated: readonly Row[], options: BundleOptions = {}) {
  const { artOk = true, textOk = true, unified = false } = options
  const offered = rated
    .filter(({ model }) => model.suggest !== false)
    .sort((a, b) => (a.model.rank || 50) - (b.model.rank || 50))
  const art = offered.filter(({ model }) => model.kind !== 'text')
  // An uncensored writer is the person's own choice.
  const text = offered.filter(({ model }) => model.kind === 'text' && model.content !== 'uncensored')
  const either: Fit[] = ['great', 'good']
  return {
    art: artOk ? (best(art, either) ?? smallestSlow(art)) : null,
    // One that runs comfortably beats a better one that only fits, where drawing needs the same memory.
    text: textOk
      ? ((unified ? (best(text, ['great']) ?? best(text, ['good'])) : best(text, either)) ?? smallestSlow(text))
      : null,
  }
}

/** The first quick model with one of these fits, else the first one. */
function best<Row extends RatedRow>(rows: readonly Row[], fits: readonly Fit[]) {
  const fitting = rows.filter(({ fit }) => fits.includes(fit))
  return fitting.find(({ model }) => model.speed !== 'slow') ?? fitting[0]
}

const smallestSlow = <Row extends RatedRow>(rows: readonly Row[]): Row | null =>
  rows
    .filter(({ fit, onCpu, model }) => fit === 'slow' && !(onCpu && model.memoryGB > SMALL_GB))
    .sort((a, b) => a.model.memoryGB - b.model.memoryGB)[0] ?? null
