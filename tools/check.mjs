import { setUp } from './setup.mjs'

await setUp()
const { tool } = await import('./run.mjs')
tool('tsc', '--noEmit')
tool('biome', 'check', '.')
tool('tsx', 'tools/arrows.mjs')
tool('tsx', 'tools/notices.mjs', '--check')
