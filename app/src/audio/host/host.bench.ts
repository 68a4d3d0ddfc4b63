// What the host adds to the studio's own figures, on a book of 200 chapters and 500,000 words.

import { copyFileSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { sleep } from '../../common/time.ts'
import { stories } from '../book/cast/stories.fixture.ts'
import { words } from '../book/speech/segment.ts'
import { audioSuite, closeWorld } from './host.fixture.ts'

async function time(name: string, times: number, work: (n: number) => Promise<unknown>) {
  const delay = monitorEventLoopDelay({ resolution: 1 })
  const all: number[] = []
  delay.enable()
  for (let n = 0; n < times; n++) {
    await sleep(5)
    const start = performance.now()
    await work(n)
    all.push(performance.now() - start)
  }
  await sleep(5)
  delay.disable()
  const median = all.sort((a, b) => a - b)[times >> 1]
  console.log(`${name}: ${median.toFixed(1)} ms, the main thread stood for ${(delay.max / 1e6).toFixed(0)} ms at most`)
}

const paragraphs = stories.flatMap(({ text }) => text.trim().split('\n\n'))
function chapterText(n: number) {
  const told = [`Chapter ${n + 1}`]
  for (let count = 0; count < 2_500; count += words(told.at(-1)))
    told.push(`${paragraphs[(n * 7 + told.length) % paragraphs.length]} That was day ${n}.`)
  return told.join('\n\n')
}

const audio = await audioSuite({ signedIn: true })
const { call } = audio
try {
  const text = Array.from({ length: 200 }, (_, n) => chapterText(n)).join('\n\n')
  const { draftId } = await call('import.draft', { kind: 'paste', text })
  const { id, dir, chapters } = await call('import.create', draftId)
  console.log(`${chapters.length} chapters, ${chapters.reduce((sum, each) => sum + each.words, 0)} words`)
  const { lines } = await call('project.chapter', id, chapters[100].id)

  await time('project.get (limit 30 ms)', 50, () => call('project.get', id))
  await time('project.editLine (limit 50 ms)', 30, n =>
    call(
      'project.editLine',
      id,
      chapters[100].id,
      lines[n].id,
      `The bell rang ${n} times over the harbour, and nobody came out to look.`,
    ),
  )
  // The stand-in site takes it in on this same thread.
  await time('save to the account library', 3, () => call('library.save', id))
  for (let n = 1; n < 200; n++) {
    mkdirSync(`${dir}x${n}`)
    copyFileSync(join(dir, 'project.json'), join(`${dir}x${n}`, 'project.json'))
  }
  await time('project.list of 200 such books (limit 200 ms)', 10, () => call('project.list'))
  await time('their rows for the suite’s Library (limit 200 ms)', 10, () => audio.ctx.audio.recent(500))
} finally {
  await audio.close()
  await closeWorld()
}
