import { execFile } from 'node:child_process'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { PDFDocument } from 'pdf-lib'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { BookObject } from '../../../common/records/book-object.ts'
import { drawn, novel } from './books.fixture.ts'
import { gutterFor, interior as inThread, withCover } from './index.ts'
import { interior } from './interior.ts'
import type { SettingTally } from './interior-tally.ts'

/**
 * Rejects when a program is absent or exits with an error, so a missing tool fails the test that
 * asks for it.
 */
const run = promisify(execFile)
// Threads start slowly on a machine that has much to do.
vi.setConfig({ testTimeout: 120_000 })
let folder = ''
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'interior-'))
})
afterAll(() => rm(folder, { recursive: true, force: true }))

/**
 * The file is named after the program, so a second question to the same program overwrites the
 * first: await each before asking again. The raised `maxBuffer` makes room for the text of a whole
 * novel.
 */
async function ask(program: string, bytes: Uint8Array, ...args: string[]) {
  const file = join(folder, `${program}.pdf`)
  await writeFile(file, bytes)
  return (await run(program, [file, ...args], { maxBuffer: 1e8 })).stdout
}

test('a novel is set without a widow, a torn line or three hyphens in a row, and can be read back', async () => {
  const book = novel(30_000)
  const stats: Partial<SettingTally> = {}
  const progress: number[] = []
  const made = await inThread(book, { stats, onProgress: done => progress.push(done) })
  // The gutter must be the one that the final page count asks for, although the layout started
  // from a guess. Without options the page is 6 inches wide, hence 11 points.
  expect(made).toMatchObject({ gutter: gutterFor(made.pages), size: 11, missing: { count: 0 } })
  expect(stats).toMatchObject({ runs: 0, alone: 0, fallback: 0, ragged: 0, breakAlone: 0 })
  expect(stats.veryLoose! / stats.lines!).toBeLessThan(0.04)
  // Every fifth chapter is reported, starting with the first. Finding the gutter may take several
  // layouts, each of which counts from 1 again, so only the last six reports are compared.
  expect(progress.slice(-6)).toEqual([1, 6, 11, 16, 21, 26])

  // The first two lines that `pdffonts` prints are its table head.
  const fonts = (await ask('pdffonts', made.bytes)).trim().split('\n').slice(2)
  expect(fonts.length).toBeGreaterThanOrEqual(2)
  // Six capitals and a plus sign mark a subset; the three "yes" stand for embedded, subset and
  // mapped to Unicode.
  for (const font of fonts) expect(font).toMatch(/^[A-Z]{6}\+SourceSerif4\S+ .* yes yes yes /)
  const text = (await ask('pdftotext', made.bytes, '-')).replace(/\s+/g, ' ')
  expect(text).toContain('“I saw something go,” she answered, and turned the key over in her glove.')
  expect(made.bytes.length).toBeLessThan(1_500_000)
})

const story = (text: string, more: BookObject = {}): BookObject => ({ chapters: [{ text }, { text }], ...more })

test('the story opens on a right-hand page, numbered 1', async () => {
  const folios = async (book: BookObject, options = {}) => (await interior(book, options)).folios
  expect(await folios(story('One.'))).toEqual([0, 0, 1, 2])
  // Three pages lie before the second chapter, so a blank brings it to page 5, numbered 3. That
  // makes five pages, and a last blank evens the count.
  expect(await folios(story('One.'), { recto: true })).toEqual([0, 0, 1, 0, 3, 0])
  // The dedication is the third page, so a blank follows it. On screen, in the next case, that
  // blank is left out.
  expect(await folios(story('One.', { dedication: 'For A.' }))).toEqual([0, 0, 0, 0, 1, 2])
  expect(await folios(story('One.', { dedication: 'For A.', bio: 'B.' }), { screen: true })).toEqual([0, 0, 0, 1, 2, 3])
})

// A trim must be wider than 3 inches, so 3 × 5 falls back to 6 × 9, which is 432 points wide, and
// size 30 is clamped to 24. `large` wins over `young`.
test.each([
  [{}, 11, 432],
  [{ trim: { w: 3, h: 5 }, size: 30 }, 24, 432],
  [{ trim: { w: 5, h: 8 } }, 10.5, 360],
  [{ large: true, young: true }, 16, 432],
  [{ young: true }, 14, 432],
])('options %o give %d points on a page %d wide', async (options, size, width) => {
  const made = await interior(story('One.'), options)
  const [page] = (await PDFDocument.load(made.bytes)).getPages()
  expect([made.size, page!.getWidth()]).toEqual([size, width])
})

test('what the face cannot set is reported and the rest is set', async () => {
  const made = await interior(
    story('He said שלום to 漢字 😀, co\u00adoperated and re\u2011read it.', { title: 'A', bio: '' }),
  )
  expect(made.missing.chars).toEqual([...'שלום漢字😀'])
  // Seven signs in each of two chapters that share one text. The soft hyphen and the no-break
  // hyphen are not among them.
  expect(made.missing.count).toBe(14)
  const around = { copyright: '© 権', dedication: '愛', bio: 'By \u2067\u0001人\u2069.', publisher: '社' }
  expect((await interior(story('One.', around))).missing.chars).toEqual([...'社権愛人'])
  expect(await ask('pdftotext', made.bytes, '-')).toContain('cooperated and re‐read it.')
})

