import { copyFileSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { Project } from '../book/project/project.ts'
import { writeWav } from '../sound/wav.ts'
import { assembleChapter } from './assemble/index.ts'

// A chapter of 20 minutes: 265 sentences of about four seconds, each with a stop in its middle.
const RATE = 24_000
const TAKES = 265
const SENTENCE =
  'The boats had gone out long before dawn, and nobody in the whole town had seen them leave the harbour.'

const root = mkdtempSync(join(tmpdir(), 'bench-'))
const book = Project.create(root, { chapters: [{ title: 'One', text: Array(TAKES).fill(SENTENCE).join('\n\n') }] })
const chapter = book.chapter(book.data.chapters[0].id)
const voiced = (at: number) => at % 2 < 1.8 && at > 0.1 && at < 4
const take = Float32Array.from({ length: 4.1 * RATE }, (_, n) =>
  voiced(n / RATE) ? 0.2 * Math.sin(n / 17) * Math.sin(n / 2400) : 0,
)
const file = join(root, 'take.wav')
writeWav(file, take, RATE)
mkdirSync(book.audioDir(chapter.id), { recursive: true })
for (const line of chapter.lines) {
  copyFileSync(file, book.takePath(chapter.id, line, 0))
  book.addTake(chapter, line, {})
}

for (const which of ['the first, with the start of its thread', 'the next']) {
  const held = monitorEventLoopDelay({ resolution: 5 })
  held.enable()
  const start = performance.now()
  const { secs } = await assembleChapter(book, chapter.id)
  const took = (performance.now() - start) / 1000
  held.disable()
  console.log(`join a chapter of ${Math.round(secs / 60)} minutes, ${which}: ${took.toFixed(2)} s`)
  console.log(`longest the main thread was held meanwhile: ${(held.max / 1e6).toFixed(0)} ms`)
}
rmSync(root, { recursive: true })
