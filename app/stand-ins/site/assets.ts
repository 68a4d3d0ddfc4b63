// The site's style sheets, typeface and scripts. The scripts are bundled when they are first asked for.

import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import type { Answer, Routes } from './http.ts'

const own = (name: string) => fileURLToPath(new URL(`assets/${name}`, import.meta.url))
const fonts = new URL('../../src/shell/fonts/ui/', import.meta.url)

const answer = (type: string, body: string | Uint8Array): Answer => ({
  headers: { 'Content-Type': type, 'Cache-Control': 'max-age=600' },
  body,
})

const scripts = new Map<string, Promise<Uint8Array>>()

function script(name: string) {
  const known = scripts.get(name)
  if (known) return known
  const made = build({ entryPoints: [own(`${name}.ts`)], bundle: true, write: false, format: 'iife' }).then(
    ({ outputFiles }) => outputFiles[0]!.contents,
  )
  scripts.set(name, made)
  return made
}

const face = (family: string, file: string, weight: number) =>
  `@font-face{font-family:${family};font-weight:${weight};src:url(/assets/fonts/${file}-latin-${weight}-normal.woff2) format("woff2");font-display:swap}`

/** The site's own typefaces are not ours to ship: the suite's stand in for them. */
const faces = [
  ...[400, 500, 600, 700].map(weight => face('Inter', 'geist', weight)),
  ...[400, 500].map(weight => face('Newsreader', 'newsreader', weight)),
].join('\n')

export function assets(): Routes {
  return {
    'GET /assets/css/site.css': () => answer('text/css; charset=utf-8', readFileSync(own('site.css'))),
    'GET /assets/css/manga.css': () => answer('text/css; charset=utf-8', readFileSync(own('manga.css'))),
    'GET /assets/css/xm-icons.css': () => answer('text/css; charset=utf-8', faces),
    async 'GET /assets/js/*'({ url }) {
      const name = /^\/assets\/js\/(site|write|manga|manga-support|xm-help-search)\.js$/.exec(url.pathname)?.[1]
      return name ? answer('text/javascript; charset=utf-8', await script(name)) : { status: 404 }
    },
    'GET /assets/fonts/*'({ url }) {
      const name = /^\/assets\/fonts\/((?:geist|newsreader)-latin-\d00-normal\.woff2)$/.exec(url.pathname)?.[1]
      return name ? answer('font/woff2', readFileSync(new URL(name, fonts))) : { status: 404 }
    },
  }
}
