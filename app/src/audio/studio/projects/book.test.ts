// Another computer works in the same folder.

import { mkdtempSync, readFileSync, rmSync, truncateSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Project } from '../../book/project/project.ts'
import { Book } from './book.ts'

/** A book that is open on both. */
function shared(count = 2) {
  const root = mkdtempSync(join(tmpdir(), 'shared-'))
  onTestFinished(() => rmSync(root, { recursive: true }))
  const chapters = Array.from({ length: count }, (_, n) => ({ title: `${n + 1}`, text: 'It was late.' }))
  const { dir } = Project.create(root, { title: 'Salt', chapters })
  const [here, there] = [0, 1].map(() => new Book(Project.open(dir)))
  for (const { id } of here.data.chapters) here.chapter(id)
  const rename = (title: string) => {
    there.data.title = title
    there.save()
  }
  return { here, there, rename, record: join(dir, 'project.json'), last: here.data.chapters[count - 1].id }
}

test.each<[what: string, happens: (book: ReturnType<typeof shared>) => unknown]>([
  [
    'files that only have another time',
    ({ here, record, last }) => [record, here.chapterFile(last)].map(file => utimesSync(file, 1, 1)),
  ],
  ['a record that is half there', ({ record }) => truncateSync(record, 200)],
  [
    'one of a newer version',
    ({ record }) => writeFileSync(record, readFileSync(record, 'utf8').replace('"version": 1', '"version": 2')),
  ],
  [
    'another one in the middle of a change',
    ({ here, rename }) => {
      here.data.author = 'Ada'
      rename('Tide')
    },
  ],
  [
    'another one while work goes on that writes by itself',
    ({ here, rename }) => {
      void here.during(new Promise(() => {}))
      rename('Tide')
    },
  ],
])('%s is not taken in', (_, happens) => {
  const book = shared()
  const { here, last } = book
  const chapter = here.chapter(last)
  happens(book)
  expect(here.takeOthersWork()).toBe(false)
  expect([here.data.title, here.chapter(last) === chapter]).toEqual(['Salt', true])
})

test('a recording keeps the chapter that it has, and all else is taken in', () => {
  const { here, there, rename, last } = shared()
  const chapter = here.chapter(last)
  const [{ id: first }] = here.data.chapters
  for (const cid of [first, last]) there.editParagraph(cid, 0, 'It was early.')
  rename('Tide')
  expect(here.takeOthersWork(last)).toBe(true)
  expect([here.data.title, here.chapter(first).paragraphs]).toEqual(['Tide', ['It was early.']])
  expect(here.chapter(last)).toBe(chapter)
})

test('a long book on a slow drive is looked through little by little, and its record not written meanwhile', () => {
  const { here, there, record, last } = shared(9)
  let now = 0
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => ++now)
  onTestFinished(() => clock.mockRestore())
  there.editParagraph(last, 0, 'It was early.')
  expect(here.takeOthersWork()).toBe(false)
  now += 1_000
  while (!here.takeOthersWork()) now += 1_000
  expect(here.chapter(last).paragraphs).toEqual(['It was early.'])
  const before = readFileSync(record, 'utf8')
  here.noteProgress(here.stats())
  expect(readFileSync(record, 'utf8')).toBe(before)
})
