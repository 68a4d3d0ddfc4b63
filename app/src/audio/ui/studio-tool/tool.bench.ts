// A chapter of 1,500 sentences in the real window: how soon the Studio tool shows it, how smooth the page stays while it
// records and plays, and how closely the light follows the sound, there and in Listen.

import { stopWatchingNetwork } from '../../../../test/browser.ts'
import { wholeSuite } from '../../../../test/person.ts'
import type { Members } from '../kit/lib.ts'
import type { Timeline } from '../listen/timeline.ts'

declare const A: Members

const ROUNDS = 5
const WATCH_MS = 15_000
/** Joining all of it makes hours of sound. */
const JOIN_MS = 600_000

const cart = (n: number) =>
  `Cart ${n + 1} came down the long white road from the marsh, and Osric wrote it in his book.`
const text = Array.from({ length: 1500 }, (_, n) => cart(n)).join('\n\n')

// These run in the page.

async function makeBook(text: string) {
  const { draftId } = await A.call('import.draft', { kind: 'paste', text, title: 'Carts' })
  const { id: pid, chapters } = await A.call('import.create', draftId)
  const { id: cid, lines } = await A.call('project.chapter', pid, chapters[0].id)
  await A.call('review.mode', pid, 'later')
  // Stretching every take before the join takes minutes, and the page sees nothing of it.
  await A.call('project.update', pid, { settings: { pace: 'off' } })
  await A.call('record.start', { pid, cid })
  while ((await A.call('record.queue')).jobs.length) await new Promise(resolve => setTimeout(resolve, 200))
  A.go('project', pid)
  const { stats } = await A.call('project.get', pid)
  return { pid, cid, sentences: lines.length, recorded: stats.ok + stats.flagged }
}

const countTakes = async ([pid, cid]: readonly [string, string]) =>
  (await A.call('project.chapter', pid, cid)).lines.flatMap(({ takes }) => takes).length

const lastJoin = async ([pid, cid]: readonly [string, string]) =>
  (await A.call('project.chapter', pid, cid)).render?.map ?? []

async function timeToPicture() {
  const painted = () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
  await A.project.goTab('chapters')
  await painted()
  const from = performance.now()
  await A.project.goTab('studio')
  await painted()
  return performance.now() - from
}

/** The longest frame, and the longest time that a sentence sounded unlit. */
async function watch([map, ms]: readonly [Timeline, number]) {
  const worst = { frame: 0, late: 0 }
  const sentences = map.filter(({ missing, lineId }) => !missing && lineId !== 'title')
  const end = performance.now() + ms
  for (let before = performance.now(); before < end; ) {
    await new Promise(requestAnimationFrame)
    const now = performance.now()
    worst.frame = Math.max(worst.frame, now - before)
    before = now
    const { currentTime, playbackRate, paused } = A.player
    const sounding = sentences.find(({ t0, t1 }) => !paused && t0 <= currentTime && currentTime < t1)
    if (sounding && !document.querySelector(`.lit[data-line="${sounding.lineId}"]`))
      worst.late = Math.max(worst.late, (1000 * (currentTime - sounding.t0)) / playbackRate)
  }
  return worst
}

const suite = await wholeSuite({ signedIn: true, voices: true, prefs: { workspace: 'audio' } })
try {
  suite.world.steerVoices({ tones: true })
  await suite.shell.getByRole('button', { name: 'From my books' }).click()
  await suite.audio.getByRole('dialog').press('Escape')
  const page = await suite.frame('audio')
  await stopWatchingNetwork(suite.window)
  const { pid, cid, sentences, recorded } = await page.evaluate(makeBook, text)
  await suite.audio.locator('.book-head').waitFor()

  const openings: number[] = []
  for (let round = 0; round < ROUNDS; round++) openings.push(await page.evaluate(timeToPicture))
  const median = openings.sort((a, b) => a - b)[ROUNDS >> 1]
  console.log(
    `Studio, ${sentences} sentences (${recorded} recorded), press to picture: ${median.toFixed(0)} ms (limit 200)`,
  )

  async function report(what: string, speedList?: string) {
    if (speedList) {
      await suite.audio.getByRole('combobox', { name: speedList, exact: true }).selectOption('2')
      await suite.audio.getByRole('button', { name: 'Play', exact: true }).click({ timeout: JOIN_MS })
      await page.waitForFunction(() => A.player.currentTime > 0, null, { timeout: JOIN_MS })
    }
    const map = await page.evaluate(lastJoin, [pid, cid] as const)
    // That answer is the bench's own load, not the page's.
    await page.waitForTimeout(300)
    const { frame, late } = await page.evaluate(watch, [map, WATCH_MS] as const)
    console.log(
      `${what}: longest frame ${frame.toFixed(0)} ms (limit 50), light ${late.toFixed(0)} ms late (limit 150)`,
    )
  }

  await report('Studio playing', 'Playback speed')
  // Slow enough for the chapter to be read again after every few sentences.
  suite.world.steerVoices({ tones: true, faults: [{ does: 'wait', ms: 800, times: 1500 }] })
  const takesBefore = await page.evaluate(countTakes, [pid, cid] as const)
  const { jobs } = await page.evaluate(request => A.call('record.start', request), { pid, cid, force: true })
  await report('Studio playing while it records')
  console.log(`  meanwhile ${(await page.evaluate(countTakes, [pid, cid] as const)) - takesBefore} new takes came in`)
  await page.evaluate(id => A.call('record.stop', id), jobs[0].id)

  suite.world.steerVoices({ tones: true })
  await page.evaluate(() => A.project.goTab('listen'))
  await report('Listen playing', 'Speed')
} finally {
  await suite.end()
}
