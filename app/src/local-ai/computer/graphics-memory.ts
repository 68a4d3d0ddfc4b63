import type { Hardware } from '../types.ts'

/** What decides whose memory a model takes. */
export type Graphics = Pick<Hardware, 'accel' | 'gpuBudgetGB' | 'appleSilicon' | 'sharedGpu'>

/** Taken for granted until the computer was checked: a card with room for every model. */
export const ANY_CARD: Graphics = { accel: 'vulkan', gpuBudgetGB: Number.POSITIVE_INFINITY, appleSilicon: false }

/** Whether models lie in a graphics card's own memory. Built-in graphics and Apple silicon use the computer's. */
export const hasOwnCard = ({ accel, sharedGpu }: Graphics) => accel === 'vulkan' && sharedGpu !== true
