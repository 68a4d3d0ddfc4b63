import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import type { Browser, Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/browser.ts'
import { shapeAll } from '../../main/covers/glyphs.ts'
import type { QFLetters as Letters } from './letters.ts'
import type { QFTitleArt as TitleArt } from './title-art/index.ts'

declare const QFLetters: typeof Letters
declare const QFTitleArt: typeof TitleArt

let browser: Browser
let page: Page
let script = ''
/** How the main process answers: the shapes, or a failure. */
let answer: (requests: unknown[]) => unknown
let asked: unknown[][] = []

const shapes = (requests: unknown[]) => ({ ok: true, shapes: shapeAll(requests) })

beforeAll(async () => {
  const bundle = await build({
    entryPoints: [fileURLToPath(new URL('letters.ts', import.meta.url))],
    bundle: true,
    write: false,
    format: 'iife',
    target: 'chrome120',
  })
  script = bundle.outputFiles[0]!.text
  browser = await launchBrowser()
})
afterAll(() => browser?.close())

beforeEach(async () => {
  answer = shapes
  asked = []
  page = await browser.newPage()
  await page.exposeFunction('fromMain', (method: string, requests: unknown[]) => {
    asked.push(requests)
    return method === 'covers.shape' ? answer(requests) : null
  })
  await page.setContent('<script>qf = { call: (...args) => fromMain(...args) }</script>')
  await page.addScriptTag({ content: script })
})
afterEach(() => page.close())

test('the first drawing waits for its lettering, the next one shows it', async () => {
  const seen = await page.evaluate(async () => {
    const words = { title: 'Red Winter', author: 'Ada Vane', genre: 'thriller' }
    const design = QFTitleArt.newDesign({ look: 'block', color: '#ff0000' })
    const ctx = new OffscreenCanvas(200, 320).getContext('2d') as unknown as CanvasRenderingContext2D
    const ready = new Promise<void>(done => {
      QFLetters.onReady = done
    })
    const first = [1, 2].map(() => QFLetters.drawOn(ctx, words, design, 200, 320).length)
    const empty = ctx.getImageData(0, 0, 200, 320).data.some(Boolean)
    await ready
    const blocks = QFLetters.drawOn(ctx, words, design, 200, 320)
    const { data } = ctx.getImageData(0, 0, 200, 320)
    const red = data.filter((n, i) => i % 4 === 0 && n > 200 && data[i + 1]! < 60).length
    const known = QFLetters.current(words, design) !== null
    const other = QFLetters.current({ ...words, size: 'square' }, design)
    return { first, empty, blocks, red, known, other }
  })
  expect(seen).toMatchObject({ first: [0, 0], empty: false, known: true, other: null })
  expect(seen.red).toBeGreaterThan(1500)
  expect(asked).toHaveLength(1)
  const author = seen.blocks.find(({ block }) => block.id === 'author')!
  expect(author).toMatchObject({ block: { role: 'author', rotate: 0 }, cx: expect.closeTo(100, 0) })
  expect(author.y1).toBeLessThan(320)
})

test('lettering stays while the editor shows it, and is forgotten soon after', async () => {
  await page.clock.install()
  const words = { title: 'Salt' }
  const design = await page.evaluate(() => QFTitleArt.newDesign({ look: 'block' }))
  const isKept = async (ms: number) => {
    await page.clock.runFor(ms)
    return page.evaluate(({ words, design }) => QFLetters.current(words, design) !== null, { words, design })
  }
  const show = async ({
    words,
    design,
  }: {
    words: { title: string }
    design: Parameters<typeof Letters.prepare>[1]
  }) => {
    QFLetters.onReady = () => {}
    await QFLetters.prepare(words, design)
  }
  await page.evaluate(show, { words, design })
  expect(await isKept(600_000)).toBe(true)
  await page.evaluate(() => {
    QFLetters.onReady = null
  })
  expect([await isKept(20_000), await isKept(20_000)]).toEqual([true, false])
})

test('what was prepared is drawn from pixels, smaller canvases too', async () => {
  const drawn = await page.evaluate(async () => {
    const words = { title: 'Red Winter', author: 'Ada Vane' }
    const design = QFTitleArt.newDesign({ look: 'forged' })
    await QFLetters.prepare(words, design, 400, 640)
    const kinds: string[] = []
    const plain = CanvasRenderingContext2D.prototype.drawImage
    CanvasRenderingContext2D.prototype.drawImage = function (this: unknown, ...args: unknown[]) {
      kinds.push(Object(args[0]).constructor.name)
      return Reflect.apply(plain, this, args)
    }
    for (const width of [400, 100, 800]) {
      const canvas = Object.assign(document.createElement('canvas'), { width, height: 1.6 * width })
      QFLetters.drawOn(canvas.getContext('2d')!, words, design, width, 1.6 * width)
    }
    return kinds
  })
  // Only a canvas larger than what was painted needs the vector picture again.
  expect(drawn).toEqual(['ImageBitmap', 'ImageBitmap', 'HTMLImageElement', 'HTMLCanvasElement'])
})

test('lettering made while the shapes failed is drawn but not kept', async () => {
  let failures = 3
  answer = requests => (failures-- > 0 ? { ok: false, error: 'Something went wrong. Try again.' } : shapes(requests))
  const complete = await page.evaluate(async () => {
    const words = { title: 'Red Winter', author: 'Ada Vane' }
    const design = QFTitleArt.newDesign({ look: 'clean' })
    const parts = []
    for (let i = 0; i < 3; i++) {
      const { complete, boxes } = await QFLetters.prepare(words, design)
      parts.push([complete, boxes.length, QFLetters.current(words, design) !== null])
    }
    return parts
  })
  // Each attempt asks twice: the first fails whole, the second is answered at its second call.
  expect(complete).toEqual([
    [false, 0, false],
    [true, 2, true],
    [true, 2, true],
  ])
  expect(asked).toHaveLength(4)
})

test('every look is a picture that a browser reads, and letters that are missing are named', async () => {
  const seen = await page.evaluate(async () => {
    const words = { title: 'Děti & “Søn”', author: 'Ada <Vane>', series: 'Saga, book 2' }
    const bad: string[] = []
    for (const look of QFTitleArt.LOOK_IDS) {
      const { svg } = await QFLetters.render(words, QFTitleArt.newDesign({ look }), 'square', { scrim: true })
      const parsed = new DOMParser().parseFromString(svg, 'image/svg+xml')
      if (parsed.querySelector('parsererror')) bad.push(look)
    }
    const { notes } = await QFLetters.render(
      { title: 'Děti' },
      QFTitleArt.newDesign({ look: 'clean', titleFont: 'Italiana' }),
    )
    const design = QFTitleArt.newDesign({ look: 'emblem' })
    const spine = await QFLetters.spineImage(words, design, 900.4, 80)
    const none = [await QFLetters.spineImage(words, design, 19, 80), await QFLetters.spineImage(words, null, 900, 80)]
    none.push(await QFLetters.spineImage({ ...words, title: '塩の道' }, design, 900, 80))
    return { bad, notes, none, spine: [spine?.img.naturalWidth, spine?.img.naturalHeight] }
  })
  expect(seen).toEqual({
    bad: [],
    notes: ['Italiana has no “Ě”, so the title is set in Jost.'],
    none: [null, null, null],
    spine: [900, 80],
  })
})
