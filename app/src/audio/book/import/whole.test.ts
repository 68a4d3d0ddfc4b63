// Every line of a file is in a chapter, in a title, or in the list that Prepare shows with a tick, whatever form it has.

import { strToU8, unzipSync, zipSync } from 'fflate'
import { PDFDocument, StandardFonts } from 'pdf-lib'
import { expect, test } from 'vitest'
import { fromWord, pages } from '../../../../test/books/index.ts'
import { keyOf } from '../cleanup/titles.ts'
import { fromPaste } from './plain/paste.ts'
import { readBook } from './read-file.ts'
import type { ImportResult } from './result.ts'

type Kind = 'book' | 'part' | 'chapter' | 'text' | 'row'
type Line = [kind: Kind, words: string, note?: string]

const prose = (name: string, count = 9): Line[] =>
  Array.from({ length: count }, (_, n) => [
    'text',
    `The ${name} was late again on day ${n + 1}, and nobody on the quay at Harrow could say why it was.`,
  ])

const BOOK: Line[] = [
  ['book', 'The Salt Road'],
  ['text', 'by Mara Ellison'],
  ['text', 'For Anna, who kept the lamp'],
  ['row', 'Contents'],
  ['row', 'Part One'],
  ['row', 'Chapter One'],
  ['row', 'Chapter Two'],
  ['row', 'Part Two'],
  ['row', 'Chapter Three'],
  ['row', 'Chapter Four'],
  ['part', 'PART ONE'],
  ['part', 'THE DAYS BEFORE THE STORM'],
  ['chapter', 'CHAPTER ONE'],
  ...prose('ferry'),
  ['text', 'It had run since the war.', 'The first of them sank at Easter, with forty sacks.'],
  ['chapter', 'CHAPTER TWO'],
  ...prose('post'),
  ['text', '“Dearest, the tide is out and I am well. Come before the frost does.'],
  ['text', 'ANNA LEE.”'],
  ...prose('answer', 4),
  ['text', '“I shall not come. Sell the boat.'],
  ['text', 'ANNA LEE.”'],
  ['part', 'PART TWO'],
  ['part', 'THE DAYS BEHIND IT'],
  ['chapter', 'CHAPTER THREE'],
  ...prose('cart'),
  ['text', 'A label hung on the box.'],
  ['text', 'CONTENTS'],
  ['text', 'one lamp'],
  ['text', 'two ropes'],
  ...prose('customs man', 4),
  ['chapter', 'CHAPTER FOUR'],
  ...prose('river'),
  ['text', 'THE END'],
  ['chapter', 'About the Author'],
  ['text', 'Mara Ellison lives by the sea with two dogs, and answers every letter that she gets.'],
  ['text', 'Also by Mara Ellison'],
  ['text', 'The Tar Boat'],
]
const NOTES = BOOK.flatMap(([, , note]) => note ?? [])
const LINES = [...BOOK.map(([, words]) => words), ...NOTES]

/** The lines that stand nowhere, each told as often as it is written. */
function lostFrom({ title, author, chapters, leftOut = [] }: ImportResult, lines = LINES) {
  const parts = [...chapters, ...leftOut].flatMap(part => [part.title, part.text])
  let told = [title, author, ...parts].map(keyOf).join(' ')
  const isLost = (line: string) => {
    // Who wrote it stands in a field of its own.
    const key = keyOf(line.replace(/^by /, ''))
    const isThere = told.includes(key)
    told = told.replace(key, ' ')
    return !isThere
  }
  return [...lines].sort((one, other) => other.length - one.length).filter(isLost)
}

const bytes = (text: string) => new TextEncoder().encode(text)
const typed = [...BOOK.map(([, words]) => words), ...NOTES.map((note, n) => `[${n + 1}] ${note}`)].join('\n\n')

const LEVEL = { book: 1, part: 1, chapter: 2, text: 0, row: 0 }
const inHtml = (lines: readonly Line[]) =>
  lines.map(([kind, words]) => (LEVEL[kind] ? `<h${LEVEL[kind]}>${words}</h${LEVEL[kind]}>` : `<p>${words}</p>`))
const html = (lines: readonly Line[]) =>
  `<title>The Salt Road</title>${[...inHtml(lines), ...NOTES.map(note => `<p>${note}</p>`)].join('\n')}`

const markdown = [
  ...BOOK.map(([kind, words]) => (kind === 'book' ? `# ${words}` : LEVEL[kind] ? `## ${words}` : words)),
  ...NOTES.map((note, n) => `[^${n + 1}]: ${note}`),
].join('\n\n')

/** Its parts hold their chapters, as sections in sections. */
const fictionBook = () => {
  const title = (lines: string[]) => `<title>${lines.map(words => `<p>${words}</p>`).join('')}</title>`
  let body = ''
  for (const [n, [kind, words]] of BOOK.entries()) {
    const above = BOOK[n - 1]?.[0]
    if (kind === 'book') body += title([words])
    else if (kind === 'part') body += above === 'part' ? '' : `<section>${title([words, BOOK[n + 1][1]])}</section>`
    else body += kind === 'chapter' ? `<section>${title([words])}</section>` : `<p>${words}</p>`
  }
  const notes = NOTES.map((note, n) => `<section id="n${n}"><title><p>${n + 1}</p></title><p>${note}</p></section>`)
  return `<FictionBook><body>${body}</body><body name="notes">${notes.join('')}</body></FictionBook>`
}

