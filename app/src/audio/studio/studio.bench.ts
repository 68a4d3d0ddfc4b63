// The studio on a book of 200 chapters and 500,000 words, nearly all of it recorded and listened back.

import { execFileSync } from 'node:child_process'
import { copyFileSync, linkSync, mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { sleep } from '../../common/time.ts'
import { stories } from '../book/cast/stories.fixture.ts'
import { RULES } from '../book/cleanup/index.ts'
import { words } from '../book/speech/segment.ts'
import { writeWav } from '../sound/wav.ts'
import { VoiceEngine } from '../voice/engine.ts'
import { writeTimings } from './export/timings.ts'
import type { Book } from './projects/book.ts'
import { makeStudio } from './studio.fixture.ts'

const CHAPTERS = 200
const WORDS = 500_000
/** These are spoken; the others only pretend to be. */
const SPOKEN = 2

const paragraphs = stories.flatMap(({ text }) => text.trim().split('\n\n'))
function chapterText(n: number) {
  const told = [`Chapter ${n + 1}`, `That was day ${n + 1} of the voyage.`]
  for (let count = 0; count < WORDS / CHAPTERS; count += words(told.at(-1)))
    told.push(paragraphs[(n * 7 + told.length) % paragraphs.length])
  return told.join('\n\n')
}

/** Runs some work, and prints how long it took and how long the main thread stood at most. */
async function watch<Made>(name: string, work: () => Promise<Made>) {
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  await sleep(5)
  const start = performance.now()
  const made = await work()
  const secs = (performance.now() - start) / 1000
  await sleep(5)
  delay.disable()
  console.log(`${name}: ${secs.toFixed(2)} s, the main thread stood for ${(delay.max / 1e6).toFixed(0)} ms at most`)
  return made
}

async function time(name: string, limit: number, times: number, work: (n: number) => unknown) {
  const all: number[] = []
  for (let n = 0; n < times; n++) {
    const start = performance.now()
    await work(n)
    all.push(performance.now() - start)
  }
  all.sort((a, b) => a - b)
  console.log(`${name}: ${all[times >> 1].toFixed(1)} ms, the slowest ${all[times - 1].toFixed(1)} (limit ${limit})`)
}

/** One sound under many names: a take counts only with its file. */
function pretendRecorded(book: Book) {
  const sound = join(book.dir, 'sound.wav')
  writeWav(sound, new Float32Array(24_000).fill(0.1), 24_000)
  for (const { id } of book.data.chapters.slice(SPOKEN)) {
    const chapter = book.chapter(id)
    mkdirSync(book.audioDir(id), { recursive: true })
    for (const line of chapter.lines) {
      linkSync(sound, book.takePath(id, line, 0))
      const heard = line.text.split(' ').map((w, n) => ({ w, t1: (n + 1) * 0.35 }))
      const secs = heard.length * 0.35 + 0.2
      const m = { heard: line.text, words: heard, secs, lead: 0.1, trail: 0.1, peak: 0.5, pitch: 120, wrong: [] }
      book.addTake(chapter, line, { secs, engine: 'kokoro', m, flag: [] })
    }
    book.saveLines(chapter)
  }
}

async function firstRun(home: string) {
  const { studio } = makeStudio({ home })
  const text = Array.from({ length: CHAPTERS }, (_, n) => chapterText(n)).join('\n\n')
  const { draftId, chapters } = await watch('read a pasted book', () => studio.importDraft({ kind: 'paste', text }))
  console.log(`${chapters.length} chapters, ${chapters.reduce((sum, each) => sum + each.words, 0)} words`)
  const ids = RULES.map(({ id }) => id)
  await time('tick a rule in Prepare', 300, 2 * ids.length, n =>
    studio.cleanDraft(draftId, n % 2 ? ids : ids.toSpliced(n / 2, 1)),
  )
  await time('leave a chapter out in Prepare', 300, 10, i => studio.editDraft(draftId, { type: 'skip', i, on: false }))
  const { id: pid } = await watch('make the audiobook', () => studio.createFromDraft(draftId))
  await watch('find the cast', () => studio.scanCast(pid))
  pretendRecorded(studio.project(pid))
}

// The book is made in one run of the suite and recorded in the next, which has read nothing of it yet.
if (process.argv[2]) {
  await firstRun(process.argv[2])
  process.exit()
}
const home = mkdtempSync(join(tmpdir(), 'bench-'))
execFileSync(process.execPath, [...process.execArgv, process.argv[1], home], { stdio: 'inherit' })
// The voice in a process of its own, as in the suite.
const engine = new VoiceEngine({
  python: join(home, 'audio/voice-pack/env/bin/python'),
  models: join(home, 'audio/voice-models'),
})
const bench = makeStudio({ home, getEngine: () => engine })
const { studio } = bench
const [{ id: pid }] = studio.list()
try {
  await watch(`start, queue the book and record ${SPOKEN} chapters (limit 100 ms)`, async () => {
    const looking = setInterval(() => Promise.all([studio.queue(), studio.summary(pid)]), 500)
    await bench.record(pid)
    clearInterval(looking)
  })
  const book = studio.project(pid)
  const cids = book.data.chapters.map(({ id }) => id)
  await time('project.get', 30, 50, () => studio.summary(pid))
  await time('edit a sentence', 50, 50, n =>
    studio.editLine(pid, cids[100 + n], book.chapter(cids[100 + n]).lines[20].id, `The bell rang ${n} times.`),
  )
  await time('project.get after a change that touches every chapter', 30, 10, n => {
    book.data.settings.pauses.line = n % 2 ? 0.42 : 0.5
    return studio.summary(pid)
  })
  await watch('join a chapter (limit 100 ms)', () => studio.render(pid, cids[0]))
  const outDir = join(home, 'export')
  await watch(`export ${SPOKEN} chapters as M4B (limit 100 ms)`, () =>
    studio.exportBook(pid, { outDir, cids: cids.slice(0, SPOKEN) }),
  )
  await watch('export one as a store set (limit 100 ms)', () =>
    studio.exportBook(pid, { outDir, format: 'store', cids: cids.slice(0, 1) }),
  )
  await watch('look the whole book over for an export (limit 100 ms)', () => studio.exportBook(pid).catch(() => {}))
  const parts = cids.map(cid => ({
    title: cid,
    wav: '',
    heard: book.chapter(cid).lines.map(({ id, text }, n) => ({ lineId: id, t0: n, t1: n + 1, text, para: n })),
  }))
  const starts = parts.map((_, n) => n * 900)
  await watch('write the whole book’s timings (limit 100 ms)', () => writeTimings(outDir, parts, starts))
  await watch('set a pronunciation', () => studio.pronounceSet(pid, 'Tessa', 'TESS-ah'))
  await watch('gather the misread words', () => studio.pronounceMisreads(pid))
  const { data } = await watch('keep a snapshot (limit 100 ms)', () => studio.snapshot(pid, ''))
  await watch('bring it back (limit 100 ms)', () => studio.restore(pid, data.snapshots[0].id))

  for (let n = 1; n < 200; n++) {
    mkdirSync(`${book.dir}x${n}`)
    copyFileSync(join(book.dir, 'project.json'), join(`${book.dir}x${n}`, 'project.json'))
  }
  await time('list 200 such books', 200, 10, () => studio.list())
  studio.open.clear()
  await watch('open the book for the first time in a run', () => studio.summary(pid))
} finally {
  engine.stop()
  await bench.remove()
}
