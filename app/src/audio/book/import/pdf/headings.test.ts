import { PDFDocument, StandardFonts } from 'pdf-lib'
import { expect, test } from 'vitest'
import { addOutline, namedChapters } from '../../../../../test/books/index.ts'
import { readBook } from '../read-file.ts'
import { withHeadings } from './headings.ts'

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

test('a chapter’s name may go on in small letters', async () => {
  const titles = [
    'Chapter 1: Salt',
    'Chapter 2: In Which Nell Learns that the old boat never came back',
    'Chapter 3: Fog',
  ]
  expect((await chapters((await namedChapters(titles, 18)).pdf)).map(([title]) => title)).toEqual(titles)
})

test('a larger name below a number is a part of it, whole and however it ends', () => {
  const chapter = ['Chapitre 4', 'Où est le pas\u00ad', 'seur ?'].map(text => ({ text, height: 18 }))
  const told = { text: 'Il pleuvait. '.repeat(150).trim(), height: 11 }
  expect(withHeadings([[...chapter, told, ...chapter, told]], [])[0].split('\n\n')[0]).toBe(
    'Chapitre 4: Où est le passeur ?',
  )
})

test('in one size, a heading stands apart, and a longer paragraph in its words does not', () => {
  const line = (text: string, opens?: true) => ({ text, height: 11, ...(opens && { opens }) })
  const read = (...lines: ReturnType<typeof line>[]) => withHeadings([lines], [])[0]
  expect(read(line('It ended.'), line('Chapter 2'), line('It began', true))).toBe('It ended.\n\nChapter 2\n\nIt began')
  const words = [line('It ended.'), line('Chapter 2 was long', true), line('and dull.')]
  expect(read(...words)).toBe('It ended.\nChapter 2 was long\nand dull.')
})

test('Publishing is given the words whole that lines part, and no numbers of pages', async () => {
  const pdf = await PDFDocument.create()
  const font = await pdf.embedFont(StandardFonts.TimesRoman)
  const cut = 'The far-off boats lay in the har'
  for (const n of [1, 2, 3]) {
    const page = pdf.addPage([420, 595])
    // A browser writes the number first, and the hyphen where it cuts a word by itself.
    page.drawText(`${n}`, { x: 205, y: 30, size: 12 })
    page.drawText(cut, { x: 50, y: 520, size: 11, font })
    page.drawText('-', { x: 50 + font.widthOfTextAtSize(cut, 11), y: 520, size: 11, font })
    page.drawText('bour, and nobody had wat-\nched the light on the far-\noff quay.', {
      x: 50,
      y: 506,
      size: 11,
      lineHeight: 14,
    })
  }
  const { chapters } = await readBook(await pdf.save(), 'book.pdf', { keepShort: true })
  const text = 'The far-off boats lay in the harbour, and nobody had watched the light on the far-off quay.'
  expect(chapters.map(({ text }) => text.replace(/\s+/g, ' '))).toEqual([Array(3).fill(text).join(' ')])
})

test('a running head goes, also where its page number is set before it', async () => {
  const pdf = await PDFDocument.create()
  for (const n of [1, 2, 3, 4]) {
    const page = pdf.addPage([420, 595])
    page.drawText(`${n}`, { x: 380, y: 560, size: 9 })
    page.drawText('THE SALT ROAD', { x: 150, y: 560, size: 9 })
    page.drawText('It rained, and nobody went out.', { x: 50, y: 520, size: 11 })
  }
  const { chapters } = await readBook(await pdf.save(), 'book.pdf')
  expect(chapters.map(({ text }) => text.replace(/\s+/g, ' '))).toEqual([
    Array(4).fill('It rained, and nobody went out.').join(' '),
  ])
})
