import { type Graphics, hasOwnCard } from '../computer/graphics-memory.ts'
import type { ArtModel } from '../types.ts'
import { oneDecimal } from '../units.ts'

type Sized = Pick<ArtModel, 'memoryGB'>

/** The most GB that a model in a graphics card's own memory takes from the computer's. */
const CARD_GB = 3

/** GB that a picture takes from the computer's memory on Apple silicon. */
export const footprintGB = ({ memoryGB }: Partial<Sized>) => Math.max(3, oneDecimal((memoryGB || 6) * 0.4))

/** Whether part of the model has to stay in system memory, beside the graphics card. */
export const needsOffload = ({ appleSilicon, accel, gpuBudgetGB }: Graphics, { memoryGB }: Sized) =>
  !appleSilicon && accel !== 'cpu' && gpuBudgetGB < memoryGB

/**
 * GB of the computer's own memory that one picture takes here: for a wait for room, and for its start. `inSystem`: the
 * card had no room for the model, or failed.
 */
export function pictureNeedGB(graphics: Graphics, model: Sized, inSystem = false) {
  if (graphics.appleSilicon) return footprintGB(model)
  const onCard = hasOwnCard(graphics) && !needsOffload(graphics, model) && !inSystem
  return onCard ? Math.min(model.memoryGB, CARD_GB) : model.memoryGB
}
