import { expect, test } from 'vitest'
import { chaptersAmong } from '../../cleanup/index.ts'
import { readMarkdown } from './markdown.ts'

const read = (text: string) => {
  const { title, author, parts } = readMarkdown(text, { keepShort: true })
  return { title, author, chapters: chaptersAmong(parts).map(chapter => [chapter.title, chapter.text]) }
}

test('the book’s name and by-line stand over its chapters', () => {
  expect(read('# My *Book*\n\nby Jane Doe\n\n> Salt is slow.\n\n## One\n\nText.\n\n## Two\n\nMore.')).toEqual({
    title: 'My Book',
    author: 'Jane Doe',
    chapters: [
      ['One', 'Text.'],
      ['Two', 'More.'],
    ],
  })
})

test('marks that are no words go', () => {
  const text = `Title
=====

- one \`two\`
- three [four](http://a.example/x_(y)) ![pic](p.png)
1. five\\*

---

#### Low ##
> said

C# # ##`
  expect(read(text).chapters).toEqual([
    ['Title', 'one two\n\nthree four \n\n1. five*\n\n* * *\n\nLow\nsaid\n\nC# # ##'],
  ])
})

test('a manuscript’s notes are numbered behind its text, and where it is read aloud they stay where they are written', () => {
  const text =
    '# One[^h]\n\nIt rose.[^1] It fell.[^b][^gone]\n\n[^1]: *Tides*, in a box\nof 1902.\n[^h]: Of the name.\n\n# Two\n\nAgain.[^1]\n\n[^1]: [Ibid](http://a.example).\n[^b]: Told &amp; sold.\n\n\tHe went home.\n\n[^c]: Unasked.'
  const chapters = (marks: boolean) =>
    readMarkdown(text, { keepShort: true, marks }).parts.map(({ title, text }) => [title, text.split(/\s*\n\s*/)])
  expect(chapters(true)).toEqual([
    ['One', ['It rose.² It fell.³']],
    ['Two', ['Again.⁴', 'He went home.', 'Unasked.']],
    ['Notes', ['1. Of the name.', '2. *Tides*, in a box of 1902.', '3. Told & sold.', '4. Ibid.']],
  ])
  expect(chapters(false)).toEqual([
    ['One', ['It rose. It fell.', '*Tides*, in a box', 'of 1902.', 'Of the name.']],
    ['Two', ['Again.', 'Ibid.', 'Told & sold.', 'He went home.', 'Unasked.']],
  ])
})

test.each(['# Notes', '### Footnotes', '**Notes**', '---'])('“%s” over nothing but notes goes with them', over => {
  const chapters = ['One', 'Two'].map(name => `# ${name}\n\nIt rose.[^1] \`[^1]\`\n\n${over}\n\n[^1]: Of ${name}.\n\n`)
  expect(readMarkdown(chapters.join(''), { keepShort: true, marks: true }).parts).toEqual([
    { title: 'One', text: 'It rose.¹' },
    { title: 'Two', text: 'It rose.²' },
    { title: 'Notes', text: '1. Of One.\n\n2. Of Two.' },
  ])
})

test('what programs for notes hide is no part of the story; a scene between two signs is, a sum and a curse', () => {
  const told =
    'It rose by 20 %% or 30 %% a year.\n\n%% ~ %%\n\n“What the #%%@! is this #%%@! thing?”\n\n%%\n\nHe left.\n\n%%'
  expect(read(`# Tide\n\nIt rained.%% Ask Anna. %%\n\n${told}`).chapters).toEqual([['Tide', `It rained.\n\n${told}`]])
})

test('a table keeps its rows, without the line that parts its head from them', () => {
  const text = '# Bread\n\n| Gas | °C |\n|:--- | ---:|\n| 4 | - |\n\nGas | °C\n--- | ---\n4 | 180\n\n---\n\nEat.'
  expect(read(text).chapters).toEqual([['Bread', '| Gas | °C |\n| 4 | - |\n\nGas | °C\n4 | 180\n\n* * *\n\nEat.']])
  expect(read('# Bread\n\nMix.\n\n|--|\n\nEat.').chapters).toEqual([['Bread', 'Mix.\n\n|--|\n\nEat.']])
})

test('speech keeps its dash, a list that holds none has no signs', () => {
  const text = '# Соль {#соль}\n\n- Нет, - сказал он.\n\n- Да.\n\nОна взяла:\n- соль\n- хлеб'
  expect(read(text).chapters).toEqual([
    ['Соль', expect.stringMatching(/^- Нет, - сказал он\.\s+- Да\.\s+Она взяла:\s+соль\s+хлеб$/)],
  ])
  expect(read('# Bread\n\n- Is it baked?\n- Eat it!').chapters).toEqual([['Bread', 'Is it baked?\n\nEat it!']])
})

test('a picture that stands behind the last chapter is no text of it', () => {
  const source = `# Tide\n\nIt rose ![][image1].\n\n[image1]: <data:image/png;base64,${'iVBORw0KGgo'.repeat(9)}>`
  expect(read(source).chapters).toEqual([['Tide', 'It rose .']])
})

test('poets set lines in by character references', () => {
  expect(read('# Tide\n\nThe boats\n&nbsp;&nbsp;knock &mdash; &amp; rest').chapters).toEqual([
    ['Tide', 'The boats\n\u00a0\u00a0knock — & rest'],
  ])
})

test.each([
  ['---\ntitle: \'A "Road"\'\nAuthor : Jo\n...\nText', 'A "Road"', 'Jo'],
  ['---\ntitle: Untitled 2\nauthor: admin\n---\nText', '', ''],
  ['---\nNo settings here\n---\nText', '', ''],
])('settings in %j', (text, title, author) => expect(read(text)).toMatchObject({ title, author }))
