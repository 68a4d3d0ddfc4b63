import { readdirSync, readFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join, win32 } from 'node:path'
import { escapePattern } from '../../common/text.ts'
import { askTool, type RunTool, runTool } from '../run-tool.ts'
import type { EngineProgram } from './engine-builds.ts'
import { removeFile, workRoot } from './engine-process.ts'

const TOOL_MS = 5_000

/** Whether a Windows image name is the engine's: all that Windows tells of a process without effort. */
function isImage(image: string, exe: string, knownAs: readonly string[]) {
  const name = image.toLowerCase()
  return exe ? name === win32.basename(exe).toLowerCase() : knownAs.some(known => name === `${known}.exe`)
}

/** Whether a command line runs the engine; a program that merely has its name among its arguments does not. */
function isCommand(line: string, exe: string, knownAs: readonly string[]) {
  if (exe) return line === exe || line.startsWith(`${exe} `) || line.startsWith(`"${exe}"`)
  return new RegExp(`(?:^|[/\\\\])(?:${knownAs.map(escapePattern).join('|')})(?:\\.exe)?(?:\\s|$)`, 'i').test(
    commandOf(line),
  )
}

/** The program of a command line, up to its first argument. */
const commandOf = (line: string) => /^\S+/.exec(line)?.[0] ?? ''

async function isEngine(id: number, exe: string, program: EngineProgram, platform: string, run: RunTool) {
  const options = { timeoutMs: TOOL_MS }
  if (platform === 'win32') {
    const list = await askTool(run, 'tasklist', ['/FI', `PID eq ${id}`, '/FO', 'CSV', '/NH'], options)
    const image = /"([^"]*)"/.exec(list)?.[1]
    return image !== undefined && isImage(image, exe, program.knownAs)
  }
  const line = (await askTool(run, 'ps', ['-p', String(id), '-o', 'command='], options)).trim()
  return line !== '' && isCommand(line, exe, program.knownAs)
}

/**
 * Stops an engine that a crashed run of the suite left behind, by its pid file in `dir`. Answers whether there was one.
 * A process id that the system gave to another program meanwhile is left alone.
 */
export async function reapStale(
  dir: string,
  program: EngineProgram,
  {
    platform = process.platform as string,
    run = runTool as RunTool,
    kill = (id: number): unknown => process.kill(id, 'SIGTERM'),
  } = {},
) {
  const file = join(dir, program.pidFile)
  let lines: string[]
  try {
    lines = readFileSync(file, 'utf8').split('\n')
  } catch {
    return false
  }
  removeFile(file)
  const id = Number.parseInt(lines[0]!, 10) || 0
  if (id < 2 || id === process.pid) return false
  if (!(await isEngine(id, lines[1]?.trim() ?? '', program, platform, run))) return false
  try {
    kill(id)
    return true
  } catch {
    return false
  }
}

/** Names of the work folders there now: whatever lies in them, a run that crashed left it. */
export function leftWork(dir: string) {
  try {
    return readdirSync(workRoot(dir))
  } catch {
    return []
  }
}

/** A picture's description is nobody else's business, and outlives no run. */
export const sweepWork = (dir: string, names: readonly string[]) =>
  Promise.allSettled(names.map(name => rm(join(workRoot(dir), name), { recursive: true, force: true, maxRetries: 3 })))