test('a letter whose marks the face lacks is set without them, and said', async () => {
  const { bytes, missing } = await interior(story('They cried it from the walls, ἡ Πόλις ἑάλω, and τῆς Πόλεως.'))
  expect(await ask('pdftotext', bytes, '-')).toContain('η Πόλις εάλω, and τής Πόλεως.')
  // A letter set in a simpler form is listed with its replacement but does not add to the count.
  expect(missing).toMatchObject({ count: 0, chars: ['ἡ (set as η)', 'ἑ (set as ε)', 'ῆ (set as ή)'] })
  // What is gone is told first.
  expect((await interior(story('ἀ ἁ ἂ ἃ ἄ ἅ ἐ ἑ ἒ ἓ ἔ ἕ ש'))).missing.chars[0]).toBe('ש')
  // Signs would say the opposite.
  expect((await interior(story('Nine ≮ two.'))).missing.chars).toEqual(['≮'])
})

test('a picture that the face cannot set leaves no hole before the mark after it', async () => {
  // Running heads are drawn on `body` pages only, and the title on every other one, so the chapter
  // has to run on for several pages.
  const long = Array.from({ length: 1500 }, () => 'word').join(' ')
  const made = await interior(story(`The sea ⚓️, she said 🌊. © 2026 ${long}`, { title: 'Salt 🌊: A Novel' }))
  const text = await ask('pdftotext', made.bytes, '-')
  expect(text).not.toMatch(/ [:.,]/)
  expect(text).toContain('she said. © 2026')
  // On the running heads too.
  expect(text).toContain('SALT: A NOVEL')
})

test('a scene break in a sign that the face lacks is still one', async () => {
  const { bytes, missing } = await interior(
    story('❦\n\nHe left.\n\n❦\n\nShe stayed.\n\n✦ ✦ ✦\n\n***\n\nIt rained.\n\n❦'),
  )
  const text = (await ask('pdftotext', bytes, '-')).replace(/\s+/g, ' ')
  expect(text).toContain('HE LEFT. * * * She stayed. * * * It rained. ')
  // Two breaks in each of two chapters: signs at a chapter's start or end are dropped, and
  // neighbouring ones count as one.
  expect(text.match(/\* \* \*/g)).toHaveLength(4)
  expect(missing.count).toBe(0)
})

test('pictures of odd shapes stay on the page; one that cannot be read fails the file', async () => {
  for (const art of [await drawn(20, 2000, 'png'), await drawn(3000, 10)]) {
    expect((await interior({ chapters: [{ text: 'One.', art }] })).pages).toBe(4)
  }
  const broken = { chapters: [{ text: 'One.', art: new Uint8Array([0xff, 0xd8, 0, 0]) }] }
  // The threaded entry has to hand the error on with its message.
  await expect(inThread(broken)).rejects.toThrow('cannot be read')
})

test('a map has a page of its own before the story, the cast after it', async () => {
  const extras = [
    { title: 'The Estuary', art: await drawn(1600, 900), before: true },
    { title: '', art: await drawn(20, 2000, 'png') },
    { title: 'Lost' },
  ]
  const { bytes, folios } = await interior(story('One.', { extras, bio: 'B.' }))
  expect(folios).toEqual([0, 0, 0, 0, 1, 2, 3, 4])
  // `pdftotext` ends each page with a form feed, so a place in this list is a page's index.
  const [, , map, , , , cast, about] = (await ask('pdftotext', bytes, '-')).split('\f')
  expect([map, cast, about].map(page => page.trim().split(/\s*\n\s*/))).toEqual([
    ['The Estuary'],
    ['3'],
    ['About the author', 'B.', '4'],
  ])
  // The list's first column is the page number: one picture on page 3, one on page 7.
  expect((await ask('pdfimages', bytes, '-list')).match(/^ +[37] .* image /gm)).toHaveLength(2)
})

test('the note after the last chapter is printed under the author’s page, or on one of its own', async () => {
  const lastPage = async (book: BookObject) => {
    const { bytes } = await interior(story('One.', { reviewAsk: 'Please review.\n\nThank you!', ...book }))
    return (await ask('pdftotext', bytes, '-'))
      .split('\f')[4]
      .trim()
      .split(/\s*\n\s*/)
  }
  expect(await lastPage({ bio: 'B.' })).toEqual([
    'About the author',
    'B.',
    '* * *',
    'Please review.',
    'Thank you!',
    '3',
  ])
  expect(await lastPage({})).toEqual(['Thank you for reading', 'Please review.', 'Thank you!', '3'])
})

test('the cover goes before the first page, with a blank back only in print', async () => {
  const { bytes } = await interior(story('One.'))
  const cover = await drawn(1600, 2560)
  const pages = async (pdf: Uint8Array) => (await PDFDocument.load(pdf)).getPageCount()
  expect(await pages(await withCover(bytes, cover))).toBe(6)
  expect(await pages(await withCover(bytes, cover, { screen: true }))).toBe(5)
  // A cover that cannot be read is left out and the book returned as it was, whereas a chapter's
  // picture makes the whole file fail.
  expect(await withCover(bytes, new Uint8Array(9))).toEqual(bytes)
})
