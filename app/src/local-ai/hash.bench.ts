// Checks a 10 GB file as after a download: how fast, beside the system's own tool, and whether the app stays awake.
import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay, performance } from 'node:perf_hooks'
import { setTimeout as wait } from 'node:timers/promises'
import { sha256 } from './hash.ts'
import { GB } from './units.ts'

const dir = mkdtempSync(join(tmpdir(), 'hash-'))
const file = join(dir, 'model.gguf')

function sparse(size: number) {
  writeFileSync(file, 'GGUF')
  truncateSync(file, size)
}

async function seconds(work: () => unknown) {
  const start = performance.now()
  await work()
  return (performance.now() - start) / 1000
}

try {
  sparse(10 * GB)
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  const time = await seconds(() => sha256(file))
  const stop = delay.max
  delay.reset()
  // What other programs on this computer cost the same thread.
  await wait(Math.min(time, 3) * 1000)
  delay.disable()
  console.log(`checksum of 10 GB: ${(10 / time).toFixed(2)} GB/s`)
  console.log(`longest stop of the main thread meanwhile: ${(stop / 1e6).toFixed(1)} ms`)
  console.log(`longest stop with nothing to do: ${(delay.max / 1e6).toFixed(1)} ms`)
  sparse(GB)
  await sha256(file) // Both then read it from memory.
  const theirs = await seconds(() => spawnSync('sha256sum', [file]))
  const ours = await seconds(() => sha256(file))
  console.log(`speed beside sha256sum: ${(theirs / ours).toFixed(2)} times`)
} finally {
  rmSync(dir, { recursive: true })
}
