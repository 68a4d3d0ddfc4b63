// Starts the suite from source, with stand-ins for the outside world; with --real, only for the maker's services.
import { setUp } from './setup.mjs'

await setUp()
const { buildSuite } = await import('./build.mjs')
const { tool } = await import('./run.mjs')
await buildSuite()
tool(
  'tsx',
  'app/stand-ins/site/run.ts',
  process.execPath,
  '--enable-source-maps',
  'app/out/start.js',
  ...process.argv.slice(2),
)
