// How long a person waits for the shell's first picture, and how much of that is the main process's own work: its
// processor time, loading Node and the suite's files included. Runs the built copy.

import { spawn, spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { chromium } from 'playwright-core'

const RUNS = 3
const TICK_MS = 10
const program = process.env.QF_START ?? fileURLToPath(new URL('../../out/start.js', import.meta.url))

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

const runs: Awaited<ReturnType<typeof start>>[] = []
for (let run = 0; run < RUNS; run++) runs.push(await start())
const least = (of: 'waited' | 'work') => Math.round(Math.min(...runs.map(run => run[of])))
console.log(`from process start to the shell's first picture: ${least('waited')} ms`)
console.log(`the main process's own work until then: ${least('work')} ms`)
const bare = 'const { user, system } = process.cpuUsage(); console.log(Math.round((user + system) / 1000))'
console.log(`of which Node's own start: ${spawnSync(process.execPath, ['-e', bare]).stdout.toString().trim()} ms`)
await browser.close()
