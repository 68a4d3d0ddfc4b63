// What this computer is, where the engines run on it, and whether their builds start.

import { UNKNOWN } from '../choice/art.ts'
import { applyDecision, decide, SELFTEST_MS, selfTest } from '../computer/gpu.ts'
import { inspect, overall, overallText } from '../computer/hardware.ts'
import { findEngines, isVulkanBuild, WRITING } from '../programs/engine-builds.ts'
import { childEnv } from '../programs/engine-process.ts'
import { type RunTool, runTool } from '../run-tool.ts'
import type { EngineCheck, Hardware } from '../types.ts'
import { rate } from './ratings.ts'
import { log, type State } from './service-parts.ts'
import { drawsOn, isPc, writesOn } from './supported.ts'
import type { ComputerCheck } from './types.ts'
import { rescanOwn } from './working-catalog.ts'

const CHECK_LASTS_MS = 10 * 60_000
const DETAIL_CHARS = 300
const NOT_FOUND: EngineCheck = { found: false, works: false, variant: '', detail: '' }
const NOT_SUPPORTED =
  'Local AI runs on macOS, Windows and Linux computers with a 64-bit Intel or AMD processor, or Apple silicon.'

/** Of a computer that was not looked at, and can't write for these reasons. */
export const blankCheck = ({ machine: { platform, arch } }: State, reasons: string[] = []): ComputerCheck => ({
  hw: { ...UNKNOWN, platform, arch },
  textEngine: NOT_FOUND,
  overallText: { ok: false, reasons },
})

async function gpuSelfTest(ai: State) {
  const build = findEngines(WRITING, ai.machine).find(isVulkanBuild)
  const env = build ? childEnv(build.dir) : {}
  // A driver that hangs must not outlast the suite.
  const { signal } = ai.closing
  const run: RunTool = (program, args, options) => runTool(program, args, { ...options, signal })
  let test = await selfTest(build, env, { run })
  if (test.timedOut) test = await selfTest(build, env, { run, timeoutMs: 2 * SELFTEST_MS })
  if (!test.ok && !signal.aborted)
    log(ai, 'warn', `The graphics self-test failed: ${test.detail.slice(0, DETAIL_CHARS)}`)
  return test
}

/** Null where there is nothing to decide. */
async function decideGraphics(ai: State, hw: Hardware, force: boolean) {
  if (!isPc(ai.machine) || hw.armEmulated) return null
  if (force) ai.gpuBroken = ''
  if (force || !ai.gpuTest) ai.gpuTest = await gpuSelfTest(ai)
  return decide(hw, ai.gpuTest, ai.store.state.compute, ai.gpuBroken)
}

async function checkBuild(ai: State, what: 'writing' | 'drawing', hw: Hardware) {
  const check = await (what === 'writing' ? ai.text : ai.art).check(hw.accel !== 'cpu')
  if (check.found && !check.works)
    log(ai, 'error', `The ${what} engine could not start (${check.variant}): ${check.detail.slice(0, DETAIL_CHARS)}`)
  if (check.older) log(ai, 'warn', check.older)
  return check
}

async function look(ai: State, force: boolean) {
  const { store, text, art, machine, computer } = ai
  const found = await inspect({ ...machine, computer, modelsDir: store.folderAvailable() ? store.root : ai.home })
  const decision = await decideGraphics(ai, found, force)
  if (ai.closing.signal.aborted) return
  const decidedWith = ai.gpuBroken
  ai.gpuChoice = decision
  for (const engine of [text, art]) {
    engine.useCompute(decision)
    if (force) engine.probed = null
  }
  const hw = applyDecision({ ...found, store: ai.storeBuild ? 'mas' : 'direct' }, decision)
  const textEngine = await checkBuild(ai, 'writing', hw)
  const artEngine = drawsOn(machine) ? await checkBuild(ai, 'drawing', hw) : NOT_FOUND
  text.unified = hw.appleSilicon || hw.sharedGpu === true
  ai.hw = { hw, textEngine, overallText: overallText(hw, textEngine), artEngine, overall: overall(hw, artEngine) }
  // The card may have failed meanwhile.
  ai.hwAt = ai.gpuBroken === decidedWith ? Date.now() : 0
  rate(ai)
}

/** Checks when forced, or when the last check is old. Callers share a check under way; a forced one comes after it. */
export async function checkComputer(ai: State, force = false) {
  rescanOwn(ai, force)
  if (!writesOn(ai.machine)) {
    ai.hw = blankCheck(ai, [NOT_SUPPORTED])
    return
  }
  if (!force && ai.hw && Date.now() - ai.hwAt < CHECK_LASTS_MS) return
  if (!force && ai.checking) return ai.checking
  const begin = () => look(ai, force)
  const check = ai.checking ? ai.checking.then(begin, begin) : begin()
  ai.checking = check
  try {
    await check
  } finally {
    if (ai.checking === check) ai.checking = null
  }
}
