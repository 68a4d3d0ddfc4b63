import { type Graphics, hasOwnCard } from '../computer/graphics-memory.ts'
import type { WriterModel } from '../types.ts'
import { oneDecimal } from '../units.ts'

/** What a writer adds to read pictures. */
const VISION_GB = 1
/** The engine itself, beside a writer that lies on the card. */
const ENGINE_GB = 2

interface Sized extends Pick<WriterModel, 'memoryGB'> {
  /** GB of `memoryGB` that don't fit on the graphics card. */
  systemGB?: number
  /** Catalog path of its picture reader, when a picture is to be read. */
  _mmproj?: string
}

/** GB of the computer's own memory that a writer takes here: for its rating, for a wait for room, and for its start. */
export function writerNeedGB(graphics: Graphics, { memoryGB, systemGB = 0, _mmproj }: Sized) {
  const spill = systemGB > 0 && systemGB < memoryGB ? systemGB + 1 : 0
  const need = hasOwnCard(graphics) ? Math.max(Math.min(memoryGB, ENGINE_GB), spill) : memoryGB
  return oneDecimal(need + (_mmproj ? VISION_GB : 0))
}
