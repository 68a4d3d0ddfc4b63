import { drawn, novel, wordyNovel } from './books.fixture.ts'
import { docx, epub, interior } from './index.ts'

/** From the call to the finished bytes, the thread's own start included. */
async function timed(name: string, make: () => Promise<{ bytes: Uint8Array }>) {
  const started = performance.now()
  const { bytes } = await make()
  console.log(`${name}: ${Math.round(performance.now() - started)} ms`)
  console.log(`${name}, size: ${Math.round(bytes.length / 1024)} KB`)
}

/** The longest the asking thread was held up while a book was laid out. */
async function heldUp(make: () => Promise<unknown>) {
  let longest = 0
  let last = performance.now()
  const timer = setInterval(() => {
    const now = performance.now()
    longest = Math.max(longest, now - last)
    last = now
  }, 1)
  await make()
  clearInterval(timer)
  return Math.round(longest)
}

const book = { ...novel(90_000), cover: await drawn(1600, 2560) }
await timed('e-book of 90,000 words', () => epub(book))
await timed('Word manuscript of 90,000 words', () => docx(book))
await timed('interior of 90,000 words', () => interior(book))
await timed('large print of 90,000 words', () => interior(book, { large: true }))
console.log(`main thread held up by an interior: ${await heldUp(() => interior(book))} ms`)

const wordy = wordyNovel(100_000)
const before = process.cpuUsage()
await timed('interior of 100,000 words, 12,000 of them different', () => interior(wordy))
const { user, system } = process.cpuUsage(before)
console.log(`its processor time, on all threads: ${Math.round((user + system) / 1000)} ms`)
