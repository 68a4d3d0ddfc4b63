// A book of 200 chapters: from the press to its picture, and the page's longest frame while it records.

import type { ProjectTab } from '../frame/page-state.ts'
import { audioBrowser } from '../page.fixture.ts'

const ROUNDS = 5
const CHAPTERS = 200
const WATCH_MS = 4000
const PROSE = 'The fog came in off the marsh, and Osric counted the carts again. There had been ten of them at dawn. '

const median = (values: number[]) => [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)].toFixed(0)

const browser = await audioBrowser()
const it = await browser.open()
const { call } = it.audio
const chapter = (n: number) => `# Chapter ${n + 1}\n\n${`${PROSE.repeat(5)}\n\n`.repeat(20)}`
const text = Array.from({ length: CHAPTERS }, (_, n) => chapter(n)).join('')
const { id } = await call('import.create', (await call('import.draft', { kind: 'paste', text })).draftId)

/** In ms, with the studio's share. */
const opening = () =>
  it.inPage(async (A, id) => {
    const frame = () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
    const from = performance.now()
    A.go('project', id)
    do await frame()
    while (!document.querySelector('.book-chapters'))
    return performance.now() - from
  }, id)

const longestFrame = (tab: ProjectTab) =>
  it.inPage(
    async (A, tab, ms) => {
      await A.project.goTab(tab)
      const frame = () => new Promise<number>(requestAnimationFrame)
      await frame()
      let [last, longest] = [await frame(), 0]
      for (const end = last + ms; last < end; ) {
        const now = await frame()
        longest = Math.max(longest, now - last)
        last = now
      }
      return longest.toFixed(0)
    },
    tab,
    WATCH_MS,
  )

const times: number[] = []
for (let round = 0; round < ROUNDS; round++) {
  await it.go('library')
  await it.page.locator('.book-card').waitFor()
  times.push(await opening())
}
await call('review.mode', id, 'later')
await call('record.start', { pid: id })
await it.page.getByRole('button', { name: 'See recording' }).waitFor()
await it.page.getByText('Recording now').waitFor()
const frames = [await longestFrame('chapters'), await longestFrame('record')]
await it.close()
await browser.end()

console.log(
  `A book of 200 chapters, press to first picture: ${median(times)} ms, first ${median([times[0]])} (limit 300)`,
)
console.log(`While it records, the longest frame: Chapters ${frames[0]} ms, Record ${frames[1]} ms (limit 50)`)
