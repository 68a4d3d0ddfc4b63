import { expect, test } from 'vitest'
import { answerTo } from '../../../../stand-ins/engines/answers/index.ts'
import { sentences, testStudio } from '../each-test.fixture.ts'
import { batchesOf, carryAttribution } from './translate.ts'

const standIn = (content: string) => answerTo({ messages: [{ role: 'user', content }] })

test('batches hold 12 paragraphs or 5,000 characters', () => {
  const sizes = (lengths: number[]) => batchesOf(lengths.map(n => 'x'.repeat(n))).map(({ length }) => length)
  expect(sizes(Array(30).fill(20))).toEqual([12, 12, 6])
  expect(sizes([3000, 2000, 1, 6000, 1])).toEqual([2, 1, 1, 1])
})

test.each([
  ['as many quotes', { '0:0': 'ann', '0:1': 'bob' }, ['“a” x “b”'], { '0:0': 'ann', '0:1': 'bob' }, []],
  [
    'more quotes of one speaker',
    { '0:0': 'ann', '0:1': 'ann' },
    ['“a” “b” “c”'],
    { '0:0': 'ann', '0:1': 'ann', '0:2': 'ann' },
    [],
  ],
  ['more quotes of two', { '0:0': 'ann' }, ['“a” “b” “c”'], {}, ['0:0', '0:1', '0:2']],
  ['another paragraph', { '0:0': 'ann', '0:1': 'ann' }, ['“a”', '“b”'], {}, ['0:0', '1:0']],
])('speakers are carried over %s', (_, said, paragraphs, attribution, unsure) => {
  const source = { paragraphs: ['“One,” and “two.”'], scenes: [], attribution: said }
  expect(carryAttribution(source, paragraphs)).toMatchObject({ attribution, unsure })
})

test('the copy is read by the same cast, in voices that speak its language', async () => {
  const { studio, book, answerWith, news } = testStudio()
  const { pid } = await book(['“We sail tonight, whatever the weather,” said Mara.\n\n* * *\n\nAnd they did.'], {
    engine: 'edge',
  })
  await studio.scanCast(pid)
  await studio.castUpdate(pid, 'mara', { voice: 'edge:en-GB-SoniaNeural' })
  const { data: before } = await studio.pronounceSet(pid, 'Mara', 'MAH-ra')
  // An answer for several paragraphs never lines up: they are asked for one by one.
  answerWith(question => (question.includes('[1] ') ? { paras: ['one'] } : standIn(question)))
  await expect(studio.translate(pid, 'xx')).rejects.toThrow('Choose a language.')
  const copy = await studio.translate(pid, 'fr')
  expect(copy.data).toMatchObject({
    title: '(French) The Ninth Boat',
    source: { kind: 'translation', from: pid, lang: 'fr' },
    pronounce: [],
    cast: [{ key: 'mara', voice: null }],
    settings: { lang: 'fr', mode: 'cast', voices: { male: 'edge:de-DE-FlorianMultilingualNeural' } },
  })
  const chapter = await studio.chapter(copy.id, copy.chapters[0].id)
  expect(chapter).toMatchObject({ title: '(French) Chapter 1', scenes: [1] })
  expect(chapter.lines.map(({ voice }) => voice)).toContain('mara')
  expect(news.translate.at(-1)).toMatchObject({ pid, done: 2, of: 3 })
  expect((await studio.summary(pid)).data).toEqual(before)
})

test('a Stop while paused, and an AI that answers nonsense, leave no copy', async () => {
  const { studio, book, answerWith, news, asked } = testStudio()
  const { pid } = await book([sentences(2)])
  answerWith(standIn)
  const translating = studio.translate(pid, 'de').catch(error => error)
  expect(studio.pauseTranslate(true)).toBe(true)
  await expect.poll(() => news.translate.at(-1)?.paused).toBe(true)
  expect(studio.list().filter(({ unfinished }) => unfinished)).toHaveLength(1)
  await expect(studio.translate(pid, 'fr')).rejects.toThrow('A translation is already running.')
  studio.cancelTranslate()
  expect(await translating).toMatchObject({ message: 'Translation stopped.', cancelled: true })

  asked.length = 0
  answerWith(() => 'Certainly!')
  await expect(studio.translate(pid, 'de')).rejects.toThrow('The translation didn’t line up with the book')
  expect(asked).toHaveLength(4)
  expect(studio.list().map(({ id }) => id)).toEqual([pid])
  expect(studio.pauseTranslate(true)).toBe(false)
})
