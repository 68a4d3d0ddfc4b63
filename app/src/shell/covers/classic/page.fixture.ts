// A page with the engine, the title art and the cover typefaces, as the window has them: for tests and measurements.

import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import { launchBrowser } from '../../../../test/browser.ts'
import { shapeAll } from '../../../main/covers/glyphs.ts'

const shell = fileURLToPath(new URL('../../', import.meta.url))
const SOURCE = `
  import './covers/classic/index.ts'
  import './covers/letters.ts'
  import { declareCoverFaces } from './covers/cover-faces.ts'
  declareCoverFaces()`

export async function openPage() {
  const bundle = await build({
    stdin: { contents: SOURCE, resolveDir: shell, loader: 'ts' },
    bundle: true,
    write: false,
    format: 'iife',
    target: 'chrome120',
  })
  const browser = await launchBrowser()
  const page = await browser.newPage()
  await page.route('http://covers.test/**', route => {
    const { pathname } = new URL(route.request().url())
    if (pathname === '/') return route.fulfill({ contentType: 'text/html', body: '<!doctype html>' })
    return route.fulfill({ contentType: 'font/woff2', body: readFileSync(shell + pathname.slice(1)) })
  })
  await page.exposeFunction('fromMain', (_: string, requests: unknown) => ({ ok: true, shapes: shapeAll(requests) }))
  await page.goto('http://covers.test/')
  await page.addScriptTag({ content: 'qf = { call: (...args) => fromMain(...args) }' })
  await page.addScriptTag({ content: bundle.outputFiles[0].text })
  return { page, close: () => browser.close() }
}
