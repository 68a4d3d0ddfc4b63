import { expect, test } from 'vitest'
import * as books from '../../../../test/books/index.ts'
import { PersonError } from '../../../common/errors.ts'
import { decodeBytes } from '../../../common/language/decode.ts'
import { cleanText } from '../cleanup/index.ts'
import { readBook } from './read-file.ts'

const { STORY } = books
const bytes = (text: string) => new TextEncoder().encode(text)

/** The story as it is read aloud: cleaned, whatever the lines and paragraphs were set like. */
const spoken = (text: string, title: string) => cleanText(text, { title }).text.replace(/\s+/g, ' ')
const STORY_TOLD = STORY.chapters.map(({ title, paragraphs }) => [title, paragraphs.join(' ')])

/** The chapters of the old book, which are numbered as such books are. */
const OLD = STORY_TOLD.map(([title, text], n) => [title.replace(/\d/, ['I', 'II', 'III'][n]), text])

/** A file's name, its bytes, the author it names and its chapters when they are not the story's own. */
const FILES: [name: string, make: () => Uint8Array | Promise<Uint8Array>, author: string, told?: string[][]][] = [
  ['word.docx', books.fromWord, STORY.author, [...STORY_TOLD, ['Notes', 'The ferry ran until 1931.']]],
  ['The_Salt_Road.docx', books.fromLibreOffice, ''],
  ['converted.epub', books.converted, STORY.author],
  ['hand-made.epub', () => books.handMade(), STORY.author],
  ['one-file.epub', books.oneFile, STORY.author],
  ['old-book.txt', () => bytes(books.gutenberg()), STORY.author, OLD],
  ['The Salt Road.text', () => books.latin(books.typed()), ''],
  ['The Salt Road', () => Buffer.from(`\ufeff${books.typed()}`, 'utf16le'), ''],
  ['draft.md', () => bytes(books.markdown()), STORY.author],
  ['page.htm', books.webPage, ''],
  ['The Salt Road.fb2', () => bytes(books.fictionBook()), ''],
  ['The Salt Road.rtf', () => bytes(books.textEdit()), ''],
  ['The  Salt Road.RTF', () => bytes(books.wordRtf()), ''],
  ['The Salt Road.pdf', books.setPages, STORY.author],
]

test.each(FILES)('reads %s whole', async (name, make, author, told = STORY_TOLD) => {
  const book = await readBook(await make(), name)
  expect(book.title).toBe(STORY.title)
  expect(book.author).toBe(author)
  expect(book.chapters.map(({ title, text }) => [title, spoken(text, title)])).toEqual(told)
})

test('tells what came off before the chapters were looked for', async () => {
  const book = await readBook(bytes(books.gutenberg()), 'old.txt')
  expect(book).toMatchObject({
    stripped: 2,
    pictures: 1,
    pictureSamples: ['The estuary at dawn. CHAPTER II: Salt'],
    warnings: [],
  })
})

test('the licence goes from a file in which its last line looks like a heading', async () => {
  const lines = [
    books.typed(),
    'THE END',
    '*** END OF THE PROJECT GUTENBERG EBOOK SALT ***',
    'Updated editions will follow.',
  ]
  const rtf = `{\\rtf1 ${lines.join('\n\n').replace(/\n+/g, '\\par ')}}`
  const { chapters } = await readBook(bytes(rtf), 'old.rtf')
  expect(chapters.map(({ title }) => title)).toEqual(STORY.chapters.map(({ title }) => title))
  expect(spoken(chapters[2].text, '')).toMatch(/its own accounts.” THE END$/)
})

test('of two volumes in one file each loses its licence alone', async () => {
  const licence = (end: string) => `*** ${end} OF THE PROJECT GUTENBERG EBOOK SALT ***`
  const volume = (n: number) => [
    'This ebook is for the use of anyone anywhere.',
    licence('START'),
    ...[2 * n - 1, 2 * n].flatMap(chapter => [`Chapter ${chapter}`, ...STORY.chapters[n].paragraphs]),
    licence('END'),
    'Updated editions will replace the previous one.',
  ]
  const volumes = [volume(1), volume(2)]
  const pages = volumes.flatMap((lines, n) => {
    const at = [0, ...lines.flatMap((line, at) => (line.startsWith('Chapter') ? at : []))]
    return at.map((from, page) => [
      `v${n}p${page}`,
      lines.slice(from, at[page + 1]).map(line => (line.startsWith('Chapter') ? `<h2>${line}</h2>` : `<p>${line}</p>`)),
    ])
  })
  const epub = books.pages(Object.fromEntries(pages.map(([name, lines]) => [name, (lines as string[]).join('')])))
  for (const [name, file] of [
    ['a.txt', bytes(volumes.flat().join('\n\n'))],
    ['a.epub', epub],
  ] as const) {
    const { chapters } = await readBook(file, name)
    expect(chapters.map(({ title }) => title)).toEqual([1, 2, 3, 4].map(n => `Chapter ${n}`))
  }
})

