// Where the models run: one choice for the whole suite, kept in the model store.

import { refusal } from '../../common/result.ts'
import { choices } from '../../local-ai/computer/gpu.ts'
import type { Context } from '../context.ts'
import { words } from './older-names.ts'
import type { AiAnswer, AiOptions } from './types.ts'

const CHOICE = /^(?:auto|cpu|gpu:.{1,160})$/

/** There is a choice only once the computer check has decided about its graphics, which it never does on a Mac. */
export function withCompute({ localAi }: Context, record: AiOptions): AiOptions {
  const decision = localAi?.gpuChoice
  if (!decision) return record
  const offered = choices(decision)
  // A card that is gone stays chosen, for when it is back; until then the automatic choice holds.
  const value = offered.find(choice => choice.value === localAi.store.state.compute)?.value ?? 'auto'
  const compute = { value, choices: offered, mode: decision.mode, notice: words(decision.notice) }
  return { ...record, compute }
}

export async function checkAgain(ctx: Context): Promise<AiAnswer> {
  await ctx.getLocalAi().info(true)
  ctx.ai.changed()
  return { ok: true }
}

export async function setCompute(ctx: Context, given: unknown): Promise<AiAnswer> {
  const value = String(given || 'auto')
  const localAi = ctx.getLocalAi()
  const { gpuChoice, store } = localAi
  if (!gpuChoice || !CHOICE.test(value)) return refusal('That choice isn’t available on this computer.')
  if (!choices(gpuChoice).some(choice => choice.value === value))
    return refusal('That graphics card is no longer there.')
  if (value === store.state.compute) return { ok: true }
  if (localAi.writing > 0 || localAi.drawing > 0) return refusal('The AI is working. Change this once it has finished.')

  store.state.compute = value
  store.save()
  // What is loaded was loaded for the old choice.
  await localAi.text.stop().catch(() => {})
  await localAi.art.stop().catch(() => {})
  await localAi.info(true).catch(() => {})
  ctx.logger.log('info', 'ai', `Local AI runs on: ${value}`)
  ctx.ai.changed()
  return { ok: true }
}
