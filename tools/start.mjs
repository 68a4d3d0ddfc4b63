// Starts the suite from source, with stand-ins for the outside world; with --real, only for the maker's services.
import { setUp } from './setup.mjs'

await setUp()
const { buildSuite } = await import('./build.mjs')
const { tool } = await import('./run.mjs')
await buildSuite()
// Ctrl+C reaches the suite too, which quits in its own time: the terminal is the person's again when it has.
process.on('SIGINT', () => {})
tool(
  'tsx',
  'app/stand-ins/site/run.ts',
  process.execPath,
  '--enable-source-maps',
  'app/out/start.js',
  ...process.argv.slice(2),
)
