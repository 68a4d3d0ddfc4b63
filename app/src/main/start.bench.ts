// The suite's own share of its start: its main process's files loaded and run until the shell page is asked for, on a
// desktop that does nothing itself. Processor time, so that a busy machine does not count.

import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'

const RUNS = 3
const root = fileURLToPath(new URL('../../../', import.meta.url))

const OWN = `
import { testDesktop } from './app/test/desktop.ts'
const desktop = testDesktop()
const before = process.cpuUsage()
const { startSuite } = await import('./app/src/main/main.ts')
const ctx = await startSuite(desktop)
const { user, system } = process.cpuUsage(before)
if (!ctx.views.shell.page.address()) throw new Error('The shell page was not asked for.')
console.log((user + system) / 1000)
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
      return Number(stdout)
    })
  } finally {
    rmSync(outdir, { recursive: true, force: true })
  }
}

const least = Math.round(Math.min(...(await ownWork())))
console.log(`the suite's own work before its first picture: ${least} ms of processor time (limit 300)`)
