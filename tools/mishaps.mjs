// Kills the suite at 30 random moments of the whole roads, fills its disk at 10 and backs it up at 10, and looks what is
// left each time. `npm run mishaps -- --kills 5 --fills 0 --copies 0 --road manga --together 1` runs a part.
import { spawnSync } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { setUp } from './setup.mjs'

await setUp({ tests: true })
const script = fileURLToPath(new URL('../app/test/whole/mishaps.ts', import.meta.url))
// With mounts of its own, which go when it ends.
const ownMounts = process.getuid() === 0 ? ['--mount'] : ['--mount', '--map-root-user']
const command = [...ownMounts, process.execPath, '--import', 'tsx', script, ...process.argv.slice(2)]
process.exit(spawnSync('unshare', command, { stdio: 'inherit' }).status ?? 1)
