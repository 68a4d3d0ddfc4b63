// Checks a 10 GB file as after a download and deletes it: how fast, beside the system's own tool, and whether the app
// stays awake.
import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay, performance } from 'node:perf_hooks'
import { eraseFile, roomGivenBack } from './erase-file.ts'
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
  sparse(GB)
  await sha256(file) // Both then read it from memory.
  const theirs = await seconds(() => spawnSync('sha256sum', [file]))
  const ours = await seconds(() => sha256(file))
  console.log(`speed beside sha256sum: ${(theirs / ours).toFixed(2)} times`)

  sparse(10 * GB)
  const delay = monitorEventLoopDelay({ resolution: 10 })
  delay.enable()
  const before = performance.eventLoopUtilization()
  const time = await seconds(() => sha256(file))
  const { active } = performance.eventLoopUtilization(before)
  delay.disable()
  console.log(`checksum of 10 GB: ${(10 / time).toFixed(2)} GB/s`)
  console.log(`longest stop of the main thread meanwhile: ${(delay.max / 1e6).toFixed(1)} ms`)
  // A longer stop than this is a busy computer's: the thread was ready and got no processor.
  console.log(`all that the main thread did meanwhile: ${active.toFixed(1)} ms`)
  console.log(`deleting it holds the main thread for: ${((await seconds(() => eraseFile(file))) * 1000).toFixed(1)} ms`)
  await roomGivenBack()
} finally {
  rmSync(dir, { recursive: true })
}
