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

/** Of all threads, in milliseconds. */
async function processorTime(work: () => Promise<unknown>) {
  const before = process.cpuUsage()
  await work()
  const { user, system } = process.cpuUsage(before)
  return Math.round((user + system) / 1000)
}

const wordy = wordyNovel(100_000)
const name = 'interior of 100,000 words, 12,000 of them different'
const spent = await processorTime(() => timed(name, () => interior(wordy)))
console.log(`its processor time, in a thread that has set a book before: ${spent} ms`)
// Here, so that the reading of TypeScript in a new thread is not counted with it.
const first = await processorTime(async () => (await import('./interior.ts')).interior(wordy))
console.log(`its processor time as the first book, loading included: ${first} ms (limit 3650, aim 2430)`)

const stop = new AbortController()
let stoppedAt = 0
const onProgress = () => {
  stoppedAt = performance.now()
  stop.abort()
}
await interior(wordy, { onProgress }, stop.signal).catch(() => {})
console.log(`from Stop to its end: ${Math.round(performance.now() - stoppedAt)} ms`)
