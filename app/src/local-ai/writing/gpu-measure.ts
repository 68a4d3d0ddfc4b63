import { statSync } from 'node:fs'
import { ownFile } from '../../common/places.ts'
import { selfTest } from '../computer/gpu-selftest.ts'
import { findEngines, isVulkanBuild, type Machine, WRITING } from '../programs/engine-builds.ts'
import { childEnv } from '../programs/engine-process.ts'
import { askTool, powerShell, type RunTool, runTool } from '../run-tool.ts'
import type { GraphicsDevice } from '../types.ts'
import { MIB } from '../units.ts'

type Device = Pick<GraphicsDevice, 'index' | 'name'>

/** The wanted device in a fresh listing; its number may have changed, so a name that only one device has also tells. */
export function pickDevice<D extends Device>(devices: readonly D[], wanted?: Device | null): D | null {
  const same = wanted ? devices.filter(({ name }) => name === wanted.name) : devices
  return same.find(({ index }) => index === wanted?.index) ?? (same.length === 1 ? same[0]! : null)
}

/** Free MiB of the chosen card now, by the measure with which the engine fits a writer; null when it can't be read. */
export async function measureFree(machine: Machine, wanted?: Device | null, run: RunTool = runTool) {
  const build = findEngines(WRITING, machine).find(isVulkanBuild)
  if (!build) return null
  const test = await selfTest(build, childEnv(build.dir), { run })
  return test.ok ? (pickDevice(test.devices, wanted)?.freeMiB ?? null) : null
}

/** MiB on the card by process id. */
export function parseComputeApps(text: string) {
  const held = new Map<number, number>()
  for (const [, id, mib] of text.matchAll(/^[ \t]*(\d+)[ \t]*,[ \t]*(\d+)[ \t\r]*$/gm))
    held.set(Number(id), (held.get(Number(id)) ?? 0) + Number(mib))
  return held
}

const COMPUTE_APPS = ['--query-compute-apps=pid,used_memory', '--format=csv,noheader,nounits']

/** MiB that a process holds on an NVIDIA card; null when there is none or it holds nothing. */
export async function nvidiaVram(id: number | undefined, run: RunTool = runTool) {
  if (!id) return null
  const text = await askTool(run, 'nvidia-smi', COMPUTE_APPS, { timeoutMs: 5_000, maxBytes: 256 * 1024 })
  return parseComputeApps(text).get(id) || null
}

/** A file's size in MiB; 0 when it can't be read. */
export function fileMiB(file: string) {
  try {
    return statSync(file).size / MIB
  } catch {
    return 0
  }
}

const DRAWS = /(?:^|[/\\])sd-(?:cli|server)(?:\.exe)?(?:[\s"]|$)/i
const WRITES = /(?:^|[/\\])llama-server(?:\.exe)?(?:[\s"]|$)/i
/** Where the sibling manga app keeps its engines. Anyone else's writer is none of the suite's business. */
const SIBLING = /xandrel[ _-]?manga|[/\\]xm[/\\]vendor[/\\]/i

/** Whether one of these command lines is an engine of a sibling app; the suite's own lie in `ownFolders`. */
export const siblingEngine = (lines: readonly string[], ownFolders: readonly string[]) =>
  lines.some(
    line =>
      !ownFolders.some(folder => folder && line.includes(folder)) &&
      (DRAWS.test(line) || (WRITES.test(line) && SIBLING.test(line))),
  )

const WINDOWS_ENGINES =
  // Without it paths come in the console's own code page.
  '[Console]::OutputEncoding = [Text.Encoding]::UTF8; ' +
  "Get-CimInstance Win32_Process -Filter \"Name='sd-cli.exe' or Name='sd-server.exe' or Name='llama-server.exe'\" | ForEach-Object { $_.CommandLine }"

/** Whether a sibling app's engine runs on this computer. */
export async function otherEngines({ platform = process.platform, resourcesDir }: Machine, run: RunTool = runTool) {
  const lines =
    platform === 'win32'
      ? await askTool(run, 'powershell.exe', powerShell(WINDOWS_ENGINES), { timeoutMs: 8_000 })
      : await askTool(run, 'ps', ['-eo', 'args'], { timeoutMs: 5_000, maxBytes: 4 * MIB })
  return siblingEngine(lines.split(/\r?\n/), [ownFile('..'), resourcesDir ?? ''])
}
