import { DRAWING, variantsFor } from '../programs/engine-builds.ts'

interface System {
  platform: string
  arch: string
}

export const isPc = ({ platform, arch }: System) => (platform === 'win32' || platform === 'linux') && arch === 'x64'
export const writesOn = (system: System) => system.platform === 'darwin' || isPc(system)
export const drawsOn = ({ platform, arch }: System) => variantsFor(DRAWING, platform, arch).length > 0

/** Whether Local AI writes, and whether it draws, on the system that the suite runs on. */
export const SUPPORTED = writesOn(process)
export const ART_SUPPORTED = drawsOn(process)
