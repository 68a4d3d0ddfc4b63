import { expect, test } from 'vitest'
import { splitParagraphs } from '../../speech/segment.ts'
import { readPlainText } from '../read-file.ts'
import { fromPaste } from './paste.ts'

const paragraphs = [
  'The boat went out before it was light, and nobody on the quay waved to it or called.',
  '“Where is she?”',
  '“Gone,” he said, and looked at the water as if it could be asked for something that it had taken.',
  'They waited till six. Then the lamp was put out, and each went home by a way of their own.',
]
/** Broken at some 60 signs, each first line set in by `indent`. */
const set = (indent: string) =>
  paragraphs.map(words => (indent + words).replace(/(.{40,62}) (?=\S)/g, '$1\n')).join('\n')

test.each(['    ', '\t'])('paragraphs that are only set in, by %j, stay paragraphs', indent => {
  const text = `Chapter 1\n\n${set(indent)}\n\nChapter 2\n\n${set(indent)}`
  for (const { chapters } of [{ chapters: readPlainText(text).parts }, fromPaste(text)])
    expect(chapters.map(chapter => splitParagraphs(chapter.text))).toEqual([paragraphs, paragraphs])
})

test('so do those that a wide blank sets in, under their headings', () => {
  const told = '雨下了三天，谁也不知道那条船为什么还停在码头边。玛拉看了看海，又看了看老人，一句话也没有说。'
  const page = Array.from({ length: 12 }, () => `　　${told}`.replace(/(.{20})/g, '$1\n')).join('\n')
  const { chapters } = fromPaste(`第一章\n${page}\n第二章\n${page}`)
  expect(chapters.map(({ title, text }) => [title, text.split('\n\n').length])).toEqual([
    ['第一章', 12],
    ['第二章', 12],
  ])
})

test.each([
  [
    'verse',
    'The boats go out before the light is on the water\n  and nobody is there to wave\nThe gull is on the quay and looks as if it knew\n  that nobody will come again\nThe lamp is out\n  and so is she\nThe lamp is out\n  and so am I.',
  ],
  [
    'verse in Chinese',
    '雨下了三天\n船还停在码头边\n　　灯灭了\n谁也不说话\n　　海很静\n我们也很静\n　　雨停了\n谁也不走。',
  ],
  [
    'speeches',
    'MARA. The boat went out before it was light, and\n    nobody on the quay waved to it.\nTOM. They waited till six, and then the lamp was\n    put out, and each went home.\nMARA. By a way of their own, as they always did, and\n    nobody said a word.',
  ],
])('%s that is set in stays as it is', (_, text) => {
  expect(fromPaste(text).chapters[0].text).toBe(text)
})

test('headings between paragraphs that a tab sets in, as in chapters pasted from Word, stay lines of their own', () => {
  const names = ['Chapter 1', 'Chapter 2', 'Chapter 3']
  const page = Array.from({ length: 4 }, () => paragraphs.map(words => `\t${words}`)).flat()
  const { chapters } = fromPaste(names.flatMap(name => [name, ...page]).join('\n'))
  expect(chapters.map(({ title }) => title)).toEqual(names)
})
