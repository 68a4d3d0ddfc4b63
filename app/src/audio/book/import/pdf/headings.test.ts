import { PDFDocument, StandardFonts } from 'pdf-lib'
import { expect, test } from 'vitest'
import { addOutline, namedChapters } from '../../../../../test/books/index.ts'
import { WIDE_BLANK } from '../../cleanup/index.ts'
import { readBook } from '../read-file.ts'
import { withHeadings } from './headings.ts'

const TITLES = ['The Ferry', 'Salt', 'What the Tide Kept, and How Nobody Asked']
const chapters = async (pdf: { save(): Promise<Uint8Array> }) => {
  const book = await readBook(await pdf.save(), 'book.pdf')
  for (const { text } of book.chapters) expect(text).not.toMatch(/^#|\u2001/m)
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

test('days are chapters, however few words stand under them', () => {
  const told = { text: 'Il pleuvait. '.repeat(20).trim(), height: 11 }
  const pages = Array.from({ length: 14 }, (_, n) => [
    { text: `${n + 1} mai`, height: 14 },
    told,
    { text: 'Prière', height: 14 },
    told,
  ])
  const heads = withHeadings(pages, []).map(page => page.match(/^# .*/gm))
  expect(heads).toEqual(pages.map(([day]) => [`# ${day.text}`]))
  // In the parts of a novel they are its scenes.
  const parts = [0, 7].flatMap(n => [[{ text: `Livre ${n + 1}`, height: 18 }], ...pages.slice(n, n + 7)])
  expect(withHeadings(parts, []).join('\n')).not.toMatch(/^# \d/m)
})

const RAIN = 'It rained. '.repeat(150).trim()
/** The headings that are found over some text, and what then begins it. */
const found = (...headings: [text: string, height: number][][]) =>
  withHeadings(
    headings.map(lines => [...lines, [RAIN, 11] as const].map(([text, height]) => ({ text, height }))),
    [],
  ).map(page => page.split('\n').filter(Boolean).slice(0, -1))

test.each<[string, [string, number][], string[]]>([
  [
    'a motto under its name',
    [
      ['21', 14],
      ['Fall', 20],
      ['“Most fickle of friends.”', 13],
    ],
    ['# 21: Fall', `${WIDE_BLANK}“Most fickle of friends.”`],
  ],
  [
    'a place under a prologue',
    [
      ['Prologue', 18],
      ['London, 1893', 13],
    ],
    ['Prologue', `${WIDE_BLANK}London, 1893`],
  ],
  [
    'a name in smaller type than its number',
    [
      ['Chapter 2', 18],
      ['The Ferry', 14],
    ],
    ['Chapter 2: The Ferry'],
  ],
  [
    'a prologue’s name',
    [
      ['Prologue', 18],
      ['The Fire', 14],
    ],
    ['Prologue: The Fire'],
  ],
  [
    'a name under "1. Kapitel"',
    [
      ['1. Kapitel', 18],
      ['Die Fähre', 13],
    ],
    ['1. Kapitel: Die Fähre'],
  ],
  [
    'a name under a number in words',
    [
      ['Two', 24],
      ['The Ferry', 16],
    ],
    ['# Two The Ferry'],
  ],
  [
    'a part’s first chapter',
    [
      ['Part 2', 22],
      ['The Sea', 22],
      ['Chapter 5', 16],
    ],
    ['Part 2: The Sea', 'Chapter 5'],
  ],
  [
    'a part’s first chapter in type of the same size',
    [
      ['Part 2', 18],
      ['The Sea', 18],
      ['Chapter 5', 18],
    ],
    ['Part 2: The Sea', 'Chapter 5'],
  ],
  [
    'an ornate initial behind a mark of speech',
    [
      ['The Ferry', 18],
      ['“I', 40],
    ],
    ['# The Ferry', '“I'],
  ],
  [
    'an ornate initial of a question',
    [
      ['Niebla', 18],
      ['¿Y', 40],
    ],
    ['# Niebla', '¿Y'],
  ],
])('a heading ends where the type gets smaller, but for a name: %s', (_, heading, lines) => {
  expect(found(heading, heading)).toEqual([lines, lines])
})

test.each([[['“Most fickle of friends.”']], [['All is but a dream.']], [['All is but a dream,', 'and soon over.']]])(
  'a motto belongs to no number, however short that is: %s',
  motto => {
    const chapters = ['I', 'II'].map((number): [string, number][] => [
      [number, 24],
      ...motto.map((line): [string, number] => [line, 14]),
    ])
    const under = [WIDE_BLANK + motto[0], ...motto.slice(1)]
    expect(found(...chapters)).toEqual(['# I', '# II'].map(name => [name, ...under]))
  },
)

test.each([
  ['5', 'Wer ist da?', '# 5: Wer ist da?'],
  ['5', 'Gone!', '# 5: Gone!'],
  // Old books end each heading so.
  ['CAPITOLO PRIMO.', 'La maschera misteriosa.', 'CAPITOLO PRIMO: La maschera misteriosa.'],
])('%s has the name under it: %s', (number, name, title) => {
  const heading: [string, number][] = [
    [number, 24],
    [name, 14],
  ]
  expect(found(heading, heading)).toEqual([[title], [title]])
})

test('a number in words is one too where it could be a Roman one', () => {
  expect(found([['Neuf', 18]], [['Dix', 18]])).toEqual([['# Neuf'], ['# Dix']])
})

test('a name in the text’s own type stays right under its number', () => {
  const heading: [string, number][] = [
    ['Chapter 2', 18],
    ['The Ferry', 11],
  ]
  expect(found(heading, heading)).toEqual(Array(2).fill(['Chapter 2', 'The Ferry']))
})

test('a chapter’s name may be long, a quotation in large type is none', () => {
  const long = [
    'In Which Nell Counts the Lamps on',
    'the Far Shore, Finds One Too Many,',
    'and Tells Nobody but the Dog',
  ]
  const name = long.map((text): [string, number] => [text, 18])
  expect(found(name, name)).toEqual(Array(2).fill([`# ${long.join(' ')}`]))
  const said = [...name.slice(0, 2), ['and tells nobody but the dog.', 18], ['Chapter 1', 18]] as typeof name
  expect(found(said, said)).toEqual(Array(2).fill(said.map(([text]) => text)))
})

test('the book’s own name over its author’s is no chapter, though it is set like one', () => {
  const pages = withHeadings(
    [
      [
        ['The Salt Road', 18],
        ['Ada Quill', 13],
      ] as const,
      [
        ['Salt', 18],
        [RAIN, 11],
      ] as const,
      [
        ['Fog', 18],
        [RAIN, 11],
      ] as const,
    ].map(page => page.map(([text, height]) => ({ text, height }))),
    [],
  )
  expect(pages.map(page => page.split('\n')[0])).toEqual(['The Salt Road', '# Salt', '# Fog'])
})

test.each<[string, [string, number][]]>([
  ['an author’s name', [['Ada Quill', 14]]],
  [
    'a publisher’s name in the chapters’ type',
    [
      ['Harbour Press', 18],
      ['First published on the quay, in a shed.', 9],
    ],
  ],
])('%s under the book’s heads no chapter and is no part of one', (_, names) => {
  const lines: [string, number][] = ['Salt', 'Fog', 'Tar'].flatMap(name => [
    [name, 18],
    [RAIN, 11],
  ])
  const page = [['The Salt Road', 24] as const, ...names, ...lines].map(([text, height]) => ({ text, height }))
  expect(withHeadings([page], [])[0].match(/^# .*/gm)).toEqual(['# Salt', '# Fog', '# Tar'])
})

test('a contents page is known by the gaps before its page numbers', async () => {
  const { pdf } = await namedChapters(TITLES, 18)
  const page = pdf.insertPage(1, [420, 595])
  for (const [n, title] of TITLES.entries()) {
    page.drawText(title, { x: 50, y: 500 - 14 * n, size: 11 })
    page.drawText(`${n + 3}`, { x: 360, y: 500 - 14 * n, size: 11 })
  }
  const { chapters, leftOut } = await readBook(await pdf.save(), 'book.pdf')
  expect(chapters.map(({ title }) => title)).toEqual(TITLES)
  expect(leftOut?.map(({ text }) => text).join('\n')).toContain('Salt 4')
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
    // A browser writes the number first, and the hyphen where it cuts a word by itself. Others leave a hair before it.
    page.drawText(`${n}`, { x: 205, y: 30, size: 12 })
    page.drawText(cut, { x: 50, y: 520, size: 11, font })
    const hair = n === 3 ? 2 : 0
    page.drawText('-', { x: 50 + font.widthOfTextAtSize(cut, 11) + hair, y: 520, size: 11, font })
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

test('a hyphen between words keeps its blanks, also where it is written by itself', async () => {
  const pdf = await PDFDocument.create()
  const font = await pdf.embedFont(StandardFonts.TimesRoman)
  const page = pdf.addPage([420, 595])
  let x = 50
  for (const text of ['Nobody was on the quay ', '-', ' but Osric.']) {
    page.drawText(text, { x, y: 520, size: 11, font })
    x += font.widthOfTextAtSize(text, 11)
  }
  const { chapters } = await readBook(await pdf.save(), 'book.pdf', { keepShort: true })
  expect(chapters[0].text).toBe('Nobody was on the quay - but Osric.')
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

test('a small gap parts paragraphs, and the raised number of a note no sentence', async () => {
  const pdf = await PDFDocument.create()
  const font = await pdf.embedFont(StandardFonts.TimesRoman)
  const page = pdf.addPage([420, 595])
  const lines = [
    'It rained on the quay, and on the old bridge of',
    'Harrow nobody had seen the ferry since noon, so',
    'Osric went home, and that was that for one day.',
  ]
  for (const [n, text] of [...lines, ...lines].entries()) {
    // The second paragraph stands a quarter of a line lower.
    const y = 520 - 14 * n - (n < 3 ? 0 : 3.5)
    page.drawText(text, { x: 50, y, size: 11, font })
    if (n % 3 === 0) page.drawText('7', { x: 50 + font.widthOfTextAtSize(text, 11), y: y + 4, size: 7, font })
  }
  const { chapters } = await readBook(await pdf.save(), 'book.pdf', { keepShort: true })
  const told = lines.join(' ').replace('of ', 'of7 ')
  expect(chapters[0].text.split('\n\n').map(text => text.replace(/\s+/g, ' '))).toEqual([told, told])
})
