import { hasOwnCard } from '../computer/graphics-memory.ts'
import { floorGB, startShare } from '../computer/memory-floor.ts'
import type { Hardware } from '../types.ts'
import { oneDecimal } from '../units.ts'
import { writerNeedGB } from '../writing/writer-need.ts'
import type { FittedWriter } from './writer-fit.ts'

/** Share of the memory that is free with the system and a browser open. macOS compresses memory: it is not judged. */
export const USUALLY_FREE: Readonly<Record<string, number>> = { win32: 0.35, linux: 0.5 }

function usuallyFree({ platform, ramGB, appleSilicon }: Hardware) {
  const share = Object.hasOwn(USUALLY_FREE, platform) ? USUALLY_FREE[platform]! : 0
  return appleSilicon ? 0 : ramGB * share
}

export interface MemoryTight {
  /** What the writer takes from the computer's memory. */
  needGB: number
  /** What is usually free above the floor that the memory guard keeps. */
  roomGB: number
  besideCard: boolean
}

/** Whether this writer would be refused or stopped on an ordinary day; null when not, or when that isn't judged here. */
export function memoryTight(
  hw: Hardware,
  model: (Pick<FittedWriter, 'memoryGB'> & Partial<Pick<FittedWriter, 'systemGB'>>) | null | undefined,
): MemoryTight | null {
  const freeGB = usuallyFree(hw)
  if (!freeGB || !model) return null
  const needGB = writerNeedGB(hw, model)
  const roomGB = oneDecimal(Math.max(0, freeGB - floorGB(hw.ramGB, hw.platform)))
  return roomGB >= needGB * startShare(hw.platform, 'ok') ? null : { needGB, roomGB, besideCard: hasOwnCard(hw) }
}

export interface MemoryShort {
  ramGB: number
  freeGB: number
  needGB: number
  keepGB: number
}

/** Whether even the smallest writer would usually not be allowed to start. */
export function memoryShort(
  hw: Hardware,
  rows: readonly { model: Pick<FittedWriter, 'memoryGB'> }[],
): MemoryShort | null {
  const usual = usuallyFree(hw)
  const needs = rows.map(({ model }) => writerNeedGB(hw, model)).filter(need => need > 0)
  if (!usual || hasOwnCard(hw) || !needs.length) return null
  const needGB = Math.min(...needs)
  const freeGB = oneDecimal(usual)
  const keepGB = floorGB(hw.ramGB, hw.platform)
  if (freeGB - keepGB >= needGB * startShare(hw.platform, 'ok')) return null
  return { ramGB: Math.round(hw.ramGB), freeGB, needGB: oneDecimal(needGB), keepGB }
}
