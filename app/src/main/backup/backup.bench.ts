// A library of 50,000 files, most of them an audiobook's takes: backed up beside `cp -r`, backed up again, brought back,
// and how long the main thread stands for it. Settings is open all the while.

import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { testContext } from '../../../test/context.ts'
import { backup } from './backup.ts'
import { COPY } from './names.ts'
import { keepSettings } from './settings.ts'

const ROUNDS = 3
const [BOOKS, CHAPTERS, TAKES] = [5, 50, 200]
/** Far less than a spoken sentence, so that the cost of each file counts for more than the disk's speed. */
const take = Buffer.alloc(32 * 1024, 7)

const home = mkdtempSync(join(tmpdir(), 'backup-bench-'))
const projects = join(home, 'projects')
for (let n = 0; n < BOOKS * CHAPTERS; n++) {
  const chapter = join(projects, `book-${n % BOOKS}`, 'audio', `chapter-${n}`)
  mkdirSync(chapter, { recursive: true })
  for (let line = 0; line < TAKES; line++) writeFileSync(join(chapter, `line-${line}.wav`), take)
}

const { ctx } = testContext()
Object.assign(ctx, {
  records: { ROOT: join(ctx.USER_DATA, 'records') },
  audio: { folders: () => ({ projects, voices: join(home, 'voices') }) },
})
backup(ctx)
const drive = join(home, 'drive')
mkdirSync(drive)
keepSettings(ctx.prefs, { folder: drive })

async function timed(name: string, work: () => unknown) {
  execFileSync('sync', ['-f', home])
  const stands = monitorEventLoopDelay({ resolution: 1 })
  const settings = setInterval(() => ctx.backup.busy() && ctx.backup.state(), 700)
  stands.enable()
  const start = performance.now()
  const made = await work()
  const ms = performance.now() - start
  stands.disable()
  clearInterval(settings)
  const longest = made ? `, the main thread stood for ${(stands.max / 1e6).toFixed(0)} ms (50 at most)` : ''
  console.log(`backup ${name}: ${ms.toFixed(0)} ms${longest}`)
  return ms
}

async function run(files: number) {
  const result = await ctx.backup.run()
  if (!result.ok || result.copied !== files) throw new Error(JSON.stringify(result))
  return result
}

const FILES = BOOKS * CHAPTERS * TAKES
await timed('state of 50,000 files', ctx.backup.state)
// The same copy takes twice as long from one minute to the next, so the two take turns and the best of each counts.
let [plain, first] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY]
const copy = join(drive, COPY)
for (let round = 0; round < ROUNDS; round++) {
  rmSync(copy, { recursive: true, force: true })
  plain = Math.min(plain, await timed('cp -r', () => void execFileSync('cp', ['-r', projects, copy])))
  rmSync(copy, { recursive: true })
  first = Math.min(first, await timed('first run', () => run(FILES)))
}
console.log(`backup first run against cp -r: ${(first / plain).toFixed(2)} times (1.5 at most)`)
await timed('second run, nothing changed (2,000 ms at most)', () => run(0))
rmSync(join(projects, 'book-0'), { recursive: true })
await timed('bringing back 10,000 files', () => ctx.api['backup.restore']!(drive))
for (const folder of [home, ctx.USER_DATA]) rmSync(folder, { recursive: true, force: true })
