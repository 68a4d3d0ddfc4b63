import { type ChildProcess, spawn } from 'node:child_process'
import { calm, type TripReading, watch } from '../computer/guard.ts'
import { childEnv, endOf, removeFile, spawnProblem, writePid } from '../programs/engine-process.ts'
import type { EngineBuild } from '../types.ts'
import { followOutput, type StepReport } from './draw-output.ts'
import { DrawingError } from './drawing-error.ts'

/** A picture never takes this long: something is stuck. */
const LONGEST_MS = 30 * 60_000
/** For the last lines of an engine that has ended. */
const LAST_WORDS_MS = 1_000

export interface DrawRun {
  build: EngineBuild
  args: readonly string[]
  /** Added to the engine's environment. */
  env: Readonly<Record<string, string>>
  /** The folder that the engine works in. */
  cwd: string
  pidFile: string
  platform: string
  longestMs?: number
  /** Sampling steps, by which the right progress bar is known. */
  steps: number
  /** Gets the engine's lines. */
  log: string[]
  report: StepReport
  /** Told of the process while it runs, and of null once it has ended. */
  holds: (proc: ChildProcess | null) => void
  /** The memory guard killed the engine. */
  onTrip: (reading: TripReading) => void
}

function start({ build, args, env, cwd, platform }: DrawRun): ChildProcess {
  try {
    return spawn(build.exe, args, {
      cwd,
      env: childEnv(build.dir, env),
      stdio: ['ignore', 'pipe', 'pipe'],
      windowsHide: true,
    })
  } catch (cause) {
    throw notStarted(cause, platform)
  }
}

const notStarted = (cause: unknown, platform: string) =>
  new DrawingError(spawnProblem('drawing', cause, platform), { spawnFailed: true, cause })

/** Runs the drawing engine once, to its end. Gives its exit code, or the signal that ended it. */
export async function runDrawing(run: DrawRun): Promise<number | string> {
  const proc = start(run)
  const ended = untilDone(proc, run.platform)
  run.holds(proc)
  writePid(run.pidFile, proc, run.build.exe)
  calm(proc.pid)
  const unwatch = watch(proc, { platform: run.platform, onTrip: run.onTrip })
  const stuck = setTimeout(() => proc.kill('SIGKILL'), run.longestMs ?? LONGEST_MS)
  stuck.unref()
  const reader = followOutput(run.steps, run.log, run.report)
  const readers = [proc.stdout, proc.stderr].map(output => {
    const { read, end } = reader()
    output
      ?.setEncoding('utf8')
      .on('data', read)
      .on('error', () => {})
    return end
  })
  try {
    await ended
    return endOf(proc) ?? 'killed'
  } finally {
    for (const end of readers) end()
    clearTimeout(stuck)
    unwatch()
    removeFile(run.pidFile)
    run.holds(null)
  }
}

/** Settles when the process has ended and its last lines are in; fails when it never started. */
const untilDone = (proc: ChildProcess, platform: string) =>
  new Promise<void>((resolve, reject) => {
    proc.on('error', error => {
      // Also told when a process can't be ended.
      if (proc.pid === undefined) reject(notStarted(error, platform))
    })
    proc.once('close', () => resolve())
    // Something that the engine started may hold its outputs open.
    proc.once('exit', () => setTimeout(resolve, LAST_WORDS_MS).unref())
  })
