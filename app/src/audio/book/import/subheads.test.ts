import { strToU8 } from 'fflate'
import { expect, test } from 'vitest'
import { scan } from '../../../main/book-rules/index.ts'
import { readBook } from './read-file.ts'

type Piece = [level: number, words: string, text?: string]
const page = (pieces: Piece[]) =>
  strToU8(
    `<html><body>${pieces.map(([level, words, text]) => `<h${level}>${words}</h${level}>${text ? `<p>${text}</p>` : '<p> </p>'}`).join('')}</body></html>`,
  )
const chaptersOf = async (pieces: Piece[], options = { keepShort: true, marks: true }) =>
  (await readBook(page(pieces), 'book.html', options)).chapters.map(({ title, text }) => [title, ...text.split('\n\n')])

const recipe = (name: string, n: number): Piece[] => [
  [2, name],
  [3, 'Ingredients', `${n} eggs`],
  [3, 'Method', `Boil them for ${n} minutes.`],
]

test('what stands under each recipe’s name stays in the recipe, and its name over it', async () => {
  const book: Piece[] = [
    [1, 'Soups', 'All of them are hot.'],
    ...recipe('Broth', 1),
    ...recipe('Leek', 2),
    ...recipe('Pea', 3),
  ]
  expect(await chaptersOf(book)).toEqual([
    ['Soups', 'All of them are hot.'],
    ...['Broth', 'Leek', 'Pea'].map((name, n) => [
      name,
      '__Ingredients__',
      `${n + 1} eggs`,
      '__Method__',
      `Boil them for ${n + 1} minutes.`,
    ]),
  ])
})

test('so they do in an audiobook, as words to be read', async () => {
  const long = 'She stirred the pot and told him of the war. '.repeat(70)
  const book: Piece[] = [
    [1, 'Before you begin', long],
    ...recipe('Broth', 1),
    ...recipe('Leek', 2),
    ...recipe('Pea', 3),
  ]
  const [, broth] = await chaptersOf(book, { keepShort: false, marks: false })
  expect(broth).toEqual(['Broth', 'Ingredients', '1 eggs', 'Method', 'Boil them for 1 minutes.'])
})

test('no numbered chapter holds chapters, however long its sections are, and parts and names stay theirs', async () => {
  const long = 'The register says what a loaf cost in the year after the walls fell. '.repeat(60)
  const chapter = (n: number, ...sections: string[]): Piece[] => [
    [1, `Chapter ${n} The Walls`, 'An epigraph.'],
    ...sections.flatMap((name): Piece[] => [
      [2, name, long],
      [3, `A note on ${name}`, long],
    ]),
  ]
  const book: Piece[] = [
    [1, 'Introduction', long],
    [1, 'Part One The Fall'],
    ...chapter(1, 'Prices', 'Who stayed?'),
    ...chapter(2, 'Prices'),
    [1, 'Part Two The City'],
    ...chapter(3, 'Salt', 'Alum'),
    [2, 'Epilogue', long],
    [1, 'Bibliography'],
    [2, 'Archives', 'Dubrovnik, in the old customs house.'],
    [2, 'Books', 'Doukas, in the edition of 1958.'],
  ]
  const chapters = await chaptersOf(book)
  expect(chapters.map(([title]) => title)).toEqual([
    'Introduction',
    'Part One The Fall — Chapter 1 The Walls',
    'Chapter 2 The Walls',
    'Part Two The City — Chapter 3 The Walls',
    'Epilogue',
    'Bibliography',
  ])
  expect(scan(chapters.map(([title, ...text]) => ({ title, text: text.join('\n\n') }))).findings).not.toContainEqual(
    expect.objectContaining({ kind: 'leftover' }),
  )
  const inside = chapters[1].filter(line => line !== long.trim())
  expect(inside.slice(1)).toEqual([
    'An epigraph.',
    '__Prices__',
    '__A note on Prices__',
    '__Who stayed?__',
    '__A note on Who stayed?__',
  ])
})

test.each<[string, Piece[], string[]]>([
  [
    'a section’s name stays over its first piece',
    [
      [1, 'Tide'],
      [2, 'Harbour', 'Knock.'],
      [2, 'Salt', 'Take it.'],
      [1, 'Ebb'],
      [2, 'Letter', 'Dear M.'],
    ],
    ['Tide — Harbour', 'Salt', 'Ebb — Letter'],
  ],
  [
    'the book’s own name over its first chapter is none of it',
    [
      [1, 'The Salt Road'],
      [2, 'Fog', 'It rained.'],
      [2, 'Tar', 'It stopped.'],
    ],
    ['Fog', 'Tar'],
  ],
  [
    'chapters that each part names anew stay chapters, as they tell more than a recipe does',
    ['Summer', 'Autumn', 'Winter'].flatMap((part): Piece[] => [
      [1, part],
      ...['Mara', 'Tom'].map((name): Piece => [2, name, `${part} was late. `.repeat(150)]),
    ]),
    ['Summer — Mara', 'Tom', 'Autumn — Mara', 'Tom', 'Winter — Mara', 'Tom'],
  ],
  [
    'chapters under a part that has a mere number stay chapters',
    ['I', 'II', 'III'].flatMap((part): Piece[] => [
      [1, part, 'The sea gives nothing back.'],
      [2, `The Quay ${part}`, 'It rained. '.repeat(600)],
      [2, `The Boat ${part}`, 'It snowed. '.repeat(600)],
    ]),
    ['I', 'The Quay I', 'The Boat I', 'II', 'The Quay II', 'The Boat II', 'III', 'The Quay III', 'The Boat III'],
  ],
  [
    'what stands under names or parts alone stays a chapter, and so does what only the last chapter holds',
    [
      [1, 'Part 1'],
      [2, 'The Quay', 'It rained.'],
      [2, 'The Boat', 'It snowed.'],
      ...[1, 2, 3, 4].map((n): Piece => [1, `Chapter ${n}`, 'She rowed.']),
      [2, 'Thanks', 'To all.'],
    ],
    ['Part 1 — The Quay', 'The Boat', 'Chapter 1', 'Chapter 2', 'Chapter 3', 'Chapter 4', 'Thanks'],
  ],
  [
    'chapters that are named for who tells them stay chapters',
    [
      ...[1, 2, 3, 4].flatMap((n): Piece[] => [
        [1, `Chapter ${n}`],
        [2, n % 2 ? 'Mara' : 'Tom', 'I saw it.'],
      ]),
      [1, 'Part Two'],
      ...['Mara', 'Tom', 'Mara', 'Tom', 'Mara'].map((name): Piece => [2, name, 'I saw it too.']),
    ],
    [
      'Chapter 1: Mara',
      'Chapter 2: Tom',
      'Chapter 3: Mara',
      'Chapter 4: Tom',
      'Part Two — Mara',
      'Tom',
      'Mara',
      'Tom',
      'Mara',
    ],
  ],
])('%s', async (_, book, titles) => expect((await chaptersOf(book)).map(([title]) => title)).toEqual(titles))
