// The cover screens in the whole suite: frames while words are dragged, how soon a knob shows, and a home of 200 covers.

import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import sharp from 'sharp'
import { wholeSuite } from '../../../../test/person.ts'
import { coverStore } from '../../../main/covers/store.ts'
import { QFTitleArt } from '../../covers/title-art/index.ts'
import type { Forge } from '../../lib.ts'

declare const QF: Forge

const median = (times: number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)]
const figures = (times: number[]) =>
  `median ${median(times).toFixed(0)} ms, longest ${Math.max(...times).toFixed(0)} ms`

const noisy = (width: number, height: number) =>
  sharp({
    create: { width, height, channels: 3, background: 'teal', noise: { type: 'gaussian', mean: 90, sigma: 12 } },
  })

let newest = ''

async function makeCovers(profile: string) {
  const store = coverStore(join(profile, 'covers'), () => {})
  const thumb = `data:image/jpeg;base64,${(await noisy(260, 416).jpeg({ quality: 84 }).toBuffer()).toString('base64')}`
  const an = QFTitleArt.analyse(await noisy(60, 96).ensureAlpha().raw().toBuffer(), 60, 96)
  const designs = [...QFTitleArt.LOOK_IDS, 'forged'].map(look => ({ ...QFTitleArt.newDesign({ look }), an }))
  for (let n = 0; n < 200; n++) {
    const doc = store.create({ title: 'The Song of the Deep', author: 'Maren Ashford', series: 'Ember, book 2' })
    newest = store.save(doc.id, { ...doc, design: designs[0], designs }, thumb).id
  }
  const facts = { w: 2000, h: 3200, prompt: '', seed: -1, model: '', own: true }
  store.addArtwork(newest, await noisy(2000, 3200).png().toBuffer(), facts)

  const held = monitorEventLoopDelay({ resolution: 1 })
  held.enable()
  await new Promise(resolve => setTimeout(resolve, 50))
  held.reset()
  await store.listInTurns()
  await new Promise(resolve => setTimeout(resolve, 5))
  console.log(
    `200 covers of ${designs.length} letterings listed: held for ${(held.max / 1e6).toFixed(0)} ms (limit 50)`,
  )
}

const suite = await wholeSuite({ signedIn: true, prepare: makeCovers, width: 1440, height: 920 })
const { shell, window } = suite
const page = await suite.frame('shell')

/** From the press on "Book covers" to the frame with its cards' pictures. */
const openHome = () =>
  page.evaluate(async () => {
    QF.go({ page: 'home' })
    await new Promise(resolve => setTimeout(resolve, 500))
    const from = performance.now()
    QF.go({ page: 'covers' })
    while (document.querySelectorAll('.cover-card .worn').length < 10) await new Promise(requestAnimationFrame)
    await new Promise(resolve => setTimeout(resolve))
    return performance.now() - from
  })

/** The time between frames while the pointer carries some words about. */
async function dragFrames(name: RegExp) {
  const { x, y, width, height } = (await shell.getByRole('button', { name }).boundingBox())!
  await window.mouse.move(x + width / 2, y + height / 2)
  await window.mouse.down()
  const frames = page.evaluate(async () => {
    const held = { on: true }
    addEventListener('pointerup', () => (held.on = false), { once: true, capture: true })
    await new Promise(resolve => addEventListener('pointermove', resolve, { once: true }))
    const stamps: number[] = []
    while (held.on) stamps.push(await new Promise(requestAnimationFrame))
    return stamps.slice(1, -1).map((stamp, i) => stamp - stamps[i])
  })
  await window.waitForTimeout(80)
  for (let n = 1; n <= 90; n++) await window.mouse.move(x + width / 2 + 30 * Math.sin(n / 8), y + height / 2 - n)
  await window.mouse.up()
  return frames
}

/** From a press in the panel to the frame in which the cover is drawn with it. */
const knobTime = (name: string) =>
  shell.getByRole('button', { name, exact: true }).evaluate(async (button: HTMLElement) => {
    await new Promise(resolve => setTimeout(resolve, 1500))
    const ctx = document.querySelector<HTMLCanvasElement>('.cover-sheet > canvas')!.getContext('2d')!
    const { drawImage } = ctx
    const seen = new Set<unknown>()
    let drawnAnew = () => {}
    ctx.drawImage = (image: CanvasImageSource, ...rest: unknown[]) => {
      if (!seen.has(image)) drawnAnew()
      seen.add(image)
      Reflect.apply(drawImage, ctx, [image, ...rest])
    }
    const from = performance.now()
    // The press draws the cover as it was, at once; the next picture that is new is the change.
    button.click()
    await new Promise<void>(resolve => (drawnAnew = resolve))
    await new Promise(requestAnimationFrame)
    ctx.drawImage = drawImage
    return performance.now() - from
  })

try {
  const homes: number[] = []
  for (let n = 0; n < 5; n++) homes.push(await openHome())
  console.log(`the home with 200 covers, to its first screen: ${figures(homes)} (limit 300)`)

  await page.evaluate(id => QF.go({ page: 'cover', id }), newest)
  const knobs: number[] = []
  for (const name of ['Silver', 'Ember', 'Middle', 'Ice', 'Top', 'Bottom', 'Gold']) knobs.push(await knobTime(name))
  console.log(`a knob, until it shows: ${figures(knobs)} (limit 100)`)

  const frames = [...(await dragFrames(/^Title: Deep/)), ...(await dragFrames(/^Title: Song/))]
  console.log(`${frames.length} frames while words are dragged: ${figures(frames)} (limit 33 for the longest)`)
} finally {
  await suite.end()
}
