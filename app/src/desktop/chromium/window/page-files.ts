import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { ownFile } from '../../../common/places.ts'

const PAGE = 'desktop/chromium/window/page/'
const FONTS = 'shell/fonts/ui/'
const TYPES: Record<string, string> = {
  html: 'text/html; charset=utf-8',
  js: 'text/javascript; charset=utf-8',
  css: 'text/css; charset=utf-8',
  woff2: 'font/woff2',
  map: 'application/json',
}

/** From source there is no built page, so its script and sheet are put together at their first use. */
async function bundled(name: string) {
  const { build } = await import('esbuild')
  const source = ownFile(PAGE + name.replace(/\.js$/, '.ts'))
  const { outputFiles } = await build({
    entryPoints: [source],
    bundle: true,
    write: false,
    format: 'iife',
    target: 'chrome120',
    external: ['*.woff2'],
  })
  return outputFiles[0].contents
}

export function pageFiles() {
  const made = new Map<string, Promise<Uint8Array>>()
  return async (name: string) => {
    const match = /^(?:fonts\/)?[\w-]+\.(\w+)$/.exec(name)
    const type = match && TYPES[match[1]]
    if (!type) return null
    const path = name.startsWith('fonts/') ? ownFile(FONTS + name.slice('fonts/'.length)) : ownFile(PAGE + name)
    const isScript = name === 'index.js' || (name === 'index.css' && existsSync(ownFile(`${PAGE}index.ts`)))
    if (!isScript || (name === 'index.js' && existsSync(path))) {
      return existsSync(path) ? { type, body: await readFile(path) } : null
    }
    let body = made.get(name)
    if (!body) made.set(name, (body = bundled(name)))
    return { type, body: await body }
  }
}
