import type { ChildProcess } from 'node:child_process'
import { EventEmitter } from 'node:events'
import type { Server } from 'node:http'
import { basename, dirname } from 'node:path'
import { PassThrough } from 'node:stream'
import type { SpawnEngine } from '../../src/local-ai/programs/engine-run.ts'
import { answerTo } from './answers/index.ts'
import { run } from './llama-server.mjs'
import type { Run } from './llama-server.ts'

/** Above every id that a system gives out, so that no real process is meant. */
const NO_PROCESS = 10_000_000

/** An engine that looks like a child process and runs in this one: for tests that start hundreds. */
class Inside extends EventEmitter {
  exitCode: number | null = null
  signalCode: string | null = null
  readonly stdout = new PassThrough()
  readonly stderr = new PassThrough()
  ignoresStop = false
  server: Server | undefined

  constructor(readonly pid: number) {
    super()
  }

  get over() {
    return this.exitCode !== null || this.signalCode !== null
  }

  end(how: number | string) {
    if (this.over) return
    if (typeof how === 'number') this.exitCode = how
    else this.signalCode = how
    this.server?.close()
    this.server?.closeAllConnections()
    this.emit('exit', this.exitCode, this.signalCode)
    this.stdout.end()
    this.stderr.end(() => this.emit('close', this.exitCode, this.signalCode))
  }

  kill(signal = 'SIGTERM') {
    // A process takes a moment to go.
    if (signal !== 'SIGTERM' || !this.ignoresStop) setTimeout(() => this.end(signal), Math.random() * 30)
    return !this.over
  }
}

/** Starts engines inside this process, and notes their runs. */
export function insideEngines() {
  const started: Inside[] = []
  const runs: Run[] = []
  const spawn: SpawnEngine = (program, args, { cwd, env }) => {
    const child = new Inside(NO_PROCESS + started.length)
    const beside = started.filter(({ over }) => !over).length
    runs.push({ pid: child.pid, variant: basename(dirname(program)), args: [...args], env, beside })
    started.push(child)
    // A program takes a moment to start.
    setTimeout(() => {
      if (child.over) return
      child.server = run({
        program,
        args,
        env,
        cwd,
        print: line => child.over || child.stderr.write(`${line}\n`),
        end: how => child.end(how),
        answer: answerTo,
        ignoreStop: () => {
          child.ignoresStop = true
        },
      })
      child.server?.on('error', () => child.end(1))
    }, 5)
    return child as unknown as ChildProcess
  }
  return { spawn, runs, running: () => started.filter(({ over }) => !over).length }
}
