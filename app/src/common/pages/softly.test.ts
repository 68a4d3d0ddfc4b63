import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import { expect, test } from 'vitest'
import { launchBrowser } from '../../../test/browser.ts'

declare const soft: typeof import('./softly.ts')

test('a browser without filters paints as softly', async () => {
  const entryPoints = [fileURLToPath(new URL('softly.ts', import.meta.url))]
  const bundle = await build({ entryPoints, bundle: true, write: false, format: 'iife', globalName: 'soft' })
  const browser = await launchBrowser()
  try {
    const page = await browser.newPage()
    await page.addScriptTag({ content: bundle.outputFiles[0].text })
    const farthest = await page.evaluate(() => {
      const painted = (deviation: number) => {
        const pen = Object.assign(document.createElement('canvas'), { width: 300, height: 150 }).getContext('2d')!
        pen.fillStyle = 'white'
        pen.fillRect(0, 0, 300, 150)
        pen.scale(0.5, 0.5)
        Object.assign(pen, { fillStyle: '#ffcc00', globalAlpha: 0.8 })
        soft.softly(pen, deviation, pen => {
          pen.rotate(0.2)
          pen.fillRect(200, 50, 900, 90)
        })
        return pen.getImageData(0, 0, 300, 150).data
      }
      const deviations = [2, 8.1, 26]
      const filtered = deviations.map(painted)
      Reflect.deleteProperty(CanvasRenderingContext2D.prototype, 'filter')
      return deviations.map((deviation, n) => {
        const now = painted(deviation)
        return filtered[n].reduce((most, part, at) => Math.max(most, Math.abs(part - now[at])), 0)
      })
    })
    expect(Math.max(...farthest)).toBeLessThan(16)
  } finally {
    await browser.close()
  }
})
