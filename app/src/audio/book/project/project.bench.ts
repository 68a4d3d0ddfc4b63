import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { stories } from '../cast/stories.fixture.ts'
import { words } from '../speech/segment.ts'
import { Project } from './project.ts'

const root = mkdtempSync(join(tmpdir(), 'bench-'))
const text = stories.map(story => story.text).join('\n\n')
const chapter = { title: '', text: text.repeat(Math.ceil(5000 / words(text))) }
const time = (name: string, work: () => void, times = 1) => {
  const start = performance.now()
  for (let n = 0; n < times; n++) work()
  console.log(`${name}: ${((performance.now() - start) / times).toFixed(1)} ms`)
}

let book = Project.create(root, {})
time('make a book of 100,000 words', () => {
  book = Project.create(root, { chapters: Array(20).fill(chapter) })
})
const { id } = book.data.chapters[3]
let count = 0
time('edit one sentence of a chapter of 5,000 words', () => book.editParagraph(id, 40, `Take ${++count}.`), 50)
time('refresh the whole book', () => book.refreshAll())
time('keep a snapshot', () => book.snapshot(''))
time('bring it back', () => book.restore(book.data.snapshots[0].id))
rmSync(root, { recursive: true })