const NO_TEXT = /^No text was found in this file/
test.each([
  ['scanned.pdf', books.scanned, /^This PDF has no text in it \(it is probably scanned pages\)/],
  ['empty.txt', () => bytes(' \n'), NO_TEXT],
  ['film.txt', () => new Uint8Array(5000), NO_TEXT],
  ['really-word.txt', books.fromWord, NO_TEXT],
  ['really-text.docx', () => bytes('Hello'), /^This Word file is damaged/],
  ['really-text.epub', () => bytes('Hello'), /^This EPUB is damaged, so it can’t be read/],
  ['really-text.pdf', () => bytes('Hello'), /^This PDF is damaged/],
  ['locked.docx', () => Uint8Array.of(0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1), /^This Word file is locked/],
  ['tags.html', () => bytes('<b>'.repeat(700_000)), /^This file holds far more than any book/],
  ['old.doc', () => bytes('x'), /^Quillane Forge can’t read \.doc files yet\. Use a text/],
])('says why %s can’t be read', async (name, make, sentence) => {
  const failure = await readBook(await make(), name).catch(error => error)
  expect(failure).toBeInstanceOf(PersonError)
  expect(failure.message).toMatch(sentence)
})

const encoded = (text: string, label: string) => {
  const signs = new TextDecoder(label).decode(Uint8Array.from({ length: 256 }, (_, code) => code))
  return Uint8Array.from(text, sign => signs.indexOf(sign))
}
const rain = '<p>Шёл дождь.</p>'
test.each([
  ['book.fb2', '<?xml version="1.0" encoding="windows-1251"?><FictionBook><body>', 'windows-1251'],
  ['page.html', '<html><head><meta http-equiv=Content-Type content="text/html; charset=koi8-r"><body>', 'koi8-r'],
  ['page.htm', "<html><head><meta charset='windows-1251'><body>", 'utf-8'],
  ['page.htm', '<html><head><meta charset="no-such-set"><body>', 'utf-8'],
])('%s that begins %j is read as it was written', async (name, start, label) => {
  const page = label === 'utf-8' ? bytes(start + rain) : encoded(start + rain, label)
  expect((await readBook(page, name)).chapters[0].text).toBe('Шёл дождь.')
})

test.each([
  ['windows-1251', 'За воротами снег стих, и никто не знал, чья это кровь.'],
  ['koi8-r', 'За воротами снег стих, и никто не знал, чья это кровь.'],
  ['ibm866', 'За воротами снег стих, и никто не знал, чья это кровь.'],
  ['windows-1253', 'Το χιόνι σταμάτησε και κανείς δεν ήξερε ποιανού ήταν το αίμα.'],
  ['iso-8859-7', 'Άλλη μια νύχτα πέρασε και κανείς δεν ήξερε ποιανού ήταν το αίμα.'],
  ['windows-1255', 'השלג פסק, ואיש לא ידע של מי הדם.'],
  ['windows-1256', 'توقف الثلج ولم يعرف أحد لمن كان الدم.'],
  ['windows-1250', 'Łódź odpłynęła o świcie, a Źrebięcki liczył krople. Żądło tkwiło głębiej.'],
  ['iso-8859-2', 'Łódź odpłynęła o świcie, a Źrebięcki liczył krople. Żądło tkwiło głębiej.'],
  ['windows-1250', 'Při řece úpěl žluťoučký kůň, sněžilo a nikdo nevěděl, čí je krev na břehu.'],
  ['windows-1254', 'Kar durmuştu ve kanın kime ait olduğunu kimse bilmiyordu. Işıklar yanıyor, kız şarkı söylüyordu.'],
  // A name from elsewhere doesn't make it another language's.
  ['windows-1250', `${'Az őr a tűzhöz ült, és szótlanul fűtötte. '.repeat(9)}Jäger úr is megjött.`],
  ['iso-8859-2', `${'Při řece úpěl žluťoučký kůň a padal sníh. '.repeat(9)}Přišel i Ibrahimović.`],
  ['windows-1254', `${'Işıklar yanıyor, kız şarkı söylüyordu. '.repeat(9)}García da geldi.`],
  ['windows-1252', 'Le garçon était là où l’été s’achève, près du hêtre. Où ça ? À Noël, bien sûr.'],
  ['windows-1252', 'Snjórinn hætti og enginn vissi hver ætti blóðið. Það var þá, sagði hún, og hló ýmist eða þagði.'],
  ['windows-1252', 'Così Søren disse di sì, e lì rimase. Jørgen partì.'],
  ['windows-1252', 'Þetta er nýtt, þú ert hér, og hún þýddi það.'],
  ['windows-1252', 'The tank held 5m³of water and 3m³of oil.'],
  ['windows-1252', 'O menino não sabia de quem eram as mãos; os corações põem-se à mesa.'],
])('plain text in %s has its letters: %s', async (label, text) => {
  const signs = decodeBytes(
    Uint8Array.from({ length: 256 }, (_, code) => code),
    label,
  )
  const old = Uint8Array.from(text, sign => signs.indexOf(sign))
  expect((await readBook(old, 'book.txt')).chapters[0].text).toBe(text)
})

