import { expect, test } from 'vitest'
import type { Source } from '../../../common/records/book-record.ts'
import { wordSig } from '../../../common/records/same-chapters.ts'
import { isOf } from './book-now.ts'
import { hashesOf } from './source.ts'

test('a check is of its text, also of a song that gives no sample; one from before samples were kept is made again', () => {
  const song = 'La la la la, la la la la.\n'.repeat(30)
  const story = Array.from({ length: 40 }, (_, n) => `On day ${n} the ferry stayed at mooring ${n * 7}.`).join('\n')
  const source: Source = {
    kind: 'book',
    name: '',
    title: '',
    author: '',
    chapters: [song, story].map((text, n) => ({ title: `${n}`, text })),
  }
  const chapters = source.chapters.map(({ title, text }, n) => ({
    title,
    hash: hashesOf(source)[n],
    words: 240,
    sig: wordSig(text),
  }))
  expect([chapters[0].sig.length, isOf({ chapters }, source)]).toEqual([0, true])
  expect(isOf({ chapters: chapters.map(chapter => ({ ...chapter, sig: [] })) }, source)).toBe(false)
})
