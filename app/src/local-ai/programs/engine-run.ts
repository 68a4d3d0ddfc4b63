// One run of an engine: below the person's own apps, watched by the memory guard, and able to say how it ended.

import { type ChildProcess, spawn } from 'node:child_process'
import { Socket } from 'node:net'
import { wasKilled } from '../computer/gpu.ts'
import { calm, type TripReading, watch } from '../computer/guard.ts'
import type { EngineBuild } from '../types.ts'
import { childEnv, endOf, endProcess, hasEnded, writePid } from './engine-process.ts'

/** Starts an engine as a child process with its output readable; tests put in another. */
export type SpawnEngine = (
  program: string,
  args: readonly string[],
  options: { cwd: string; env: Record<string, string> },
) => ChildProcess

// In a group of its own: a terminal sends Ctrl+C to the whole of the suite's, which asks before it stops any work.
const detached = process.platform !== 'win32'

export const spawnEngine: SpawnEngine = (program, args, options) => {
  const proc = spawn(program, args, { ...options, stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true, detached })
  if (detached && proc.pid) endWithSuite(proc)
  return proc
}

/**
 * A suite that is killed outright can end nothing any more, and its engine would keep gigabytes until the next start. A
 * shell hears of it by the end of its input.
 */
function endWithSuite(proc: ChildProcess) {
  try {
    const guard = spawn('/bin/sh', ['-c', 'read -r _; kill -9 "$0"', String(proc.pid)], {
      stdio: ['pipe', 'ignore', 'ignore'],
      detached,
    })
    guard.on('error', () => {})
    guard.unref()
    if (guard.stdin instanceof Socket) guard.stdin.unref()
    proc.once('exit', () => guard.kill())
  } catch {
    // Without it the next start ends the engine.
  }
}

/**
 * How an engine ended: by itself, by the memory guard, by the system for want of memory, or because the suite asked it
 * to.
 */
export type Ending = 'by itself' | 'tripped' | 'killed' | 'stopped'

export interface EngineLaunch {
  build: EngineBuild
  args: readonly string[]
  /** Working folder. */
  cwd: string
  pidFile: string
  /** What the engine gets beside the few variables of the suite's own environment. */
  env: Readonly<Record<string, string>>
  platform: string
  spawn?: SpawnEngine
}

export interface EngineWatch {
  /** Loaded and waiting for work. */
  idle?: () => boolean
  /** The memory guard killed it. */
  tripped: (reading: TripReading) => void
}

export interface EngineRun {
  readonly proc: ChildProcess
  /** Why the program could not be started, when that shows only later. */
  readonly failure: unknown
  /** Null while it runs undisturbed; one that was told to end may still be on its way out. */
  ending(): Ending | null
  /** Settles once it has ended; one that ignores the wish is killed after `patienceMs`. */
  stop(patienceMs?: number): Promise<void>
  /** Ends one that is stuck: its own fault. */
  giveUp(): void
}

/** An assertion that fails in several threads at once would leave copies of the engine that hang for ever. */
const NO_TRACE = { GGML_NO_BACKTRACE: '1' }

const running = new Set<ChildProcess>()

/** Whoever ends the suite outright leaves it no time to ask. */
process.on('exit', () => {
  for (const proc of running) proc.kill('SIGKILL')
})

/** Throws when the program can't be started. */
export function startEngine(launch: EngineLaunch, on: EngineWatch): EngineRun {
  const { build, args, cwd, pidFile, env, platform } = launch
  const proc = (launch.spawn ?? spawnEngine)(build.exe, args, {
    cwd,
    env: childEnv(build.dir, { ...NO_TRACE, ...env }),
  })
  let failure: unknown = null
  let how: Exclude<Ending, 'killed'> | null = null
  running.add(proc)
  writePid(pidFile, proc, build.exe)
  calm(proc.pid)
  const onTrip = (reading: TripReading) => {
    how ??= 'tripped'
    on.tripped(reading)
  }
  const unwatch = watch(proc, { platform, idle: on.idle, onTrip })
  const over = () => {
    running.delete(proc)
    unwatch()
  }
  proc.once('exit', over)
  proc.on('error', error => {
    // Also told when a running process can't be ended.
    if (proc.pid !== undefined) return
    failure = error
    over()
  })
  return {
    proc,
    get failure() {
      return failure
    },
    ending() {
      if (how || !hasEnded(proc)) return how
      return wasKilled(endOf(proc)) ? 'killed' : 'by itself'
    },
    stop(patienceMs) {
      if (!hasEnded(proc)) how ??= 'stopped'
      return endProcess(proc, patienceMs)
    },
    giveUp() {
      how ??= 'by itself'
      proc.kill('SIGKILL')
    },
  }
}
