import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { hasEnded } from '../programs/engine-process.ts'
import type { EngineRun } from '../programs/engine-run.ts'

const LAST_WORDS_MS = 1_000

/** Waits for what an engine wrote just before it ended. */
export async function lastWords({ proc, failure }: EngineRun) {
  if (failure || !hasEnded(proc) || (proc.stdout?.closed && proc.stderr?.closed)) return
  await once(proc, 'close', { signal: AbortSignal.timeout(LAST_WORDS_MS) }).catch(() => {})
}

const LINES = 80
const LINE_CHARS = 400

/** Keeps the last lines that the engine writes; its key never enters them. */
export function keepOutput({ stdout, stderr }: ChildProcess, log: string[], key: string) {
  function keep(piece: string) {
    const lines = piece.split(/\r?\n/).filter(line => line.trim())
    log.push(...lines.map(line => line.replaceAll(key, '…').slice(0, LINE_CHARS)))
    log.splice(0, Math.max(0, log.length - LINES))
  }
  for (const output of [stdout, stderr]) {
    output?.setEncoding('utf8')
    output?.on('data', keep)
    output?.on('error', () => {})
  }
}
