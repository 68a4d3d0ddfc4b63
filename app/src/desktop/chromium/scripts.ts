import { existsSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type * as Esbuild from 'esbuild'

const bundles = new Map<string, string>()

/**
 * The text of a script that runs beside pages. A built copy has it as one file; from source, where only the `.ts`
 * beside that name is there, it is bundled on the spot.
 */
export function scriptText(file: string) {
  const known = bundles.get(file)
  if (known !== undefined) return known
  const source = file.replace(/\.js$/, '.ts')
  const text = existsSync(file) ? readFileSync(file, 'utf8') : bundle(source)
  // Its line that points to the source map means nothing inside another script.
  const clean = text.replace(/^\/\/# sourceMappingURL=.*$/gm, '')
  bundles.set(file, clean)
  return clean
}

function bundle(source: string) {
  const { buildSync } = createRequire(import.meta.url)('esbuild') as typeof Esbuild
  const { outputFiles } = buildSync({
    entryPoints: [source],
    bundle: true,
    platform: 'browser',
    target: 'chrome120',
    format: 'iife',
    write: false,
    logLevel: 'silent',
  })
  return outputFiles[0].text
}
