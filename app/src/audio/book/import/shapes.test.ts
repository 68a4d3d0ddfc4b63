import { strToU8, unzipSync, zipSync } from 'fflate'
import { describe, expect, test } from 'vitest'
import { fromWord, pages } from '../../../../test/books/index.ts'
import { cleanText } from '../cleanup/index.ts'
import { chaptersIn, LANGUAGES, paragraphIn } from './languages.fixture.ts'
import { fromPaste } from './paste.ts'
import { readBook } from './read-file.ts'
import type { ImportResult } from './result.ts'

const bytes = (text: string) => new TextEncoder().encode(text)
const wordsOf = (text: string) => text.match(/[\p{L}\p{M}\p{N}]+/gu) ?? []
/** A number over a chapter's name, which nobody reads out. */
const NUMERAL = /^[ivx]+$/

/** Everything that a person can still read of a book: its chapters, their titles, and what was left out for them to tick. */
const told = ({ title, chapters, leftOut = [] }: ImportResult) =>
  [title, ...[...chapters, ...leftOut].flatMap(part => [part.title, part.text])].join('\n')

function expectWhole(text: string, book: ImportResult) {
  const kept = new Map<string, number>()
  for (const word of wordsOf(told(book).toLowerCase())) kept.set(word, (kept.get(word) ?? 0) + 1)
  const lost = wordsOf(text.toLowerCase()).filter(word => {
    if (NUMERAL.test(word)) return false
    const left = kept.get(word) ?? 0
    kept.set(word, left - 1)
    return left <= 0
  })
  expect(lost).toEqual([])
}

const prose = (about: string, count = 12) =>
  Array.from(
    { length: count },
    (_, n) => `The ${about} was late again, and nobody on the quay asked why. It was day ${n}.`,
  )
const text = (...parts: (string | string[])[]) => parts.flat().join('\n\n')

describe('no word is lost, and the chapters are the author’s', () => {
  const SIGN = 'DANGER\nHIGH VOLTAGE\nKEEP OUT'
  const LONG = 'OLIVER’S DESTINY, CONTINUING UNPROPITIOUS, BRINGS A\nGREAT MAN TO LONDON TO INJURE HIS\nREPUTATION'
  test.each<[string, string, string[]]>([
    [
      'a sign in capitals between two chapters',
      text('Chapter 1', prose('boat'), SIGN, prose('cart'), 'Chapter 2', prose('ferry'), SIGN, 'He read it twice.'),
      ['Chapter 1', 'Chapter 2'],
    ],
    [
      'the same, each line a paragraph',
      text('Chapter 1', prose('boat'), SIGN.split('\n'), prose('cart'), 'Chapter 2', prose('ferry')),
      ['Chapter 1', 'Chapter 2'],
    ],
    [
      'headings whose names run over several lines in capitals',
      text(['I', 'II', 'III'].flatMap(n => [`CHAPTER ${n}\n${LONG}`, ...prose(n)])),
      ['Chapter I', 'Chapter II', 'Chapter III'],
    ],
    [
      'letters signed in capitals, and a row of stars under a heading',
      text(
        'Chapter 1',
        '* * *',
        prose('boat'),
        'YOUR LOVING MOTHER',
        prose('cart'),
        'Chapter 2',
        prose('ferry'),
        'Chapter 3',
        prose('post'),
      ),
      ['Chapter 1', 'Chapter 2', 'Chapter 3'],
    ],
    [
      'a chapter whose name stands in quotes',
      text(
        ['THE QUAY', 'THE STORM', 'THE POST', '“ALL THE WORLD’S A STAGE”', 'THE END OF IT'].flatMap((name, n) => [
          ['I', 'II', 'III', 'IV', 'V'][n],
          name,
          ...prose(name),
        ]),
      ),
      ['The Quay', 'The Storm', 'The Post', 'IV', 'The End of It'],
    ],
    [
      'a contents page under its title, and a short foreword before it',
      text(
        'The Ferry',
        'by Jo Salt',
        prose('story', 4),
        'CONTENTS',
        'CHAPTER I\nCHAPTER II\nCHAPTER III',
        ['I', 'II', 'III'].flatMap(n => [`CHAPTER ${n}`, ...prose(n)]),
      ),
      ['Opening', 'Chapter I', 'Chapter II', 'Chapter III'],
    ],
  ])('%s', async (_, source, titles) => {
    for (const book of [await readBook(bytes(source), 'a.txt'), fromPaste(source)]) {
      expect(book.chapters.map(chapter => chapter.title.split(':')[0])).toEqual(titles)
      expectWhole(source, book)
    }
  })
})

