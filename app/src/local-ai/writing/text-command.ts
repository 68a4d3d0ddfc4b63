import { relative } from 'node:path'
import { NO_DEVICE, simulated } from '../computer/gpu.ts'
import { isVulkanBuild } from '../programs/engine-builds.ts'
import type { EngineBuild } from '../types.ts'
import { textArgs, type Writer } from './text-launch.ts'
import type { TextEngineOptions } from './text-types.ts'

interface Launch {
  build: EngineBuild
  /** The load puts layers on the graphics. */
  gpu: boolean
  port: number
  socketPath: string
  /** Layers to put on the graphics card, where the engine does not fit them itself. */
  layers: number | null
  key: string
  /** The graphics decision's variables. */
  device: Readonly<Record<string, string>>
}

/** The arguments and the variables of one launch. */
export function commandOf(
  model: Writer,
  { build, gpu, port, socketPath, layers, key, device }: Launch,
  { platform, modelsDir, resolve }: TextEngineOptions,
) {
  const vulkan = isVulkanBuild(build)
  const args = textArgs('.', model, port, gpu, {
    platform,
    socket: socketPath,
    layers,
    noDevice: vulkan && !gpu,
    mmproj: model._mmproj,
    // On Windows, folder names outside the system's code page break absolute paths.
    resolve: resolve && (rel => relative(modelsDir, resolve(rel)) || '.'),
  })
  // Unknown to the engine, which fails as it would with a failing card.
  if (vulkan && gpu && simulated('gpu-crash')) args.push('--xt-simulated-gpu-crash')
  const seen = gpu ? device : NO_DEVICE
  return { args, env: { ...(vulkan && seen), LLAMA_API_KEY: key } }
}
