import { cpSync, mkdirSync, mkdtempSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'esbuild'

const shell = join(import.meta.dirname, '../../shell')

/** The panel's page bundled as the suite's build does, in a folder laid out like the built suite. */
export async function builtPanel() {
  const root = mkdtempSync(join(tmpdir(), 'reader-panel-'))
  const folder = join(root, 'audio/reader')
  mkdirSync(join(root, 'shell'))
  symlinkSync(join(shell, 'fonts'), join(root, 'shell/fonts'))
  await build({
    entryPoints: ['index.ts', 'index.css', 'bridge.ts'].map(name => join(import.meta.dirname, name)),
    outdir: folder,
    bundle: true,
    target: 'chrome120',
    format: 'iife',
    external: ['*.woff2'],
    logLevel: 'error',
  })
  cpSync(join(import.meta.dirname, 'index.html'), join(folder, 'index.html'))
  return root
}
