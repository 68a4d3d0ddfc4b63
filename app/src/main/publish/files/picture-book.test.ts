/*
 * Makes picture books and single-picture PDFs, then reads them back to check what a printer or
 * reader would get. Page counts and sizes come from loading the bytes with pdf-lib. Where words
 * stand and what they say comes from the pdftotext program, which must be installed and needs a
 * real file. Those tests therefore write into a temporary folder of their own and remove it in a
 * finally block, even when an expectation fails.
 */
import { execFile } from 'node:child_process'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { PDFDocument } from 'pdf-lib'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { drawn } from './books.fixture.ts'
import { pictureBook } from './picture-book.ts'
import { imagePdf } from './picture-pdf.ts'

const run = promisify(execFile)
const sizes = async (bytes: Uint8Array) => (await PDFDocument.load(bytes)).getPages().map(page => page.getSize())

test('a picture book has its bleed and is filled to the pages a printer binds', async () => {
  const art = await drawn(300, 200, 'png')
  // Even places hold art alone and odd ones two lines of text with it, so both kinds of page are
  // laid out.
  const pages = Array.from({ length: 10 }, (_, n) => ({
    text: n % 2 ? 'Out went the boat.\nSo did the tide.' : '',
    art,
  }))
  const book = { title: 'Boat', author: 'Ada', copyright: '© 2027', pages }
  const made = await pictureBook(book, { trim: { w: 8, h: 10 }, minPages: 24 })
  const found = await sizes(made.bytes)
  // Sizes are in points, 72 to the inch: 8 inches are 576 and one bleed of 9 makes 585, while 10
  // inches are 720 and a bleed above and below makes 738.
  expect([made.pages, found.length, found[0]]).toEqual([24, 24, { width: 585, height: 738 }])
  expect((await pictureBook({ ...book, pages: [...pages, { text: 'End' }] }, { layout: 'full' })).pages).toBe(14)
})

test('the side without a bleed is the binding’s, which a Hebrew book has on the right', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'picture-book-'))
  try {
    const file = join(folder, 'a.pdf')
    const leftOn = async (language: string) => {
      // Title and text are one run of digits each, which read alike in both languages, so a page
      // gives one left edge and only its place can differ.
      const made = await pictureBook({ title: '1984', language, pages: [{ text: '7' }] })
      await writeFile(file, made.bytes)
      const { stdout } = await run('pdftotext', ['-bbox', '-l', '2', file, '-'])
      return Array.from(stdout.matchAll(/xMin="([\d.]+)"/g), ([, x]) => Number(x))
    }
    const [usual, hebrew] = [await leftOn('en'), await leftOn('he')]
    // An English first page is bound on the left and has no bleed there. The Hebrew one has its 9
    // points of bleed on that side, which push the words right; on the second page the sides
    // change over.
    expect(hebrew.map((x, page) => Math.round(x - usual[page]))).toEqual([9, -9])
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
})

test('a picture becomes a page of its own size, or of the size asked for', async () => {
  const image = sharp({
    create: { width: 300, height: 450, channels: 4, background: { r: 9, g: 9, b: 9, alpha: 0.5 } },
  })
  for (const bytes of [await drawn(300, 450), await drawn(300, 450, 'png'), await image.png().toBuffer()]) {
    // With no size given, 300 pixels make an inch: 300 by 450 come out as 72 by 108 points.
    expect(await sizes(await imagePdf(bytes))).toEqual([{ width: 72, height: 108 }])
    expect(await sizes(await imagePdf(bytes, { widthIn: 6, heightIn: 9 }))).toEqual([{ width: 432, height: 648 }])
  }
  await expect(imagePdf(new Uint8Array([1, 2, 3]))).rejects.toThrow('not a picture')
})

test('the subtitle and the dedication are there, and take no page of their own', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'picture-book-'))
  try {
    const file = join(folder, 'a.pdf')
    const book = { title: 'Milo and the Stork Who Came Back from Very Far Away', author: 'Mara', copyright: '© 2027' }
    const pages = [{ text: 'Milo looks up.' }]
    const made = await pictureBook({
      ...book,
      subtitle: 'A story from the roofs',
      dedication: 'For Lou\nand Selma',
      pages,
    })
    expect(made.pages).toBe((await pictureBook({ ...book, pages })).pages)
    await writeFile(file, made.bytes)
    const said = async (page: string) =>
      (await run('pdftotext', ['-f', page, '-l', page, file, '-'])).stdout.split('\n').filter(line => line.trim())
    // The long title may break into several lines, so only the last two are compared.
    expect((await said('1')).slice(-2)).toEqual(['A story from the roofs', 'Mara'])
    expect(await said('2')).toEqual(['For Lou', 'and Selma', '© 2027'])
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
})

test('every line of the copyright page is there, also when lines had to be broken', async () => {
  const copyright = `${Array.from({ length: 4 }, () => 'All rights are reserved by the author. '.repeat(8)).join('\n\n')}\n\nPublished by Quay`
  const folder = await mkdtemp(join(tmpdir(), 'picture-book-'))
  try {
    const file = join(folder, 'a.pdf')
    await writeFile(file, (await pictureBook({ copyright })).bytes)
    // Without a last page, pdftotext reads from page 2 to the end, so the closing line may stand
    // on any page from there on.
    expect((await run('pdftotext', ['-f', '2', file, '-'])).stdout).toContain('Published by Quay')
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
})
