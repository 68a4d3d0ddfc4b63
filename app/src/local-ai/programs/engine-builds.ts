import { statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { ownFile } from '../../common/places.ts'
import { type RunTool, runTool, type ToolResult } from '../run-tool.ts'
import type { EngineBuild } from '../types.ts'
import { childEnv, exitNote } from './engine-process.ts'
import { ensureExecutable } from './exec-bit.ts'

/** One of the two outside programs that Local AI runs, and how it is told apart from the other. */
export interface EngineProgram {
  what: 'writing' | 'drawing'
  /** File name, without Windows' ending. */
  name: string
  /** Folder that holds its builds. */
  folder: string
  /** In the folder that the engine works in, while it runs. */
  pidFile: string
  /** Programs that a pid file without a program line may mean. */
  knownAs: readonly string[]
  /** Builds by system and processor, best first. */
  variants: Readonly<Record<string, readonly string[]>>
  /** The detail of an engine check, from what `--version` wrote. */
  version: { shown: RegExp; line: RegExp; otherwise: (output: string) => string }
  /** Where `--version` says why it did not start. */
  complaint: (result: ToolResult) => string
}

const PC_VARIANTS = {
  'win32-x64': ['win32-x64-vulkan', 'win32-x64-cpu'],
  'linux-x64': ['linux-x64-vulkan', 'linux-x64-cpu'],
}

export const WRITING: EngineProgram = {
  what: 'writing',
  name: 'llama-server',
  folder: 'llama-engine',
  pidFile: 'text-engine.pid',
  knownAs: ['llama-server'],
  variants: {
    // One program for both Mac processors; the others serve a copy run from source.
    'darwin-arm64': ['darwin-universal', 'darwin-arm64'],
    'darwin-x64': ['darwin-universal', 'darwin-x64'],
    ...PC_VARIANTS,
  },
  version: { shown: /version:\s*\d/, line: /version:.*/, otherwise: () => '' },
  complaint: ({ stdout, stderr }) => `${stdout}\n${stderr}`,
}

export const DRAWING: EngineProgram = {
  what: 'drawing',
  name: 'sd-cli',
  folder: 'sd-engine',
  pidFile: 'engine.pid',
  // Earlier versions drew with the second.
  knownAs: ['sd-cli', 'sd-server'],
  variants: { 'darwin-arm64': ['darwin-arm64'], ...PC_VARIANTS },
  version: {
    shown: /stable-diffusion\.cpp version/i,
    line: /stable-diffusion\.cpp version.*/i,
    otherwise: output => output.trim().split(/\r?\n/)[0] ?? '',
  },
  complaint: ({ stderr }) => stderr,
}

/** Which system and processor the builds are for, and where an installed suite keeps them. */
export interface Machine {
  platform?: string
  arch?: string
  /** The installed suite's resources folder; none in a copy run from source. */
  resourcesDir?: string | null
}

export const variantsFor = (
  program: EngineProgram,
  platform: string = process.platform,
  arch: string = process.arch,
): readonly string[] =>
  Object.hasOwn(program.variants, `${platform}-${arch}`) ? program.variants[`${platform}-${arch}`]! : []

export const exeName = (program: EngineProgram, platform: string = process.platform) =>
  platform === 'win32' ? `${program.name}.exe` : program.name

/**
 * Folders that may hold a program's builds, in the order in which they are searched. A copy run from source has them
 * in `app/vendor`, unless `QF_ENGINES` names another folder.
 */
export function engineRoots(program: EngineProgram, resourcesDir?: string | null) {
  const vendor = ownFile('../vendor')
  const roots = resourcesDir ? [resourcesDir, vendor] : [process.env.QF_ENGINES || vendor]
  return roots.map(root => join(root, program.folder))
}

const isFile = (file: string) => {
  try {
    return statSync(file).isFile()
  } catch {
    return false
  }
}

/** The builds present, best first. */
export function findEngines(program: EngineProgram, { platform, arch, resourcesDir }: Machine = {}): EngineBuild[] {
  const roots = engineRoots(program, resourcesDir)
  return variantsFor(program, platform, arch).flatMap(variant => {
    const exe = roots.map(root => join(root, variant, exeName(program, platform))).find(isFile)
    return exe ? [{ variant, exe, dir: dirname(exe) }] : []
  })
}

export const isCpuBuild = ({ variant }: EngineBuild) => variant.includes('cpu')
export const isVulkanBuild = ({ variant }: EngineBuild) => variant.includes('vulkan')

/** The order in which builds are tried: as found, or those for the processor first. */
export const buildOrder = (builds: readonly EngineBuild[], preferGpu: boolean) =>
  preferGpu ? [...builds] : [...builds.filter(isCpuBuild), ...builds.filter(build => !isCpuBuild(build))]

export interface Probe {
  works: boolean
  /** Its version, or why it did not start. */
  detail: string
  timedOut: boolean
}

const PROBE_MS = 20_000

/** Whether a build starts on this computer. Never rejects. */
export async function probe(
  program: EngineProgram,
  build: EngineBuild,
  { timeoutMs = PROBE_MS, run = runTool as RunTool } = {},
): Promise<Probe> {
  ensureExecutable(build.exe)
  const result = await run(build.exe, ['--version'], { cwd: build.dir, env: childEnv(build.dir), timeoutMs })
  const { failure } = result
  if (failure?.atOnce) return { works: false, detail: failure.message.slice(0, 300), timedOut: false }
  const output = `${result.stdout}\n${result.stderr}`
  const { shown, line, otherwise } = program.version
  if (!failure || shown.test(output))
    return { works: true, detail: (line.exec(output)?.[0] ?? otherwise(output)).trim(), timedOut: false }
  const lines = (program.complaint(result).trim() || failure.message).split(/\r?\n/)
  const detail = lines.slice(-2).join(' ').slice(0, 260) + exitNote(failure)
  return { works: false, detail, timedOut: failure.killed }
}
