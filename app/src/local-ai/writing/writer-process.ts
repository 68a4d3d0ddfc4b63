import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { calm, type TripReading, watch } from '../computer/guard.ts'
import { childEnv, hasEnded, writePid } from '../programs/engine-process.ts'
import type { EngineBuild } from '../types.ts'

/** Starts the engine as a child process with its output readable; tests put in another. */
export type SpawnEngine = (
  program: string,
  args: readonly string[],
  options: { cwd: string; env: Record<string, string> },
) => ChildProcess

export const spawnEngine: SpawnEngine = (program, args, options) =>
  spawn(program, args, { ...options, stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true })

export interface WriterLaunch {
  build: EngineBuild
  args: readonly string[]
  /** Working folder. */
  dir: string
  pidFile: string
  /** What the engine gets beside the few variables of the suite's own environment. */
  env: Readonly<Record<string, string>>
  platform: string
  spawn: SpawnEngine
}

export interface WriterWatch {
  /** Loaded and waiting for work. */
  idle: () => boolean
  /** The memory guard stopped it. */
  tripped: (reading: TripReading) => void
  ended: () => void
  /** A piece of its output. */
  wrote: (piece: string) => void
}

export interface WriterProcess {
  proc: ChildProcess
  /** Why the program could not be started, when that shows only later. */
  failure: unknown
}

/** Starts the writing engine, below the person's own apps and watched by the memory guard. Throws when it can't start. */
export function startWriter(launch: WriterLaunch, on: WriterWatch): WriterProcess {
  const { build, args, dir, pidFile, env, platform } = launch
  const proc = launch.spawn(build.exe, args, { cwd: dir, env: childEnv(build.dir, env) })
  const running: WriterProcess = { proc, failure: null }
  writePid(pidFile, proc, build.exe)
  calm(proc.pid)
  const unwatch = watch(proc, { platform, idle: on.idle, onTrip: on.tripped })
  proc.on('error', error => {
    // Also told when a running process can't be ended.
    if (proc.pid !== undefined) return
    running.failure = error
    unwatch()
  })
  proc.once('exit', () => {
    unwatch()
    on.ended()
  })
  for (const output of [proc.stdout, proc.stderr]) {
    output?.setEncoding('utf8')
    output?.on('data', on.wrote)
    output?.on('error', () => {})
  }
  return running
}

const LAST_WORDS_MS = 1_000

/** Waits for what an engine wrote just before it ended. */
export async function lastWords({ proc, failure }: WriterProcess) {
  if (failure || !hasEnded(proc) || (proc.stdout?.closed && proc.stderr?.closed)) return
  await once(proc, 'close', { signal: AbortSignal.timeout(LAST_WORDS_MS) }).catch(() => {})
}

const LINES = 80
const LINE_CHARS = 400

/** Adds a piece of output to the last lines that are kept; the engine's key never enters them. */
export function keepLines(log: string[], piece: string, key: string) {
  const lines = piece.split(/\r?\n/).filter(line => line.trim())
  log.push(...lines.map(line => line.replaceAll(key, '…').slice(0, LINE_CHARS)))
  log.splice(0, Math.max(0, log.length - LINES))
}
