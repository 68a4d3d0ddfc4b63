import { clamp } from '../../common/values.ts'
import type { ArtDefaults } from '../types.ts'

/** The sampling methods that the drawing engine knows. */
export const SAMPLERS: readonly string[] = [
  'euler',
  'euler_a',
  'heun',
  'dpm2',
  'dpm++2s_a',
  'dpm++2m',
  'dpm++2mv2',
  'ipndm',
  'ipndm_v',
  'lcm',
  'ddim_trailing',
  'tcd',
  'res_multistep',
  'res_2s',
]

const MEGAPIXEL = 2 ** 20
/** Both sides of a picture are multiples of this. */
const GRID = 64
const SHORTEST = 256

function ratioOf(aspect: unknown) {
  const [, width, height] = /^(\d+(?:\.\d+)?):(\d+(?:\.\d+)?)$/.exec(String(aspect)) ?? []
  const ratio = Number(width) / Number(height)
  return ratio > 0 ? clamp(ratio, 1 / 3, 3) : 1
}

/** The picture's size for an aspect such as '2:3', at about this many megapixels. */
export function sizeFor(aspect: unknown, megapixels?: number) {
  const ratio = ratioOf(aspect)
  const exact = Math.sqrt((clamp(megapixels || 1, 0.25, 1.5) * MEGAPIXEL) / ratio)
  const side = (length: number) => Math.max(SHORTEST, Math.round(length / GRID) * GRID)
  return { width: side(exact * ratio), height: side(exact) }
}

/** The model's steps, guidance and sampler, whatever its entry says. */
export function sampling({ defaults }: { defaults?: Partial<ArtDefaults> }) {
  const { steps, cfg, sampler = '' } = defaults ?? {}
  return {
    steps: clamp(Math.trunc(Number(steps)) || 8, 1, 60),
    cfg: typeof cfg === 'number' && Number.isFinite(cfg) ? clamp(cfg, 0, 20) : 1,
    sampler: SAMPLERS.includes(sampler) ? sampler : 'euler',
  }
}

export interface MemoryPlan {
  /** Apple silicon: the graphics chip uses the computer's memory. */
  unified?: boolean
  /** Drawn on the processor. */
  cpu?: boolean
  /** The model stays in the computer's memory, beside the graphics card. */
  offload?: boolean
  /** A second try, after the first ran out of memory. */
  light?: boolean
}

/**
 * What saves memory for this picture. Weights read in place can be dropped by the system instead of swapped, and the
 * text encoder goes before drawing starts: on a Mac both together more than halve the peak, at the same speed.
 */
export function memoryArgs({ unified, cpu, offload, light }: MemoryPlan) {
  const args = unified
    ? // The longer names of the second are not known to every build.
      ['--mmap', '--fa', '--params-backend', 'te=disk']
    : cpu || offload
      ? ['--mmap']
      : []
  return light ? [...args, '--vae-tiling'] : args
}
