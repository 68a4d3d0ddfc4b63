import { existsSync } from 'node:fs'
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

/** The work itself, with the tables it takes long to make: one line of it would be read before the window opens. */
const WORK = [
  'common/language/heading-words.ts',
  'audio/studio/projects/book.ts',
  'main/book-rules/scan.ts',
  'main/book-check/craft/scan.ts',
]

test('a start reads how a feature is asked, not what does its work', async () => {
  const { metafile } = await build({
    entryPoints: [fileURLToPath(new URL('modules.ts', import.meta.url))],
    bundle: true,
    write: false,
    metafile: true,
    format: 'esm',
    platform: 'node',
    packages: 'external',
    absWorkingDir: fileURLToPath(new URL('..', import.meta.url)),
  })
  const loaded = new Map([['main/modules.ts', '']])
  for (const [file] of loaded)
    for (const { path, kind } of metafile.inputs[file]?.imports ?? [])
      if (kind === 'import-statement' && !loaded.has(path)) loaded.set(path, file)
  expect(loaded.size).toBeGreaterThan(100)
  expect(WORK.filter(file => !existsSync(new URL(`../${file}`, import.meta.url)))).toEqual([])
  expect(WORK.filter(file => loaded.has(file)).map(file => `${loaded.get(file)} > ${file}`)).toEqual([])
})
