// How long a whole cover takes on a canvas at full size: artwork, shading and lettering of both kinds.

import type { QFTitleArt as TitleArt } from '../title-art/index.ts'
import type { QFCover as Engine } from './index.ts'
import { openPage } from './page.fixture.ts'

declare const QFCover: typeof Engine
declare const QFTitleArt: typeof TitleArt

const { page, close } = await openPage()
const figures = await page.evaluate(async () => {
  const cover = {
    title: 'The Song of the Deep',
    subtitle: 'A novel',
    author: 'Maren Ashford',
    series: 'The Ember Crown, book 2',
    tagline: 'Every crown must burn.',
    genre: 'fantasy',
  }
  const artwork = new OffscreenCanvas(832, 1248)
  const paint = artwork.getContext('2d')!
  for (let i = 0; i < 400; i++) {
    paint.fillStyle = `hsl(${(i * 47) % 360} 60% 40%)`
    paint.fillRect((i * 131) % 832, (i * 97) % 1248, 120, 90)
  }
  const canvas = Object.assign(document.createElement('canvas'), { width: 1600, height: 2560 })
  const ctx = canvas.getContext('2d', { willReadFrequently: true })!
  const designs = QFCover.TEMPLATES.map(({ id }) => QFCover.makeDesign(cover, { choice: { template: id } }))
  const figures: { name: string; ms: number }[] = []
  for (const design of [null, QFTitleArt.newDesign({ look: 'forged' }), ...designs]) {
    await QFCover.ensureFonts(design, cover)
    const times: number[] = []
    for (let i = 0; i < 7; i++) {
      const from = performance.now()
      QFCover.draw(ctx, cover, design, artwork, 1600, 2560)
      ctx.getImageData(800, 1280, 1, 1)
      times.push(performance.now() - from)
    }
    figures.push({ name: design?.name ?? '', ms: times.sort((a, b) => a - b)[3] })
  }
  return figures
})
await close()

const [plain, vector, ...classic] = figures
const sorted = classic.sort((a, b) => a.ms - b.ms)
console.log(`artwork alone at 1600 × 2560: ${plain.ms.toFixed(0)} ms`)
console.log(`whole cover, title art: ${vector.ms.toFixed(0)} ms`)
console.log(`whole cover, classic lettering: ${sorted[7].ms.toFixed(0)} ms`)
console.log(`the slowest, ${sorted[13].name}: ${sorted[13].ms.toFixed(0)} ms`)
