import { existsSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type * as Esbuild from 'esbuild'

const bundles = new Map<string, string>()

/**
 * The text of a script that runs beside pages. A built copy has it as one file; from source, where only the `.ts`
 * beside that name is there, it is bundled on the spot.
 */
export function scriptText(file: string) {
  const text = existsSync(file) ? readFileSync(file, 'utf8') : (bundles.get(file) ?? bundle(file))
  // Its line that points to the source map means nothing inside another script.
  return text.replace(/^\/\/# sourceMappingURL=.*$/gm, '')
}

function bundle(file: string) {
  const { buildSync } = createRequire(import.meta.url)('esbuild') as typeof Esbuild
  const { outputFiles } = buildSync({
    entryPoints: [file.replace(/\.js$/, '.ts')],
    bundle: true,
    platform: 'browser',
    target: 'chrome120',
    format: 'iife',
    write: false,
    logLevel: 'silent',
  })
  bundles.set(file, outputFiles[0].text)
  return outputFiles[0].text
}
