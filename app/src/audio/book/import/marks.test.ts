import { strToU8, unzipSync, zipSync } from 'fflate'
import { describe, expect, test } from 'vitest'
import { fromWord, pages } from '../../../../test/books/index.ts'
import { docx } from '../../../main/publish/files/docx.ts'
import { markdown } from '../../../main/publish/files/plain-copies.ts'
import { blocks } from '../../../main/publish/files/text.ts'
import { htmlToText } from './html/text.ts'
import { BLANK, dressIn, NO_DRESS, numberedNotes, withBreaks } from './marks.ts'
import { asWritten } from './plain/text.ts'
import { readBook } from './read-file.ts'

const bytes = (text: string) => new TextEncoder().encode(text)

test.each([
  ['the <i>Gazette</i>, and <b>no</b> more', 'the *Gazette*, and **no** more'],
  ['<em>Not </em>tonight<cite> , Salt</cite>', '*Not* tonight *, Salt*'],
  ['<i>one</i> <i>two</i><i> three</i>', '*one two three*'],
  ['<b>Halt</b><i>now</i>', '**Halt**_now_'],
  ['un<i>believ</i>able, 2 <i>* 3</i>', 'unbelievable, 2 * 3'],
  ['<i>é</i>', '*é*'],
  ['<span style="font-style:italic">a</span> <i>b<span style="font-style:normal">c</span></i>', '*a* bc'],
  ['<i>all of un</i>believable', '*all of* unbelievable'],
  ['<span class="c5">a</span> <span class="x c6">b</span>', '*a* **b**'],
  ['He died in 1812<sup>3</sup> on the 6<sup>th</sup>.', 'He died in 1812³ on the 6th.'],
  ['It fell<a epub:type="noteref" href="#n">12</a>.', 'It fell¹².'],
])('%s', (html, text) => {
  expect(htmlToText(html, dressIn('.c5 { font-style: italic } span.c6 { font-weight: 700 }'))).toBe(text)
  // The audiobook's text has none of it.
  expect(htmlToText(html)).not.toMatch(/\*[^ ]|_/)
})

test('empty lines part scenes where they are rare; else only several do', () => {
  const story = (gaps: number[]) => gaps.map((gap, n) => `${'<p> </p>'.repeat(gap)}<p>Line ${n}.</p>`).join('')
  const told = (gaps: number[]) =>
    asWritten(withBreaks(htmlToText(story(gaps), NO_DRESS)))
      .split('\n\n')
      .indexOf('* * *')
  expect(told([0, 0, 0, 1, 0, 0, 0, 0, 0])).toBe(3)
  expect(told([0, 1, 1, 1, 1, 1])).toBe(-1)
  expect(told([0, 1, 1, 2, 1, 1])).toBe(3)
})

test.each([
  [
    'four lines a stanza',
    ['The harbour keeps its own slow time,', 'a brass hand stuck at ten,', 'the gulls go out,', 'and nobody counts.'],
    1,
  ],
  ['couplets', ['The ferry leaves at half past four', 'with nothing but the wind in store.'], 1],
  ['two empty lines', ['Mud, and the ribs of a boat', 'and a single shoe'], 2],
])('an empty line between stanzas is a gap without a mark: %s', (_, stanza, gap) => {
  const lines = (some: string[]) => some.map(line => `<p>${line}</p>`).join('')
  const poem = Array(5).fill(lines(stanza)).join('<p> </p>'.repeat(gap))
  const found = blocks(withBreaks(htmlToText(poem, NO_DRESS)))
  expect(found.filter(block => block.type === 'break')).toEqual([])
  expect(found.flatMap((block, n) => (block.type === 'p' && block.apart ? n : []))).toEqual(
    [1, 2, 3, 4].map(n => n * stanza.length),
  )
})

test.each([
  ['a.docx', docx],
  ['a.md', markdown],
])('a poem has its stanzas in the suite’s own copies that it reads back: %s', async (name, make) => {
  const [stanza, other] = ['The ferry leaves\n\nat half past four', 'with nothing\n\nbut the wind in store']
  const text = [stanza, other, stanza, other].join('\n\n\u00a0\n\n')
  const { bytes } = make({ title: 'Low Water', chapters: [{ title: 'Ferry', text }] })
  const { chapters } = await readBook(bytes, name, { keepShort: true, marks: true })
  const read = blocks(chapters.at(-1)!.text)
  expect(read.filter(block => block.type === 'p' && block.apart)).toHaveLength(3)
})

test('an empty line in a note leaves nothing', () =>
  expect(numberedNotes([`It ran.\n\n${BLANK}\n\nUntil May.`, 'So it did.'])).toBe(
    '1. It ran.\n\nUntil May.\n\n2. So it did.',
  ))

test('what is said in turn is no verse: an empty line parts two scenes', () => {
  const talk = ['“Where were you?”', '“Out.”', '“Out where?” said Mam.', 'He shrugged.', '“Just—”'].map(
    line => `<p>${line}</p>`,
  )
  const scenes = [...talk, ...talk, '<p> </p>', ...talk, ...talk].join('')
  expect(
    asWritten(withBreaks(htmlToText(scenes, NO_DRESS)))
      .split('\n\n')
      .indexOf('* * *'),
  ).toBe(10)
})

