import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { Project } from '../../book/project/project.ts'
import { packBook, unpackBook, writeBook } from './copy.ts'

const root = mkdtempSync(join(tmpdir(), 'copies-'))
afterAll(() => rmSync(root, { recursive: true }))

test('a book’s lines stand where they stood, also where earlier versions cut its sentences otherwise', async () => {
  const text = 'Это было в 1812 г. в Москве. Он жил на ул. Ленина, и т. д. «Да», сказал он. Все молчали.'
  const book = Project.create(root, { title: 'Salt', chapters: [{ title: '', text }] })
  const placesIn = (project: Project) =>
    project.data.chapters.flatMap(({ id }) =>
      project.chapter(id).lines.map(({ id, text, refs }) => ({ id, text, refs })),
    )
  const [line] = book.chapter(book.data.chapters[0].id).lines
  Object.assign(line, { notes: 'softly', locked: true })
  const dir = join(root, 'copy')
  await writeBook(dir, await unpackBook(await packBook(book), book.data.id))
  const there = Project.open(dir)
  expect(placesIn(there)).toEqual(placesIn(book))
  expect(there.chapter(there.data.chapters[0].id).lines[0]).toMatchObject({ notes: 'softly', locked: true })
})

test('a line that an older version cut otherwise comes with what was set on it, and the quotes with their speakers', async () => {
  const text = '„Ja,“ sagte Anna. „Nein,“ sagte sie und ging hinaus.'
  const book = Project.create(root, { chapters: [{ title: '', text }] })
  const chapter = book.chapter(book.data.chapters[0].id)
  book.data.settings.mode = 'cast'
  const [line] = chapter.lines
  chapter.attribution = { '0:0': 'anna' }
  chapter.lines = [{ ...line, text, voice: 'anna', refs: [{ para: 0, seg: 0 }], notes: 'softly' }]
  const dir = join(root, 'older')
  await writeBook(dir, await unpackBook(await packBook(book), book.data.id))
  const there = Project.open(dir)
  const copied = there.chapter(chapter.id)
  expect(copied.lines).toMatchObject([{ text, voice: 'anna', notes: 'softly' }])
  expect(there.relineChapter(copied).lines.map(({ voice }) => voice)).toEqual(['anna', 'narrator', 'anna', 'narrator'])
})
