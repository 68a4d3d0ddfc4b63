import { strToU8, unzipSync, zipSync } from 'fflate'
import { describe, expect, test } from 'vitest'
import { fromWord, pages } from '../../../../test/books/index.ts'
import { cleanText } from '../cleanup/index.ts'
import { chaptersIn, LANGUAGES, paragraphIn } from './languages.fixture.ts'
import { fromPaste } from './plain/paste.ts'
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
      ['Chapter I', 'Chapter II', 'Chapter III'],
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
  /** A hundred and twenty sentences before the first chapter, and the book's name over them. */
  const foreword = Array.from({ length: 40 }, (_, n) => paragraphIn(language, n + 30))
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
    expect(found).toEqual([language.opening, ...titles])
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

describe('headed books', () => {
  const names = ['The Quay', 'Salt', 'Winter']
  const long = (n: number) => prose(`boat ${n}`, 40)
  const html = (parts: string[]) => `<title>The Ferry</title><h1>The Ferry</h1><p>Jo Salt</p>${parts.join('')}`
  const chapter = (heading: string, n: number) =>
    `${heading}${long(n)
      .map(words => `<p>${words}</p>`)
      .join('')}`
  const rtf = (style: string) =>
    String.raw`{\rtf1{\stylesheet{\s0 Normal;}{\s7\sbasedon0${style};}}\pard\plain Jo Salt\par ` +
    names
      .map((name, n) => String.raw`\pard\plain\s7 {${name}}\par\pard\plain ${long(n).join(String.raw`\par `)}\par `)
      .join('')
  test.each<[string, string, string, string[]]>([
    [
      'a contents page under the book’s name',
      'a.html',
      html([
        '<p>Contents</p>',
        ...names.map((name, n) => `<p>${n + 1}. ${name}</p>`),
        ...names.map((name, n) => chapter(`<h2>${name}</h2>`, n)),
      ]),
      names,
    ],
    [
      'a contents page behind the last chapter, as French books have it',
      'a.html',
      html([...names.map((name, n) => chapter(`<h2>${name}</h2>`, n)), ...names.map(name => `<p>${name}</p>`)]),
      names,
    ],
    [
      'a number over each name',
      'a.html',
      html(names.map((name, n) => chapter(`<h2>Chapter ${n + 1}</h2><h3>${name}</h3>`, n))),
      names.map((name, n) => `Chapter ${n + 1}: ${name}`),
    ],
    ['RTF in the styles of Word', 'a.rtf', rtf(' heading 1'), names],
    ['RTF in those of a German program', 'a.rtf', rtf(String.raw`\outlinelevel0 \'dcberschrift 1`), names],
  ])('%s', async (_, name, source, titles) => {
    const book = await readBook(bytes(source), name)
    expect(book.chapters.map(({ title }) => title)).toEqual(titles)
    expect(book.chapters.map(({ text }) => text)).toEqual(names.map((_, n) => long(n).join('\n\n')))
    expect(book.leftOut!.map(({ text }) => text).join('\n')).toContain('Jo Salt')
  })

  test('a short last chapter stays, whatever stands under it, and so does a foreword over the list', async () => {
    const list = names.map(name => `<p>${name}</p>`).join('')
    const foreword = 'This is a story that my brother told me once, and I have told it to nobody else.'
    const chapters = names.map((name, n) => chapter(`<h2>${name}</h2>`, n)).join('')
    const last = 'Nobody has seen the boat since then, and the quay is quiet now at night.'
    const source = `<p>${foreword}</p>${list}${chapters}<h2>The End of It</h2><p>${last}</p>${list}`
    const book = await readBook(bytes(source), 'a.html')
    expect(book.chapters.at(-1)).toMatchObject({ title: 'The End of It', text: last })
    expect(book.leftOut!.map(({ text }) => text)).toEqual([foreword, names.join('\n'), names.join('\n')])
  })

  test('an e-book’s dedication is not read at the top of its first chapter', async () => {
    const first = chapter('<h1>Prologue</h1>', 1).repeat(2).replace('</h1>', '</h1><p>.</p>')
    const file = pages({ p1: '<p>For Anna</p>', p2: first, p3: chapter('<h1>Chapter 1</h1>', 2) })
    for (const keepShort of [false, true]) {
      const book = await readBook(file, 'a.epub', { keepShort })
      expect(book.leftOut).toMatchObject([{ text: 'For Anna', before: 0 }])
    }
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
  const notes = chapters.find(({ title }) => title === 'Notes')
  if (notes) expect(chapters.filter(({ text }) => text.includes(notes.text))).toEqual([notes])
})
const typedChapters = () => [1, 2, 3].flatMap(n => [`Chapter ${n}`, ...prose(`boat ${n}`)])

test('a number raised by hand in Word is a note’s, and the words after it are not', async () => {
  const raised = '<w:r><w:rPr><w:vertAlign w:val="superscript"/></w:rPr><w:t>3</w:t></w:r>'
  const document = `<w:document ${MAIN}><w:body><w:p><w:r><w:t>He died in 1812.</w:t></w:r>${raised}<w:r><w:t xml:space="preserve"> Then it rained.</w:t></w:r></w:p></w:body></w:document>`
  const file = zipSync({ ...unzipSync(fromWord()), 'word/document.xml': strToU8(document) })
  expect((await readBook(file, 'a.docx')).chapters[0].text).toBe('He died in 1812. Then it rained.')
})

test('chapters under a heading style of the author’s template', async () => {
  const style = (id: string, more: string) =>
    `<w:style w:type="paragraph" w:styleId="${id}"><w:name w:val="${id}"/>${more}</w:style>`
  const styles = [
    '<w:style w:type="paragraph" w:styleId="berschrift1"><w:name w:val="heading 1"/></w:style>',
    style('ChapterTitle', '<w:basedOn w:val="berschrift1"/>'),
    style('Outlined', '<w:pPr><w:outlineLvl w:val="1"/></w:pPr>'),
    style('TOCHeading', '<w:basedOn w:val="berschrift1"/><w:pPr><w:outlineLvl w:val="9"/></w:pPr>'),
  ]
  const paragraph = (words: string, id = '') =>
    `<w:p>${id && `<w:pPr><w:pStyle w:val="${id}"/></w:pPr>`}<w:r><w:t>${words}</w:t></w:r></w:p>`
  const chapter = (name: string, id: string) => [paragraph(name, id), ...prose(name, 40).map(words => paragraph(words))]
  const body = [chapter('The Quay', 'ChapterTitle'), chapter('Salt', 'Outlined'), paragraph('Last words', 'TOCHeading')]
  const file = zipSync({
    ...unzipSync(fromWord()),
    'word/styles.xml': strToU8(`<w:styles ${MAIN}>${styles.join('')}</w:styles>`),
    'word/document.xml': strToU8(`<w:document ${MAIN}><w:body>${body.flat().join('')}</w:body></w:document>`),
  })
  const { chapters } = await readBook(file, 'a.docx')
  expect(chapters.map(({ title }) => title)).toEqual(['The Quay', 'Salt'])
  expect(chapters[1].text.endsWith('Last words')).toBe(true)
})
