// The Library with 5,000 things: from the answer to the first picture, and how long each key in Find keeps the page busy.

import { type ShellPage, shellBrowser } from '../../../../test/shell-page.ts'

const KINDS = [
  ['write', 'book'],
  ['manga', 'comic'],
  ['audio', 'audiobook'],
  ['cover', 'cover'],
] as const
const WORDS = 'salt winter lantern road orchard harbour letter paper moth engine river glass crown hollow'.split(' ')
const word = (at: number) => WORDS[at % WORDS.length]

const items = Array.from({ length: 5000 }, (_, at) => {
  const [ws, kind] = KINDS[at % 4]
  const title = `The ${word(at)} ${word(at * 7 + 3)} of ${word(at * 3 + 1)} ${at}`
  const book = kind === 'cover' ? { ws: 'write', id: String(at - 3), title: `Book ${at}` } : null
  return { key: `${ws}:${at}`, ws, kind, id: String(at), title, sub: '24 chapters', updated: at * 1e8, cover: '', book }
})

const median = (values: number[]) => [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)]

/** From the answer's arrival in the page to the frame that shows it. */
async function firstPicture({ page }: ShellPage) {
  await page.evaluate(() => {
    const world = globalThis as unknown as { qf: { call(...of: unknown[]): Promise<unknown> }; took: Promise<number> }
    const { call } = world.qf
    let done: (ms: number) => void
    world.took = new Promise(resolve => (done = resolve))
    world.qf.call = async (...of) => {
      const answer = await call(...of)
      if (of[0] === 'library.all') {
        const from = performance.now()
        setTimeout(() => requestAnimationFrame(() => setTimeout(() => done(performance.now() - from))))
      }
      return answer
    }
  })
  await page.getByRole('button', { name: 'Library', exact: true }).click()
  return page.evaluate(() => (globalThis as unknown as { took: Promise<number> }).took)
}

/** The longest stretch that the page could not answer a key in, while a title is typed with a letter wrong. */
async function typing({ page }: ShellPage) {
  await page.evaluate(() => {
    const world = globalThis as unknown as { busy: number[] }
    world.busy = []
    let last = performance.now()
    const tick = new MessageChannel()
    tick.port1.onmessage = () => {
      const now = performance.now()
      world.busy.push(now - last)
      last = now
      tick.port2.postMessage(0)
    }
    tick.port2.postMessage(0)
  })
  const find = page.getByLabel('Find in your library')
  await find.pressSequentially('lantern orchrad', { delay: 110 })
  await page.waitForTimeout(200)
  // A fast machine counts more of them than a call takes arguments.
  return page.evaluate(() =>
    (globalThis as unknown as { busy: number[] }).busy.reduce((most, one) => Math.max(most, one), 0),
  )
}

async function run() {
  const browser = await shellBrowser()
  const first: number[] = []
  const busy: number[] = []
  for (let round = 0; round < 3; round++) {
    const shell = await browser.open({ 'library.all': () => ({ items, signedIn: true }) })
    first.push(await firstPicture(shell))
    busy.push(await typing(shell))
    await shell.close()
  }
  await browser.end()
  console.log(`Library of 5,000, answer to first picture: ${median(first).toFixed(0)} ms`)
  console.log(`Library of 5,000, longest wait for a key while typing in Find: ${median(busy).toFixed(0)} ms`)
}

run()
