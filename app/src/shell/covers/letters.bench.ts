// How long one lettering takes from its design to SVG, and a whole cover on a canvas once its lettering is ready.

import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import { chromium } from 'playwright-core'
import { shapeAll } from '../../main/covers/glyphs.ts'
import type { QFLetters as Letters } from './letters.ts'
import { QFTitleArt } from './title-art/index.ts'
import { vectorLettering } from './vector-lettering.ts'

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
const figures = await page.evaluate(
  async ({ words, designs }) => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1600, height: 2560 })
    const ctx = canvas.getContext('2d', { willReadFrequently: true })!
    ctx.fillRect(0, 0, 1600, 2560)
    const figures: { ahead: number; first: number; again: number }[] = []
    for (const design of designs) {
      const marks = [performance.now()]
      await QFLetters.prepare(words, design)
      marks.push(performance.now())
      for (let i = 0; i < 2; i++) {
        ctx.fillRect(0, 0, 1600, 2560)
        QFLetters.drawOn(ctx, words, design, 1600, 2560)
        ctx.getImageData(800, 1280, 1, 1)
        marks.push(performance.now())
      }
      const [start, ready, drawn, again] = marks as [number, number, number, number]
      figures.push({ ahead: ready - start, first: drawn - ready, again: again - drawn })
    }
    return figures
  },
  { words, designs: QFTitleArt.LOOK_IDS.map(look => QFTitleArt.newDesign({ look })) },
)
const figure = (key: keyof (typeof figures)[number]) => median(figures.map(each => each[key]))
console.log(`lettering painted ahead at 1600 × 2560, while the page goes on: ${figure('ahead')} ms`)
console.log(`drawn on a canvas for the first time: ${figure('first')} ms`)
console.log(`the same again: ${figure('again')} ms`)
await browser.close()
