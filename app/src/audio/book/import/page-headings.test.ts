import { expect, test } from 'vitest'
import { addOutline, namedChapters } from '../../../../test/books/index.ts'
import { readBook } from './read-file.ts'

const TITLES = ['The Ferry', 'Salt', 'What the Tide Kept, and How Nobody Asked']
const chapters = async (pdf: { save(): Promise<Uint8Array> }) => {
  const book = await readBook(await pdf.save(), 'book.pdf')
  for (const { text } of book.chapters) expect(text).not.toMatch(/^#/m)
  return book.chapters.map(({ title, text }) => [title, text.slice(0, 8), text.slice(-6)])
}
const FOUND = TITLES.map(title => [title, 'It began', 'ended.'])

test('a PDF’s chapters are found by the larger type of their names', async () => {
  expect(await chapters((await namedChapters(TITLES, 18)).pdf)).toEqual(FOUND)
})

test('or by the contents list that the file carries', async () => {
  const { pdf, starts } = await namedChapters(TITLES, 11)
  expect(await chapters(pdf)).toHaveLength(1)
  addOutline(
    pdf,
    TITLES.map((title, n) => [title, starts[n]]),
  )
  expect(await chapters(pdf)).toEqual(FOUND)
})
