// All that the AI set-up pages show of models and of this computer, from what is known now.

import { homedir } from 'node:os'
import { pictureWords, recommend as recommendArt } from '../choice/art.ts'
import { recommend, verdict } from '../choice/writers.ts'
import { real } from '../own-models/own-models.ts'
import type { DecisionReason, Hardware } from '../types.ts'
import { cleanupOffer } from './choosing.ts'
import { blankCheck } from './computer-check.ts'
import { activeArtId, activeId, isArtReady, isReady } from './in-use.ts'
import type { State } from './service-parts.ts'
import { drawsOn, writesOn } from './supported.ts'
import type { ArtView, ModelView, OwnView } from './types.ts'
import { adoptShared, sharedFrom } from './working-catalog.ts'

const SEE_BELOW = ', not in use: see below'
const WHY_NOT_USED: Partial<Record<DecisionReason, string>> = {
  setting: ', not used: AI set-up is set to the processor',
  broken: SEE_BELOW,
  'selftest-crash': SEE_BELOW,
  'selftest-timeout': SEE_BELOW,
}

const cardsOf = ({ gpus }: Hardware) => gpus.filter(gpu => !gpu.integrated && !gpu.unified)

function cardNames(hw: Hardware) {
  const names = cardsOf(hw).map(({ name, vramGB }) => (vramGB ? `${name} (${vramGB} GB)` : name))
  return names.join(', ') || (hw.appleSilicon ? 'Apple silicon' : '')
}

function summaryOf(hw: Hardware, why: DecisionReason = 'none') {
  if (!hw.ramGB) return ''
  const memory = `${hw.ramGB} GB memory`
  if (hw.appleSilicon) return `Apple silicon Mac, ${memory}`
  const [card] = cardsOf(hw).sort((a, b) => b.vramGB - a.vramGB)
  const note = hw.accel === 'vulkan' ? '' : WHY_NOT_USED[why]
  if (!card?.vramGB || note === undefined) return `${memory}, no graphics card the AI can use`
  return `${memory}, ${card.name} (${card.vramGB} GB${note})`
}

/** A rated row as a page gets it: without the catalog entry, and with what may have changed since it was rated. */
const shown = <Row extends { id: string; model: unknown }>(
  ai: State,
  { model, ...row }: Row,
  ready: typeof isReady,
) => ({
  ...row,
  installed: ready(ai, row.id),
  sharedFrom: sharedFrom(ai, row.id),
})

function whyNoArt(ai: State) {
  if (!drawsOn(ai.machine))
    return 'Drawing on this computer needs a Mac with Apple silicon, or a 64-bit Windows or Linux computer.'
  const overall = ai.hw?.overall
  return overall?.ok ? '' : pictureWords(overall?.reasons[0]) || 'This computer can’t draw pictures.'
}

export function artView(ai: State): ArtView {
  const best = recommendArt(ai.artRated, ai.hw)
  const whyNot = whyNoArt(ai)
  const noneFits = !best && ai.artRated.every(({ fit }) => fit === 'no')
  return {
    ok: !whyNot,
    note: whyNot || (noneFits ? 'None of the art models fits this computer’s memory.' : ''),
    recommended: best?.id ?? '',
    models: ai.artRated.map(row => shown(ai, row, isArtReady)),
    active: activeArtId(ai),
  }
}

function ownView({ storeBuild, store, ownView }: State): OwnView {
  if (storeBuild) return { available: false }
  const { files, dirs } = store.state.own
  return { available: true, files: [...files], dirs: [...dirs], ...ownView }
}

export function view(ai: State): ModelView {
  adoptShared(ai)
  const check = ai.hw ?? blankCheck(ai)
  const { hw } = check
  const best = recommend(ai.rated, hw)
  const home = homedir()
  return {
    supported: writesOn(ai.machine),
    computer: {
      ramGB: hw.ramGB,
      cpu: hw.cpu.model,
      cores: hw.cpu.cores,
      gpu: cardNames(hw),
      accel: hw.accel,
      appleSilicon: hw.appleSilicon,
      diskFreeGB: hw.diskFreeGB,
      summary: summaryOf(hw, ai.gpuChoice?.why),
    },
    engineOk: check.textEngine.works,
    verdict: verdict(check, ai.rated, best),
    recommended: best?.id ?? '',
    writers: ai.rated.map(row => shown(ai, row, isReady)),
    active: activeId(ai),
    jobs: ai.dl.list(),
    modelsDir: ai.store.root,
    art: artView(ai),
    own: ownView(ai),
    home,
    homeReal: real(home),
    cleanup: cleanupOffer(ai),
  }
}
