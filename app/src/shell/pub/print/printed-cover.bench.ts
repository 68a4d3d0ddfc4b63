// The printed cover at full size, from the press on a button to the bytes that are handed over to be saved.

import sharp from 'sharp'
import { type Answers, shellBrowser } from '../../../../test/shell-page.ts'
import { testCovers } from '../../../main/covers/covers.fixture.ts'
import { coverStore } from '../../../main/covers/store.ts'
import { publishForTest } from '../../../main/publish/publish.fixture.ts'
import type { Forge } from '../../lib.ts'
import { answersOf, storedCover } from '../../pages/covers/covers.fixture.ts'

declare const QF: Forge

const covers = testCovers({ painter: false, writer: false })
const cover = await storedCover(covers, {}, [])
const noise = { type: 'gaussian', mean: 90, sigma: 12 } as const
const art = sharp({ create: { width: 832, height: 1248, channels: 3, background: 'teal', noise } })
const facts = { w: 832, h: 1248, prompt: '', seed: -1, model: '', own: true }
coverStore(covers.root, () => {}).addArtwork(cover.id, await art.png().toBuffer(), facts)

const pub = publishForTest()
const { id } = await pub.sampleTitle({
  parts: { cover: `cover:${cover.id}` },
  print: { trim: '6x9', pages: 300, counted: 0 },
  blurb: 'Forty sacks of salt go across the estuary, and forty-one arrive. '.repeat(12),
  ids: { isbnPrint: '9780306406157' },
})
// The pages are counted before each save. Here the first count would mostly be the compiling of its thread's sources.
await pub.ok('pub.pages', id, { look: true })
const browser = await shellBrowser()
const { page } = await browser.open({ ...(pub.ctx.api as Answers), ...answersOf(covers) })
await page.evaluate(id => QF.go({ page: 'publish', id, section: 'print' }), id)
await page.getByText(/^The words on the back are/).waitFor()

function untilHandedOver(button: HTMLElement) {
  const { call } = QF
  const from = performance.now()
  return new Promise<number>(resolve => {
    async function listening(method: string, ...args: unknown[]) {
      if (method !== 'pub.saveBytes') return Reflect.apply(call, QF, [method, ...args])
      QF.call = call
      resolve(performance.now() - from)
      return { ok: false, cancelled: true }
    }
    Object.assign(QF, { call: listening })
    button.click()
  })
}

for (const name of ['Save as PDF', 'PNG']) {
  const times: number[] = []
  for (let n = 0; n < 5; n++)
    times.push(await page.getByRole('button', { name, exact: true }).evaluate(untilHandedOver))
  const [median, longest] = [times.toSorted((a, b) => a - b)[2], Math.max(...times)].map(Math.round)
  console.log(`printed cover at 3900 × 2775, ${name}: median ${median} ms, longest ${longest} ms (limit 2000)`)
}
await browser.end()
await Promise.all([pub.end(), covers.end()])