test.each([
  'За воротами снег стих.\nНикто не знал, чья это кровь.',
  'The snow had stopped,\nand nobody knew whose blood it was.',
])('UTF-16 needs no mark, and a stray zero makes none: %s', async text => {
  const read = async (file: Uint8Array) => (await readBook(file, 'book.txt')).chapters[0].text
  expect(await read(Buffer.from(text, 'utf16le'))).toBe(text)
  expect(await read(Buffer.from(text, 'utf16le').swap16())).toBe(text)
  expect(await read(bytes(`${text.repeat(3)}\n\0`))).toContain(text)
})

test('a rich text keeps its typed chapters beside a line that begins with #, and no stars in their names', async () => {
  const chapter = (number: string) =>
    `{\\b ${number}}\\par {\\b Tom}\\par The boat went out.\\par # 12 Harbour Road\\par `
  const rtf = bytes(`{\\rtf1 ${['ACT ONE', 'ACT TWO'].map(chapter).join('')}}`)
  const { chapters } = await readBook(rtf, 'a.rtf', { keepShort: true, marks: true })
  const text = 'The boat went out.\n\n# 12 Harbour Road'
  expect(chapters).toEqual(['Act One: Tom', 'Act Two: Tom'].map(title => ({ title, text })))
})

test.each([
  ['NOTICE.', 'Persons who look for a moral in this story will be put ashore without their coats.', 'Notice'],
  ['Author’s Note', 'There is no such island. There was a ferry, though, and it ran until 1931.', 'Author’s Note'],
  [
    'THE STORM',
    'The wind came up at four, and by five nobody on the quay could hear the bell. '.repeat(3),
    'The Storm',
  ],
  ['MARA ELLISON', '“The sea keeps what it takes, and gives back nothing but the wood of our boats.” — Old saying', ''],
  ['ADA QUILL', `Ada Quill lives on an island. ${'She has a dog, two boats and no time for either. '.repeat(4)}`, ''],
  [
    'HARBOUR PRESS',
    `This is a work of fiction. ${'Names and places are made up, and so are all the boats. '.repeat(4)}`,
    '',
  ],
])(
  'a manuscript keeps its page before Chapter 1 under "%s", but a motto, an author and a printer head none',
  async (heading, page, title) => {
    const chapters = ['Chapter 1', 'Chapter 2'].flatMap(name => [
      name,
      'The boat went out, and nobody waved. '.repeat(50),
    ])
    for (const gap of ['\n', '\n\n']) {
      const file = bytes(['THE SALT ROAD', heading, page, ...chapters].join(gap))
      const book = await readBook(file, 'a.txt', { keepShort: true })
      expect(book.chapters.map(chapter => chapter.title)).toEqual([...(title ? [title] : []), 'Chapter 1', 'Chapter 2'])
    }
  },
)

test('a long opening of a manuscript stays whole, whatever stands in it', async () => {
  const told = 'The wind came up at four, and by five nobody on the quay could hear the bell. '.repeat(40).trim()
  const file = [
    'THE SALT ROAD',
    'For Tom, who never learned to row.',
    'THE STORM',
    told,
    'Chapter 1',
    told,
    'Chapter 2',
    told,
  ]
  const { chapters } = await readBook(bytes(file.join('\n\n')), 'a.txt', { keepShort: true })
  expect(chapters[0].text).toBe(`For Tom, who never learned to row.\n\nTHE STORM\n\n${told}`)
})

test('letters that a Mac took apart are whole again, and a stress stays where it is', async () => {
  const text = 'Źrebięcki i Ёлкин: 한글, が. Ста́рый за́мок.'
  const book = await readBook(bytes(text.normalize('NFD')), `${'Żądło'.normalize('NFD')}.txt`)
  expect([book.title, book.chapters[0].text]).toEqual(['Żądło', text])
})

test('names chapters that have no title', async () => {
  const book = await readBook(books.pages({ a: '<p>One.</p>', b: '<p>Two.</p>' }), 'plain.epub', { keepShort: true })
  expect(book.chapters).toEqual([
    { title: 'Chapter 1', text: 'One.' },
    { title: 'Chapter 2', text: 'Two.' },
  ])
})
