import { ENGINE_BUILD } from '../catalog/catalog-rules.ts'
import { buildOrder, findEngines, type Machine, type Probe, probe, WRITING } from '../programs/engine-builds.ts'
import type { EngineBuild, EngineCheck } from '../types.ts'

const AGAIN_MS = 60_000
const SLOW_PROBE_MS = 60_000

/** A build that works is kept; one that doesn't is tried again after a minute: the computer may just have been busy. */
export const stillHolds = (check: EngineCheck | null, now = Date.now()): check is EngineCheck =>
  check !== null && (check.works || (check.at !== undefined && now - check.at < AGAIN_MS))

/** The sentence for the log when a version line names a build older than `ENGINE_BUILD`; else ''. */
export function olderEngine(variant: string, versionLine: string) {
  const build = Number((/\bbuild (\d+)/.exec(versionLine) ?? /version:\s*(\d+)/.exec(versionLine))?.[1])
  // An engine built from an archive of its sources does not know its number, and says 0.
  if (!(build > 0 && build < ENGINE_BUILD)) return ''
  return `The writing engine (${variant}) is build ${build}, and the suite needs ${ENGINE_BUILD} or newer: writers may fail to load.`
}

type ProbeBuild = (build: EngineBuild, timeoutMs?: number) => Promise<Probe>

const probeWriting: ProbeBuild = (build, timeoutMs) => probe(WRITING, build, { timeoutMs })

/** Which of the writing engine's builds starts here. */
export async function checkWriting(
  machine: Machine,
  preferGpu: boolean,
  probeBuild: ProbeBuild = probeWriting,
): Promise<{ check: EngineCheck; build: EngineBuild | null }> {
  const builds = findEngines(WRITING, machine)
  const check: EngineCheck = { found: builds.length > 0, works: false, variant: '', detail: '' }
  const tried: string[] = []
  for (const build of buildOrder(builds, preferGpu)) {
    let result = await probeBuild(build)
    // Just after a memory stop, or with a cold disk, even the version takes its time.
    if (result.timedOut) result = await probeBuild(build, SLOW_PROBE_MS)
    const { works, detail } = result
    tried.push(build.variant)
    Object.assign(check, { works, variant: build.variant, detail })
    if (!works) continue
    const older = olderEngine(build.variant, detail)
    return { check: older ? { ...check, older } : check, build }
  }
  return { check: tried.length ? { ...check, tried: tried.join(', '), at: Date.now() } : check, build: null }
}