function rtf(isStyled: boolean) {
  const paragraphs = BOOK.map(([kind, words, note]) => {
    const style = isStyled && LEVEL[kind] ? String.raw`\s${LEVEL[kind]}` : ''
    const footnote = note ? String.raw`{\super\chftn}{\*\footnote \pard\plain {\super\chftn} ${note}}` : ''
    return String.raw`\pard\plain${style} ${words}${footnote}\par `
  })
  const text = paragraphs
    .join('')
    .replace(/[“”]/g, sign => (sign === '“' ? String.raw`\ldblquote ` : String.raw`\rdblquote `))
  return bytes(String.raw`{\rtf1{\stylesheet{\s1 heading 1;}{\s2 heading 2;}}${text}}`)
}

const MAIN = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'
function word(isStyled: (words: string) => boolean) {
  const empty = unzipSync(fromWord())
  const run = (words: string) => `<w:r><w:t xml:space="preserve">${words}</w:t></w:r>`
  const body = BOOK.map(([kind, words, note]) => {
    const style = isStyled(words) && LEVEL[kind] ? `<w:pPr><w:pStyle w:val="Heading${LEVEL[kind]}"/></w:pPr>` : ''
    return `<w:p>${style}${run(words)}${note ? '<w:r><w:footnoteReference w:id="1"/></w:r>' : ''}</w:p>`
  })
  const headings = [1, 2].map(n => `<w:style w:styleId="Heading${n}"><w:name w:val="heading ${n}"/></w:style>`)
  return zipSync({
    ...empty,
    'word/styles.xml': strToU8(`<w:styles ${MAIN}>${headings.join('')}</w:styles>`),
    'word/document.xml': strToU8(`<w:document ${MAIN}><w:body>${body.join('')}</w:body></w:document>`),
    'word/footnotes.xml': strToU8(
      `<w:footnotes ${MAIN}><w:footnote w:id="1"><w:p>${run(NOTES[0])}</w:p></w:footnote></w:footnotes>`,
    ),
  })
}

/** A file for each page of print: the title page, the contents, each part's page and each chapter. */
function epub() {
  const files: Line[][] = []
  for (const line of BOOK) {
    const [kind] = line
    const above = files.at(-1)?.at(-1)?.[0]
    if (kind !== above && (kind !== 'text' || above === 'row')) files.push([])
    files.at(-1)!.push(line)
  }
  const bodies = files.map((lines, n) => [n ? `p${n}` : 'titlepage', inHtml(lines).join('')])
  return pages({
    ...Object.fromEntries(bodies),
    notes: `<h2>Notes</h2>${NOTES.map(note => `<p>${note}</p>`).join('')}`,
  })
}

const HEAD = 'Draft of the ninth of May'
async function pdf() {
  const file = await PDFDocument.create()
  const font = await file.embedFont(StandardFonts.TimesRoman)
  let page = file.addPage([620, 800])
  let y = 740
  for (const [kind, words] of [...BOOK, ...NOTES.map((note): Line => ['text', note])]) {
    if (y < 100 || kind === 'chapter') {
      page.drawText(`${file.getPageCount()}`, { x: 300, y: 30, size: 11, font })
      page = file.addPage([620, 800])
      page.drawText(HEAD, { x: 250, y: 780, size: 9, font })
      y = 740
    }
    page.drawText(words, { x: 50, y, size: LEVEL[kind] ? 18 : 11, font })
    y -= 30
  }
  return file.save()
}

test.each<[string, string, () => Uint8Array | Promise<Uint8Array>]>([
  ['plain text', 'a.txt', () => bytes(typed)],
  ['Markdown', 'a.md', () => bytes(markdown)],
  ['RTF with styles', 'a.rtf', () => rtf(true)],
  ['RTF', 'a.rtf', () => rtf(false)],
  ['Word with styles', 'a.docx', () => word(() => true)],
  ['Word', 'a.docx', () => word(() => false)],
  [
    'Word with its first and last headings styled',
    'a.docx',
    () => word(words => /^(?:The Salt Road|About the Author)$/.test(words)),
  ],
  ['a web page', 'a.html', () => bytes(html(BOOK))],
  ['a FictionBook', 'a.fb2', () => bytes(fictionBook())],
  ['an e-book', 'a.epub', epub],
  ['a PDF', 'a.pdf', pdf],
])('%s', async (_, name, make) => {
  for (const options of [{}, { keepShort: true, marks: true }]) {
    const book = await readBook(await make(), name, options)
    const titles = book.chapters.map(({ title }) => title)
    for (const number of ['One', 'Two', 'Three', 'Four'])
      expect(titles).toContainEqual(expect.stringContaining(`Chapter ${number}`))
    expect(lostFrom(book, name === 'a.pdf' ? [...LINES, HEAD] : LINES)).toEqual([])
  }
})

test('pasted text', () => expect(lostFrom(fromPaste(typed))).toEqual([]))
