import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { setUp } from './setup.mjs'

await setUp({ tests: true })
const { tool } = await import('./run.mjs')
const { buildSuite } = await import('./build.mjs')
await import('./check.mjs')
const out = fileURLToPath(new URL('../app/out', import.meta.url))
await buildSuite({ out })
// The pages and whole suites that tests open, which would each be built for every file.
process.env.QF_TESTS_BUILD = out
// Hundreds of small profiles, of workers that end before they could tidy up.
const folder = mkdtempSync(join(tmpdir(), 'qf-tests-'))
process.env.QF_TESTS_FOLDER = folder
process.on('exit', () => {
  try {
    rmSync(folder, { recursive: true, force: true })
  } catch {
    // A program that has just been ended may write there for a moment longer: that fails no test.
  }
})
tool('vitest', 'run', ...process.argv.slice(2))
