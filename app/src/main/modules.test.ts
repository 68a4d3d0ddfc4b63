import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import { expect, test } from 'vitest'

/** Each takes longer to load than the whole main process of the suite. */
const HEAVY = /^(sharp|undici|linkedom|mammoth|pdfjs-dist|pdf-lib|fontkit|@pdf-lib\/fontkit|playwright-core)(\/|$)/

test('heavy libraries wait for their first use: `await import()` them', async () => {
  const { metafile } = await build({
    entryPoints: [fileURLToPath(new URL('main.ts', import.meta.url))],
    bundle: true,
    write: false,
    metafile: true,
    splitting: true,
    format: 'esm',
    platform: 'node',
    packages: 'external',
    outdir: 'out',
  })
  const loaded = new Set(['out/main.js'])
  for (const file of loaded)
    for (const { path, kind } of metafile.outputs[file]?.imports ?? [])
      if (kind === 'import-statement') loaded.add(path)
  expect(loaded).toContain('node:fs')
  expect([...loaded].filter(name => HEAVY.test(name))).toEqual([])
})