describe.each(Object.entries(LANGUAGES))('a whole book in %s', (_, language) => {
  const chapters = chaptersIn(language)
  const titles = chapters.map(({ title }) => title)
  /** Forty sentences before the first chapter, and the book's name over them. */
  const foreword = Array.from({ length: 14 }, (_, n) => paragraphIn(language, n + 30))
  const contents = [language.contents, ...titles]
  const typed = [...contents, ...foreword, ...chapters.flatMap(({ title, paragraphs }) => [title, ...paragraphs])]
  const headed = (heading: (title: string) => string, paragraph = (text: string) => text) =>
    chapters.flatMap(({ title, paragraphs }) => [heading(title), ...paragraphs.map(paragraph)])
  const html = (words: string) => `<p>${words}</p>`
  const files: [string, () => Uint8Array][] = [
    ['typed.txt', () => bytes(typed.join('\n\n'))],
    ['typed.docx', () => wordFile(typed, true)],
    ['headed.md', () => bytes([...foreword, ...headed(title => `## ${title}`)].join('\n\n'))],
    [
      'named.html',
      () => bytes(['<h1>The Ferry</h1>', ...[...foreword, ...headed(title => title)].map(html)].join('\n')),
    ],
  ]

  test.each(files)('%s', async (name, make) => {
    const book = await readBook(make(), name)
    const found = book.chapters.map(chapter => chapter.title).filter(title => title !== 'Notes')
    expect(found).toEqual(['Opening', ...titles])
    expectWhole([...foreword, ...chapters.flatMap(({ paragraphs }) => paragraphs)].join('\n'), book)
    for (const { title, text } of book.chapters.slice(1, 9)) {
      expect(text.startsWith(language.sentences[0])).toBe(true)
      expect(wordsOf(cleanText(text, { title }).text)).toEqual(wordsOf(text))
    }
  })

  test('numbered 1, 2, 3, the first short paragraph stays story', async () => {
    const numbered = chapters.flatMap(({ paragraphs }, n) => [`${n + 1}`, ...paragraphs]).join('\n\n')
    const book = await readBook(bytes(numbered), 'a.txt')
    expect(book.chapters.map(({ title, text }) => [title, text.split('\n')[0]])).toEqual(
      chapters.map((_, n) => [`${n + 1}`, language.sentences[0]]),
    )
  })

  test('an e-book’s chapters of a few pages stay apart, whatever their files are called', async () => {
    const files = Object.fromEntries(
      chapters.map(({ title, paragraphs }, n) => [`title0${n}`, `<h1>${title}</h1>${paragraphs.map(html).join('')}`]),
    )
    const { chapters: read } = await readBook(pages(files), 'a.epub')
    expect(read.map(({ title }) => title)).toEqual(titles)
  })
})

const MAIN = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'
const NOTE = '<w:r><w:rPr><w:rStyle w:val="FootnoteReference"/></w:rPr><w:footnoteReference w:id="1"/></w:r>'

/** A Word file of plain paragraphs, one of them with a footnote; the first may be its only heading. */
function wordFile(paragraphs: readonly string[], hasNote: boolean, heading = '') {
  const body = paragraphs.map(
    (words, n) => `<w:p><w:r><w:t>${words}</w:t></w:r>${hasNote && n === paragraphs.length - 1 ? NOTE : ''}</w:p>`,
  )
  const top = heading && `<w:p><w:pPr><w:pStyle w:val="Heading1"/></w:pPr><w:r><w:t>${heading}</w:t></w:r></w:p>`
  const document = `<w:document ${MAIN}><w:body>${top}${body.join('')}</w:body></w:document>`
  return zipSync({ ...unzipSync(fromWord()), 'word/document.xml': strToU8(document) })
}

test.each<[string, () => Uint8Array, string[]]>([
  [
    'a Word file of typed chapters with one footnote',
    () => wordFile(typedChapters(), true),
    ['Chapter 1', 'Chapter 2', 'Chapter 3', 'Notes'],
  ],
  ['a short text with one', () => wordFile(prose('boat', 3), true), ['The Salt Road', 'Notes']],
  [
    'the book’s name as the only heading',
    () => wordFile(typedChapters(), false, 'The Ferry'),
    ['Chapter 1', 'Chapter 2', 'Chapter 3'],
  ],
])('%s', async (_, make, titles) => {
  const { chapters } = await readBook(make(), 'a.docx')
  expect(chapters.map(({ title }) => title)).toEqual(titles)
})
const typedChapters = () => [1, 2, 3].flatMap(n => [`Chapter ${n}`, ...prose(`boat ${n}`)])

test('a number raised by hand in Word is a note’s, and the words after it are not', async () => {
  const raised = '<w:r><w:rPr><w:vertAlign w:val="superscript"/></w:rPr><w:t>3</w:t></w:r>'
  const document = `<w:document ${MAIN}><w:body><w:p><w:r><w:t>He died in 1812.</w:t></w:r>${raised}<w:r><w:t xml:space="preserve"> Then it rained.</w:t></w:r></w:p></w:body></w:document>`
  const file = zipSync({ ...unzipSync(fromWord()), 'word/document.xml': strToU8(document) })
  expect((await readBook(file, 'a.docx')).chapters[0].text).toBe('He died in 1812. Then it rained.')
})
