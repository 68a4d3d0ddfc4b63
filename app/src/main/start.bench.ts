// What stands between a person's click and the shell's first picture, apart by whose work it is:
//   the suite's own: its main process's files loaded and run until the shell page is asked for, on a desktop that does
//     nothing itself. Processor time, so that a busy machine does not count.
//   everything: the built copy on its real desktop, with Node, the desktop's libraries and the browser's start.

import { spawn, spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import { chromium } from 'playwright-core'

const RUNS = 3
const WHOLE_RUNS = 2
const TICK_MS = 10
const root = fileURLToPath(new URL('../../../', import.meta.url))
const program = process.env.QF_START ?? join(root, 'app/out/start.js')

const OWN = `
import { testDesktop } from './app/test/desktop.ts'
const desktop = testDesktop()
const before = process.cpuUsage()
const { startSuite } = await import('./app/src/main/main.ts')
const loaded = process.cpuUsage(before)
const ctx = await startSuite(desktop)
const { user, system } = process.cpuUsage(before)
if (!ctx.views.shell.page.address()) throw new Error('The shell page was not asked for.')
console.log(JSON.stringify({ load: (loaded.user + loaded.system) / 1000, all: (user + system) / 1000 }))
process.exit(0)
`

/** The suite's own files as the build makes them, where they find the packages that they load. */
async function ownWork() {
  const outdir = mkdtempSync(join(root, 'app/out/start-bench-'))
  try {
    await build({
      stdin: { contents: OWN, resolveDir: root, sourcefile: 'own.ts', loader: 'ts' },
      outdir,
      bundle: true,
      platform: 'node',
      target: 'node20',
      format: 'esm',
      packages: 'external',
      splitting: true,
      define: { QF_BUILT: 'true' },
      logLevel: 'error',
    })
    return Array.from({ length: RUNS }, () => {
      const { stdout, stderr } = spawnSync(process.execPath, [join(outdir, 'stdin.js')], { encoding: 'utf8' })
      if (!stdout) throw new Error(stderr)
      return JSON.parse(stdout) as { load: number; all: number }
    })
  } finally {
    rmSync(outdir, { recursive: true, force: true })
  }
}

function workOf(pid: number) {
  const stat = readFileSync(`/proc/${pid}/stat`, 'utf8')
  const fields = stat.slice(stat.lastIndexOf(')') + 2).split(' ')
  return (Number(fields[11]) + Number(fields[12])) * TICK_MS
}

const browser = await chromium.launch({ executablePath: process.env.QF_CHROMIUM || '/usr/bin/chromium' })

async function start() {
  const profile = mkdtempSync(join(tmpdir(), 'start-bench-'))
  const began = performance.now()
  const env = { ...process.env, QF_USER_DATA_DIR: profile, DISPLAY: '', WAYLAND_DISPLAY: '' }
  const suite = spawn(process.execPath, [program], { env, stdio: ['ignore', 'pipe', 'ignore'] })
  const ended = new Promise(resolve => suite.once('exit', resolve))
  const address = await new Promise<string>((resolve, reject) => {
    suite.once('exit', () => reject(new Error('The suite did not start. Is it built?')))
    suite.stdout.on('data', (text: Buffer) => {
      const found = /http:\S+/.exec(text.toString())
      if (found) resolve(found[0])
    })
  })
  const window = await browser.newPage()
  await window.goto(address)
  await window.locator('canvas.painted').first().waitFor()
  const result = { waited: performance.now() - began, work: workOf(suite.pid!) }
  suite.kill()
  await ended
  await window.close()
  rmSync(profile, { recursive: true, force: true, maxRetries: 9, retryDelay: 100 })
  return result
}

const least = <T>(runs: readonly T[], of: (run: T) => number) => Math.round(Math.min(...runs.map(of)))

const own = await ownWork()
console.log(`the suite's own work before its first picture: ${least(own, run => run.all)} ms of processor time`)
console.log(`of which loading its files: ${least(own, run => run.load)} ms`)

const whole: Awaited<ReturnType<typeof start>>[] = []
for (let run = 0; run < WHOLE_RUNS; run++) whole.push(await start())
console.log(
  `the whole main process, Node and its desktop included: ${least(whole, run => run.work)} ms of processor time`,
)
console.log(`from process start to the shell's first picture: ${least(whole, run => run.waited)} ms`)
await browser.close()