const MAIN = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'
const run = (text: string, dress = '') =>
  `<w:r>${dress && `<w:rPr><w:sz w:val="24"/>${dress}</w:rPr>`}<w:t xml:space="preserve">${text}</w:t></w:r>`
const paragraph = (...runs: string[]) => `<w:p>${runs.join('')}</w:p>`
const NOTE = '<w:r><w:rPr><w:rStyle w:val="FootnoteReference"/></w:rPr><w:footnoteReference w:id="1"/></w:r>'

function wordFile() {
  const heading = (title: string) => `<w:p><w:pPr><w:pStyle w:val="Heading1"/></w:pPr>${run(title)}</w:p>`
  const prose = Array.from({ length: 5 }, (_, n) => paragraph(run(`It rained ${n} times.`)))
  const body = [
    heading('Salt'),
    paragraph(
      run('She read the '),
      run('Ga', '<w:i/>'),
      run('zette', '<w:i/>'),
      run(' and '),
      run('left', '<w:b/>'),
      run('.'),
      NOTE,
    ),
    ...prose,
    paragraph(),
    paragraph(run('Next day.')),
    heading('Tar'),
    ...prose,
  ]
  const document = `<w:document ${MAIN}><w:body>${body.join('')}</w:body></w:document>`
  return zipSync({ ...unzipSync(fromWord()), 'word/document.xml': strToU8(document) })
}

describe('names between empty lines', () => {
  const story = Array.from({ length: 60 }, (_, n) =>
    paragraph(run(`It rained, and nobody came to the quay on day ${n}. `.repeat(2))),
  )
  const titles = async (names: string[], before = [paragraph()]) => {
    const body = names.flatMap(name => [...before, paragraph(run(name)), paragraph(), ...story])
    const document = `<w:document ${MAIN}><w:body>${body.join('')}</w:body></w:document>`
    const file = zipSync({ ...unzipSync(fromWord()), 'word/document.xml': strToU8(document) })
    const { chapters } = await readBook(file, 'a.docx', { keepShort: true, marks: true })
    return chapters.map(({ title }) => title)
  }
  const names = ['Le départ', 'La lettre', 'Lundi, 3 mars', 'Mara']
  const scenes = ['Paris, le 3 mars', 'Brest, le 9 mars', 'Paris, le 12 mars', 'Nantes, le 4 mai']

  test('are those of chapters', async () => expect(await titles(names)).toEqual(names))
  test('and of scenes, where each tells a place and a day', async () => expect(await titles(scenes)).toHaveLength(1))
  test('or stands under a typed sign', async () =>
    expect(await titles(names, [paragraph(run('* * *'))])).toHaveLength(1))
})

const rtf = () => {
  const prose = '\\par It rained.'.repeat(6)
  return `{\\rtf1\\ansi {\\b Chapter 1}\\par She read the {\\i Gazette} and \\b left\\b0 .{\\super \\chftn}{\\footnote \\pard {\\super \\chftn} The ferry ran until 1931.}${prose}\\par\\par Next day.\\par {\\b Chapter 2}\\par On.}`
}

const page = (note: string, blank = '<p>&#160;</p>') =>
  `<h2>Salt</h2><p>She read the <i>Gazette</i> and <b>left</b>.${note}</p>${'<p>It rained.</p>'.repeat(6)}${blank}<p>Next day.</p>`
const NOTES = '<h2>Notes</h2><p>1. The ferry ran until 1931.</p>'
const fb2 = () =>
  `<FictionBook><body>${page('<a l:href="#n1" type="note">[1]</a>', '<empty-line/>')
    .replaceAll('h2>', 'title>')
    .replaceAll('i>', 'emphasis>')
    .replaceAll(
      'b>',
      'strong>',
    )}</body><body name="notes"><section id="n1"><title><p>1</p></title><p>The ferry ran until 1931.</p></section></body></FictionBook>`

describe('a manuscript keeps its italics, bold, scene breaks and notes, as the file makers read them', () => {
  test.each([
    ['a.docx', wordFile],
    ['a.rtf', () => bytes(rtf())],
    ['a.epub', () => pages({ one: page('<sup><a href="#n">1</a></sup>'), two: NOTES })],
    ['a.html', () => bytes(page('<sup>1</sup>') + NOTES)],
    ['a.fb2', () => bytes(fb2())],
  ])('%s', async (name, make) => {
    const { chapters } = await readBook(make(), name, { keepShort: true, marks: true })
    const [first] = chapters
    expect(first.text.split('\n\n')[0]).toBe('She read the *Gazette* and **left**.¹')
    const [opening] = blocks(first.text)
    expect(opening.type === 'p' && opening.runs.filter(({ i, b }) => i || b).map(({ t }) => t)).toEqual([
      'Gazette',
      'left',
    ])
    expect(
      blocks(first.text)
        .map(({ type }) => type)
        .slice(-3),
    ).toEqual(['p', 'break', 'p'])
    expect(chapters.at(-1)).toEqual({ title: 'Notes', text: '1. The ferry ran until 1931.' })

    const audio = await readBook(make(), name)
    expect(audio.chapters.map(({ text }) => text).join('\n')).not.toMatch(/[*_¹]/)
  })
})
