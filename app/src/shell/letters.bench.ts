// How long one lettering takes from its design to SVG, and a whole cover on a canvas once its lettering is ready.

import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import { chromium } from 'playwright-core'
import { shapeAll } from '../main/glyphs.ts'
import { type QFLetters as Letters, vectorLettering } from './letters.ts'
import { QFTitleArt } from './title-art/index.ts'

declare const QFLetters: typeof Letters

const words = {
  title: 'The Song of the Deep',
  author: 'Maren Ashford',
  series: 'The Ember Crown, book 2',
  genre: 'fantasy',
}
const median = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length / 2)]!.toFixed(1)

const letters = vectorLettering(async requests => ({ ok: true, shapes: shapeAll(requests) }))
const all: number[] = []
let slowest = { look: '', ms: 0 }
for (const look of QFTitleArt.LOOK_IDS) {
  const design = QFTitleArt.newDesign({ look })
  const times: number[] = []
  for (let i = 0; i < 15; i++) {
    const from = performance.now()
    await letters.render(words, design, 'ebook')
    times.push(performance.now() - from)
  }
  const ms = Number(median(times))
  all.push(ms)
  if (ms > slowest.ms) slowest = { look, ms }
}
console.log(`compose and write one lettering: ${median(all)} ms`)
console.log(`the slowest look, ${slowest.look}: ${slowest.ms} ms`)

const bundle = await build({
  entryPoints: [fileURLToPath(new URL('letters.ts', import.meta.url))],
  bundle: true,
  write: false,
  format: 'iife',
})
const browser = await chromium.launch({ executablePath: process.env.QF_CHROMIUM || '/usr/bin/chromium' })
const page = await browser.newPage()
await page.exposeFunction('fromMain', (_: string, requests: unknown) => ({ ok: true, shapes: shapeAll(requests) }))
await page.setContent('<script>qf = { call: (...args) => fromMain(...args) }</script>')
await page.addScriptTag({ content: bundle.outputFiles[0]!.text })
const design = QFTitleArt.newDesign({ look: 'emblem' })
const [first, again] = await page.evaluate(
  async ({ words, design }) => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1600, height: 2560 })
    const ctx = canvas.getContext('2d', { willReadFrequently: true })!
    await QFLetters.prepare(words, design)
    const times: number[] = []
    for (let i = 0; i < 8; i++) {
      const from = performance.now()
      ctx.fillRect(0, 0, 1600, 2560)
      QFLetters.drawOn(ctx, words, design, 1600, 2560)
      ctx.getImageData(800, 1280, 1, 1)
      times.push(performance.now() - from)
    }
    return [times[0]!, times.slice(1).sort((a, b) => a - b)[3]!]
  },
  { words, design },
)
console.log(`lettering on a canvas of 1600 × 2560, painted for the first time: ${first!.toFixed(0)} ms`)
console.log(`the same again: ${again!.toFixed(0)} ms`)
await browser.close()
