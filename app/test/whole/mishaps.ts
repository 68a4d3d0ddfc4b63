// Kills the suite, or fills its disk, at a random moment of a road. Then it must start again with all that it had called
// saved. Or makes a backup at such a moment, and brings it back on a computer where somebody works too: nothing that the
// copy names may be missing there. Run by `npm run mishaps`, which gives it the right to mount a small disk.

import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statfsSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import type { Page } from 'playwright-core'
import { messageOf } from '../../src/common/errors.ts'
import { parseJson } from '../../src/common/files/json.ts'
import { inTime, sleep } from '../../src/common/time.ts'
import type { WholeSuite } from '../person.ts'
import { loggedErrors, programsOf, quitAndReckon } from './faults.ts'
import { holesIn } from './holes.ts'
import { ROADS, readySuite, WORK } from './roads.ts'
import { type Proof, until, type Walk, walkOn } from './walk.ts'

type Road = keyof typeof ROADS
type Mishap = 'kill' | 'fill' | 'copy'

interface Moment {
  screen: string
  ms: number
}

const number = (fallback: number) => ({ type: 'string', default: String(fallback) }) as const
const { values: asked } = parseArgs({
  options: { kills: number(30), fills: number(10), copies: number(10), together: number(2), road: { type: 'string' } },
})

const START = 'the start'
/** How far the second computer's person may have come when things are brought back there. */
const BESIDE_MS = 20_000
/** How long the person goes on working on the full disk. */
const FULL_FOR_MS = 20_000
/** The book's road is three of the five. */
const SHARES: Road[] = ['book', 'audiobook', 'book', 'manga', 'book']

async function onSmallDisk<Value>(work: (disk: string) => Promise<Value>) {
  const disk = mkdtempSync(join(tmpdir(), 'small-disk-'))
  execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=400m', 'tmpfs', disk])
  try {
    return await work(disk)
  } finally {
    execFileSync('umount', ['--lazy', disk])
    rmSync(disk, { recursive: true })
  }
}

/** Takes all the room that there is, also what comes free. Answers the way to give it back. */
function fill(disk: string) {
  const fillers: string[] = []
  const take = () => {
    const { bavail, bsize } = statfsSync(disk)
    if (!bavail) return
    const file = join(disk, `filler-${fillers.length}`)
    fillers.push(file)
    try {
      execFileSync('fallocate', ['-l', String(bavail * bsize), file], { stdio: 'ignore' })
    } catch {
      // The suite was quicker; the next turn takes what is left.
    }
  }
  take()
  const again = setInterval(take, 200)
  return () => {
    clearInterval(again)
    for (const file of fillers) rmSync(file, { force: true })
  }
}

