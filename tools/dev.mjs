// Starts the suite and builds it again whenever a source changes. A page shows its change at the next reload; the main
// process at the next start.
import { spawn } from 'node:child_process'
import { watch } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { setUp } from './setup.mjs'

await setUp()
const { buildSuite } = await import('./build.mjs')
const at = path => fileURLToPath(new URL(path, import.meta.url))

let building = Promise.resolve()
let timer

async function build() {
  const started = Date.now()
  try {
    await buildSuite({ keepOlder: true })
    console.log(`Built again in ${Date.now() - started} ms.`)
  } catch (error) {
    // The bundler has printed its own.
    if (!error.errors) console.error(error)
  }
}

watch(at('../app/src'), { recursive: true }, (_, name) => {
  if (/\.(test|bench|fixture)\.ts$/.test(name ?? '')) return
  clearTimeout(timer)
  timer = setTimeout(() => (building = building.then(build)), 100)
})

// Ctrl+C reaches the suite too, which quits in its own time.
process.on('SIGINT', () => {})
spawn(process.execPath, [at('start.mjs'), ...process.argv.slice(2)], { stdio: 'inherit' }).on('exit', code =>
  process.exit(code ?? 1),
)
