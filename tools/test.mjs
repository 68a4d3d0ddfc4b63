import { setUp } from './setup.mjs'

await setUp({ tests: true })
const { tool } = await import('./run.mjs')
const { buildSuite } = await import('./build.mjs')
await import('./check.mjs')
await buildSuite()
tool('vitest', 'run', ...process.argv.slice(2))