/** The browser's own folder is its own affair, and what is set aside for another person is sealed. */
const tornRecords = ({ profile }: WholeSuite) =>
  readdirSync(profile, { recursive: true, encoding: 'utf8' })
    .filter(name => name.endsWith('.json') && !/^(pages|aside)\//.test(name))
    .filter(name => parseJson(readFileSync(join(profile, name), 'utf8')) == null)

/** Work that is under way makes the suite ask before it quits. */
function agreeToQuit(tab: Page) {
  tab
    .getByRole('button', { name: /^Quit/ })
    .click()
    .catch(() => {})
}

async function faultsAfterNewStart(suite: WholeSuite, saved: Map<string, Proof>) {
  // The old window rightly complains of the suite that went.
  await suite.window.close()
  const faults = tornRecords(suite).map(name => `Torn: ${name}`)
  const earlier = new Set([...suite.errors, ...suite.refused, ...loggedErrors(suite)])
  // Where a full disk cut off the log's last line, the new run writes on behind it.
  const cutOff = suite.log().split('\n').at(-1)!
  const orphans = programsOf(suite).map(({ pid }) => pid)
  const tab = await suite.startInNewTab()
  await until('the end of the last run’s programs', () => !programsOf(suite).some(({ pid }) => orphans.includes(pid)))
  for (const [what, proof] of saved)
    await proof(suite).catch(error => faults.push(`Lost: ${what}: ${messageOf(error)}`))
  await suite.ask('library.all')
  agreeToQuit(tab)
  const isNew = (fault: string) => !earlier.has(fault) && !(earlier.has(cutOff) && fault.startsWith(cutOff))
  return [...faults, ...(await quitAndReckon(suite)).filter(isNew)]
}

/** Sets out on a road, and answers at the moment. */
async function setOut(suite: WholeSuite, road: (walk: Walk) => Promise<unknown>, moment: Moment) {
  const saved = new Map<string, Proof>()
  let arrived = () => {}
  const onScreen = new Promise<void>(resolve => {
    arrived = resolve
  })
  const walk = walkOn(suite, {
    look: async name => void (name === moment.screen && arrived()),
    saved: (what, proof) => void saved.set(what, proof),
  })
  const walked = road(walk)
  if (moment.screen !== START) await Promise.race([onScreen, walked])
  await inTime(walked, moment.ms, () => {})
  return { walked, saved }
}

/** Both computers go on working, and must come to the end of their roads. */
async function copyTrial(road: Road, moment: Moment, disk: string) {
  const [suite, other] = await Promise.all([readySuite({ disk }), readySuite()])
  const faults: string[] = []
  const judge = (what: string, answer: { ok: boolean; error?: string; failed?: number }) => {
    if (!answer.ok || answer.failed) faults.push(`${what}: ${JSON.stringify(answer)}`)
  }
  try {
    const drive = join(other.folder, 'drive')
    mkdirSync(drive)
    await suite.inMain((ctx, folder) => void ctx.prefs.set({ backup: { folder } }), drive)
    const { walked, saved } = await setOut(suite, WORK[road], moment)
    judge('The backup', await suite.ask('backup.run'))
    const elsewhere = await setOut(other, WORK.audiobook, { screen: START, ms: Math.random() * BESIDE_MS })
    judge('Bringing back', await other.ask('backup.restore', drive))
    faults.push(...holesIn(other.profile).map(file => `Named, but not there: ${file}`))
    await Promise.all([walked, elsewhere.walked])
    for (const one of [suite, other]) faults.push(...(await quitAndReckon(one)))
    return { kept: saved.size, faults }
  } finally {
    await Promise.all([suite.end(), other.end()])
  }
}

async function trial(road: Road, mishap: Mishap, moment: Moment, disk: string) {
  if (mishap === 'copy') return copyTrial(road, moment, disk)
  const suite = await readySuite({ disk })
  try {
    const { walked, saved } = await setOut(suite, ROADS[road], moment)
    const cutOff = walked.catch(() => {})
    const faults: string[] = []
    if (mishap === 'kill') {
      suite.program().kill('SIGKILL')
      await suite.program().ended
    } else {
      const makeRoom = fill(disk)
      await Promise.race([cutOff, sleep(FULL_FOR_MS)])
      // The worst way out: nothing that waited can be written any more.
      agreeToQuit(suite.window)
      const code = await suite.quit()
      if (code !== 0) faults.push(`On the full disk it ended with ${code}:\n${suite.program().printed().slice(-1500)}`)
      await suite.window.close()
      makeRoom()
    }
    return { kept: saved.size, faults: [...faults, ...(await faultsAfterNewStart(suite, new Map(saved)))] }
  } finally {
    await suite.end()
  }
}

/** An undisturbed walk: when it reached each screen, and how long it took. */
async function timetableOf(road: Road) {
  const suite = await readySuite()
  const began = Date.now()
  const screens = [{ name: START, ms: 0 }]
  const look = async (name: string) => void screens.push({ name, ms: Date.now() - began })
  try {
    await ROADS[road](walkOn(suite, { look }))
    return { screens, length: Date.now() - began }
  } finally {
    await suite.end()
  }
}

/** Counted from a screen, since no two walks take the same time. */
function randomMoment({ screens, length }: Awaited<ReturnType<typeof timetableOf>>): Moment {
  const at = Math.floor(Math.random() * screens.length)
  const stay = (screens[at + 1]?.ms ?? length) - screens[at].ms
  return { screen: screens[at].name, ms: Math.round(Math.random() * stay) }
}

const roads = SHARES.filter(road => !asked.road || road === asked.road)
assert.ok(roads.length, `The roads are ${Object.keys(ROADS).join(', ')}.`)
const timetables = new Map<Road, Awaited<ReturnType<typeof timetableOf>>>()
for (const road of new Set(roads)) timetables.set(road, await timetableOf(road))

const mishaps = (count: string, mishap: Mishap) => Array<Mishap>(Number(count)).fill(mishap)
const waiting = [...mishaps(asked.kills, 'kill'), ...mishaps(asked.fills, 'fill'), ...mishaps(asked.copies, 'copy')]
const count = waiting.length
let failed = 0

async function takeTrials() {
  for (let mishap = waiting.pop(); mishap; mishap = waiting.pop()) {
    const road = roads[waiting.length % roads.length]
    const moment = randomMoment(timetables.get(road)!)
    const { kept, faults } = await onSmallDisk(disk => trial(road, mishap, moment, disk)).catch(error => ({
      kept: 0,
      faults: [messageOf(error)],
    }))
    const when = `${moment.ms} ms after “${moment.screen}”`
    console.log(`${faults.length ? 'FAILED' : 'ok'}  ${mishap} on the ${road} road, ${when}, with ${kept} saved`)
    for (const fault of faults) console.log(`    ${fault}`)
    if (faults.length) failed++
  }
}

await Promise.all(Array.from({ length: Number(asked.together) }, takeTrials))
console.log(`${count - failed} of ${count} mishaps lost nothing`)
// A road that was cut off may still be waiting for something.
process.exit(failed ? 1 : 0)
