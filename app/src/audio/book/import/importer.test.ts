import { closeSync, ftruncateSync, mkdtempSync, openSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { packedTwice, scanned, typed } from '../../../../test/books/index.ts'
import { novel } from '../../../main/publish/files/books.fixture.ts'
import { docx } from '../../../main/publish/files/docx.ts'
import { epub } from '../../../main/publish/files/epub.ts'
import { importFile } from './index.ts'
import { readBook } from './read-file.ts'

let folder = ''
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'import-'))
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

test('a file is taken in at once and read in a thread', async () => {
  const path = join(folder, 'The_Road.TXT')
  writeFileSync(path, typed())
  const reading = importFile(path)
  rmSync(path)
  const book = await reading
  expect(book).toMatchObject({ title: 'The Road', source: { kind: 'file', name: 'The_Road.TXT' } })
  expect(book.chapters).toHaveLength(3)
})

test('failures come back as sentences', async () => {
  const scan = join(folder, 'scan.pdf')
  writeFileSync(scan, await scanned())
  await expect(importFile(scan)).rejects.toThrow('This PDF has no text in it')
  const bomb = join(folder, 'bomb.pdf')
  writeFileSync(bomb, await packedTwice(300))
  await expect(importFile(bomb)).rejects.toThrow('This file holds far more than any book')
  await expect(importFile(scan, { signal: AbortSignal.abort() })).rejects.toMatchObject({ cancelled: true })
  const film = join(folder, 'film.txt')
  const file = openSync(film, 'w')
  ftruncateSync(file, 200 * 1024 * 1024 + 1)
  closeSync(file)
  await expect(importFile(film)).rejects.toThrow(
    'This file is over 200 MB. Is it a book? Try a text, Word, EPUB or PDF copy.',
  )
  await expect(importFile(folder)).rejects.toThrow('That is not a file.')
  await expect(importFile(join(folder, 'gone.txt'))).rejects.toThrow(/^This file can’t be opened/)
  // From source, the thread compiles the whole PDF reader first.
}, 120_000)

test('the suite’s own e-books and manuscripts read back unchanged', async () => {
  const made = novel(9000, 6)
  const chapters = made.chapters ?? []
  chapters[0].text += '\n\nSalt & tar, <i> and &amp;.'
  const written = chapters.map(({ text = '' }) => text.replaceAll('***', '* * *').replace(/\*(\w+)\*/g, '$1'))
  const files = [
    ['a.epub', epub(made).bytes],
    ['a.docx', docx(made).bytes],
  ] as const
  for (const [name, bytes] of files) {
    const book = await readBook(bytes, name, { keepShort: true })
    expect(book.author).toBe(made.author)
    expect(book.title.startsWith(made.title ?? '?')).toBe(true)
    expect(book.chapters.map(chapter => chapter.title)).toEqual([
      'The Tide',
      'The Harbour Lights',
      'Chapter 3',
      'The Tide',
      'The Harbour Lights',
      'Chapter 6',
      'About the author',
    ])
    expect(book.chapters.slice(0, 6).map(chapter => chapter.text)).toEqual(written)
  }
})
