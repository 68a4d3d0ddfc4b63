import type { Hardware } from '../src/local-ai/types.ts'
import { oneDecimal } from '../src/local-ai/units.ts'

/** A PC as Local AI reads it; without `gpuBudgetGB` it has no graphics card that models can use. */
export const pc = (ramGB: number, more: Partial<Hardware> = {}): Hardware => ({
  platform: 'win32',
  arch: 'x64',
  ramGB,
  cpu: { model: 'Test', cores: 8 },
  gpus: [],
  accel: more.gpuBudgetGB ? 'vulkan' : 'cpu',
  gpuBudgetGB: 0,
  darwinMajor: 0,
  offloadGB: oneDecimal(0.6 * ramGB),
  diskFreeGB: 500,
  appleSilicon: false,
  armEmulated: false,
  ...more,
})

/** A Mac with Apple silicon. */
export const mac = (ramGB = 16, more: Partial<Hardware> = {}) =>
  pc(ramGB, {
    platform: 'darwin',
    arch: 'arm64',
    accel: 'metal',
    gpuBudgetGB: oneDecimal(0.66 * ramGB - 1),
    darwinMajor: 25,
    appleSilicon: true,
    ...more,
  })
