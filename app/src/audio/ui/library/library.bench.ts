// Prepare with 1,000 chapters and the Library with 500 books: from the host's answer to the picture that shows it.

import type { AudioApi } from '../../host/table.ts'
import { type AudioPage, audioBrowser } from '../page.fixture.ts'

const ROUNDS = 5
const PROSE = 'The fog came in off the marsh, and Osric counted the carts again. There had been ten of them at dawn. '

const median = (values: number[]) => [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)].toFixed(0)

/** In ms, from the arrival in the page of the answer that `act` brings about. */
async function toPicture(it: AudioPage, method: keyof AudioApi, act: () => Promise<unknown>) {
  await it.page.evaluate(wanted => {
    const { call } = xa
    const took = new Promise(resolve => {
      const timed: typeof call = (name, ...args) =>
        call(name, ...args).finally(() => {
          if (name !== wanted) return
          const from = performance.now()
          xa.call = call
          setTimeout(() => requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - from))))
        })
      xa.call = timed
    })
    Object.assign(globalThis, { took })
  }, method)
  await act()
  return it.page.evaluate<number>('took')
}

const browser = await audioBrowser()
const it = await browser.open()
await it.audio.sampleBook()
const [book] = await it.audio.call('project.list')
const progress = { lines: 300, done: 120, flagged: 12 }
const books = Array.from({ length: 500 }, (_, n) => ({ ...book, id: `b${n}`, title: `The Salt Road ${n}`, progress }))
const text = Array.from({ length: 1000 }, (_, n) => `# Chapter ${n + 1}\n\n${PROSE.repeat(5)}`).join('\n\n')

const times = { library: [] as number[], prepare: [] as number[], tick: [] as number[] }
for (let round = 0; round < ROUNDS; round++) {
  // Prepare asks for the books too, and the browser's driver takes longer to hand 500 over than Prepare to draw.
  it.answer('project.list', null)
  times.prepare.push(await toPicture(it, 'import.draft', () => it.send('start', { text })))
  const last = it.page.locator('[aria-label="Record Chapter 1000"]')
  times.tick.push(await toPicture(it, 'import.edit', () => last.click()))
  it.answer('project.list', () => books)
  times.library.push(await toPicture(it, 'project.list', () => it.go('library')))
}
await it.close()
await browser.end()

console.log(`Prepare with 1,000 chapters, answer to first picture: ${median(times.prepare)} ms (limit 200)`)
console.log(`Prepare with 1,000 chapters, a tick's answer to its picture: ${median(times.tick)} ms`)
console.log(`Library with 500 books, answer to first picture: ${median(times.library)} ms (limit 200)`)
