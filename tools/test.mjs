import { setUp } from './setup.mjs'

await setUp({ tests: true })
const { tool } = await import('./run.mjs')
const { buildSuite } = await import('./build.mjs')
tool('tsc', '--noEmit')
tool('biome', 'check', '.')
await buildSuite()
tool('vitest', 'run', ...process.argv.slice(2))
