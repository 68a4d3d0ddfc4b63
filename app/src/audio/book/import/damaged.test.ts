/*
 * Hands `readBook` books that are damaged, that claim a huge size or whose markup never ends, and
 * checks that each gives chapters with text or a sentence meant for the person. `damage` harms raw
 * bytes, and `damageInside` does so to one file within an archive and packs it again, so the harm
 * gets past the checksums to the parsers.
 */
import { strToU8, unzipSync, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import * as books from '../../../../test/books/index.ts'
import { PersonError } from '../../../common/errors.ts'
import { dice } from '../../../main/publish/files/books.fixture.ts'
import { readBook } from './read-file.ts'

/** Cuts the end off, takes a piece out or flips a few bits. */
function damage(bytes: Uint8Array, roll: (sides: number) => number) {
  const at = roll(bytes.length)
  const kind = roll(3)
  if (kind === 0) return bytes.slice(0, at)
  if (kind === 1) return Uint8Array.from([...bytes.slice(0, at), ...bytes.slice(at + roll(200))])
  // A copy, because the same `whole` is damaged afresh in each round.
  const flipped = bytes.slice()
  // Counts down to 0 inclusive, so a roll of 0 still flips one bit and a roll of 3 flips four.
  for (let n = roll(20); n >= 0; n--) flipped[roll(flipped.length)] ^= 1 << roll(8)
  return flipped
}

/** The same inside an archive, whose own sums would else give the damage away. */
function damageInside(archive: Uint8Array, roll: (sides: number) => number) {
  const files = unzipSync(archive)
  const names = Object.keys(files)
  const name = names[roll(names.length)]
  return zipSync({ ...files, [name]: damage(files[name], roll) })
}

const FILES: [string, () => Uint8Array | Promise<Uint8Array>][] = [
  ['word.docx', books.fromWord],
  ['converted.epub', books.converted],
  ['hand-made.epub', () => books.handMade()],
  ['old.txt', () => strToU8(books.gutenberg())],
  ['draft.md', () => strToU8(books.markdown())],
  ['page.html', books.webPage],
  ['book.fb2', () => strToU8(books.fictionBook())],
  ['word.rtf', () => strToU8(books.wordRtf())],
  ['pages.pdf', books.setPages],
]

test.each(FILES)('however %s is damaged, it gives a book or a plain sentence', async (name, make) => {
  const whole = await make()
  const roll = dice(11)
  for (let n = 0; n < 60; n++) {
    // For archives, three rounds in four harm a file inside; the other 15 of the 60 harm the
    // archive itself.
    const archived = /\.(?:docx|epub)$/.test(name) && n % 4 > 0
    const bytes = archived ? damageInside(whole, roll) : damage(whole, roll)
    // A rejection becomes a value here, so that one that is not a `PersonError` fails the test.
    const book = await readBook(bytes, name).catch((error: Error) => error)
    if (book instanceof Error) expect(book).toBeInstanceOf(PersonError)
    else
      expect(book.chapters.length > 0 && book.chapters.every(chapter => chapter.title && chapter.text.trim())).toBe(
        true,
      )
  }
})

/** An archive with one entry that claims to unpack to more than any book. */
function bomb(archive: Uint8Array, path: string) {
  const roll = dice(3)
  const noise = Uint8Array.from({ length: 250_000 }, () => roll(256))
  const bytes = zipSync({ ...unzipSync(archive), [path]: noise })
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  // The signature is read big-endian and the size little-endian, as the archive stores it. The
  // noise's length tells its entry from the others in the directory.
  const isEntry = (at: number) => view.getUint32(at) === 0x504b0102 && view.getUint32(at + 24, true) === noise.length
  // Starts 46 bytes before the end, the length of a directory entry's fixed part, so reading at
  // `at + 24` stays in bounds. Only the claimed size changes, which `unpack` adds up before it
  // inflates anything.
  for (let at = bytes.length - 46; at > 0; at--) if (isEntry(at)) view.setUint32(at + 24, 201 * 1024 * 1024, true)
  return bytes
}

test.each([
  ['a.epub', books.oneFile, 'all.html'],
  ['a.docx', books.fromWord, 'word/document.xml'],
])('%s that unpacks to more than any book is refused before it is unpacked', async (name, make, path) => {
  await expect(readBook(bomb(make(), path), name)).rejects.toThrow('This file is over 200 MB.')
})

test('a page nested without end, or cut short in a script, is read', async () => {
  // The open elements go far beyond the depth that `tidy` keeps, and the script has no end tag, so
  // the page is cut where it starts and "On." is the last text.
  const page = `<body><p>It rained.</p>${'<div>'.repeat(100_000)}On.<script>if (a<b) "`
  const book = await readBook(strToU8(page), 'page.html')
  expect(book.chapters[0].text).toBe('It rained.\n\nOn.')
})
