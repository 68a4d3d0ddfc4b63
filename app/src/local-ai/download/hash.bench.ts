// Checks a 10 GB file as after a download and deletes it: how fast, beside the system's own tool, and whether the app
// stays awake.
import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { performance } from 'node:perf_hooks'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { eraseFile, roomGivenBack } from '../store/erase-file.ts'
import { GB } from '../units.ts'
import { sha256 } from './hash.ts'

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

/** Milliseconds that this thread has had a processor, as Linux counts them; 0 elsewhere. */
function worked() {
  try {
    return Number.parseInt(readFileSync('/proc/thread-self/schedstat', 'latin1'), 10) / 1e6
  } catch {
    return 0
  }
}

/** Notes the longest stop of the main thread, and the most that it worked in one go: the rest is a busy computer's doing. */
function watchStops(everyMs = 5) {
  const most = { stop: 0, work: 0 }
  let last = { at: performance.now(), work: worked() }
  const timer = setInterval(() => {
    const now = { at: performance.now(), work: worked() }
    most.stop = Math.max(most.stop, now.at - last.at - everyMs)
    most.work = Math.max(most.work, now.work - last.work)
    last = now
  }, everyMs)
  return () => {
    clearInterval(timer)
    return most
  }
}

try {
  sparse(GB)
  await sha256(file) // Both then read it from memory.
  const theirs = await seconds(() => spawnSync('sha256sum', [file]))
  const ours = await seconds(() => sha256(file))
  console.log(`speed beside sha256sum: ${(theirs / ours).toFixed(2)} times`)

  sparse(10 * GB)
  // What starting from source left in memory is cleared up now, not in the middle of the check.
  setFlagsFromString('--expose-gc')
  runInNewContext('gc')()
  const stops = watchStops()
  const time = await seconds(() => sha256(file))
  const { stop, work } = stops()
  console.log(`checksum of 10 GB: ${(10 / time).toFixed(2)} GB/s`)
  console.log(`longest stop of the main thread meanwhile: ${stop.toFixed(1)} ms`)
  console.log(`most work of the main thread in one go: ${work.toFixed(1)} ms`)
  console.log(`deleting it holds the main thread for: ${((await seconds(() => eraseFile(file))) * 1000).toFixed(1)} ms`)
  await roomGivenBack()
} finally {
  rmSync(dir, { recursive: true })
}
