// Recorded, changed, changed back: what was recorded is there again, and the export asks nothing.

import { rmSync, statSync, truncateSync } from 'node:fs'
import { expect, test } from 'vitest'
import { PLAIN, sentences, testStudio } from '../each-test.fixture.ts'

const TALK = [
  '“The tide is late again this evening,” said Mara Quill. “It is never late when I am at home.”',
  '“Then the moon has lost her way once more,” said Osric Vane, and he went on mending the long net.',
  'Nobody on the whole of the quay said anything more about it until the lamps were lit.',
  '“I will go and look for her myself,” said Mara Quill, and she took the lantern from its hook.',
].join('\n\n')

async function recorded() {
  const made = testStudio()
  const { pid, cids } = await made.book([TALK], PLAIN)
  const { cast } = await made.studio.scanCast(pid, { ai: false })
  await made.record(pid)
  const chapter = () => made.studio.chapter(pid, cids[0])
  return { ...made, pid, cid: cids[0], cast: cast.map(({ key }) => key).sort(), chapter }
}

type Book = Awaited<ReturnType<typeof recorded>>

const quoteOf = (paragraph: number) => [paragraph, 0] as const

const ROADS: [string, (book: Book) => Promise<void>][] = [
  [
    'one narrator, and back to a full cast',
    async ({ studio, pid }) => {
      for (const mode of ['single', 'cast'] as const) await studio.update(pid, { settings: { mode } })
    },
  ],
  [
    'one narrator who records it too, and back',
    async ({ studio, pid, record }) => {
      await studio.update(pid, { settings: { mode: 'single' } })
      await record(pid)
      await studio.update(pid, { settings: { mode: 'cast' } })
    },
  ],
  [
    'another speaker, and the first again',
    async ({ studio, pid, cid, cast }) => {
      for (const key of [cast[1], null, cast[0]]) await studio.assignQuote(pid, cid, ...quoteOf(0), key)
    },
  ],
  [
    'two characters merged, and parted again',
    async ({ studio, pid, cid, cast }) => {
      await studio.castMerge(pid, cast[1], cast[0])
      const { key } = await studio.castAdd(pid, { name: 'Osric Vane', gender: 'male' })
      expect(key).toBe(cast[1])
      await studio.assignQuote(pid, cid, ...quoteOf(1), key)
    },
  ],
  [
    'a sentence reworded, and put back',
    async ({ studio, pid, cid, chapter }) => {
      const { paragraphs, lines } = await chapter()
      await studio.lineSay(pid, cid, lines[0].id, 'The tide is LATE again.')
      await studio.lineSay(pid, cid, lines[0].id, '')
      await studio.editParagraph(pid, cid, 2, 'Somebody laughed.')
      await studio.editParagraph(pid, cid, 2, paragraphs[2])
      await studio.replaceAll(pid, 'lantern', 'lamp')
      await studio.replaceAll(pid, 'took the lamp', 'took the lantern')
    },
  ],
  [
    'a search for the characters again',
    async ({ studio, pid }) => {
      await studio.scanCast(pid, { ai: false, fresh: true })
    },
  ],
  [
    'another voice that records everything, another speed, a respelling, and all of it back',
    async ({ studio, pid, record }) => {
      await studio.update(pid, { settings: { voices: { narrator: 'kokoro:am_adam' } } })
      await record(pid)
      await studio.update(pid, { settings: { speed: 1.2 } })
      await studio.pronounceSet(pid, 'quay', 'key')
      await studio.pronounceSet(pid, 'quay', '')
      await studio.update(pid, { settings: { speed: 1, voices: { narrator: 'kokoro:am_michael' } } })
    },
  ],
]

test.each(ROADS)('%s', async (_, changeAndBack) => {
  const book = await recorded()
  const { studio, pid, chapter, spoken, record, home } = book
  const takes = async () => (await chapter()).lines.map(({ text, voice, take }) => [text, voice, take?.file])
  const before = await takes()
  expect((await studio.summary(pid)).stats).toMatchObject({ toRecord: 0, lines: before.length })

  await changeAndBack(book)
  expect((await studio.summary(pid)).stats).toMatchObject({ toRecord: 0, new: 0, stale: 0 })
  expect(await takes()).toEqual(before)
  const said = spoken().length
  await record(pid)
  expect(spoken()).toHaveLength(said)
  await studio.update(pid, { credits: { open: false, close: false } })
  expect((await studio.exportBook(pid, { outDir: `${home}/Music`, format: 'flac' })).files).toHaveLength(1)
})

test('a take that the person chose, or locked, is theirs; another is not put in its place', async () => {
  const { studio, pid, cid, chapter, record } = await recorded()
  const narrator = (voice: string) => studio.update(pid, { settings: { voices: { narrator: voice } } })
  await narrator('kokoro:am_adam')
  await record(pid)
  const told = (await chapter()).lines.flatMap(({ id, voice }) => (voice === 'narrator' ? id : []))
  await studio.chooseTake(pid, cid, told[0], 0)
  await studio.lineStyle(pid, cid, told[1], null, true)
  await studio.lineStyle(pid, cid, told[0], { pauseAfter: 1 })
  const chosen = async () =>
    (await chapter()).lines
      .flatMap(({ id, take, status }) => (told.includes(id) ? `${take?.n} ${status}` : []))
      .slice(0, 2)
  expect(await chosen()).toEqual(['0 stale', '1 ok'])
  await narrator('kokoro:am_michael')
  expect(await chosen()).toEqual(['0 ok', '1 stale'])
  expect((await studio.summary(pid)).stats).toMatchObject({ toRecord: 0, locked: 1 })
})

test('a sentence that is said twice keeps what was set on it when the other one goes', async () => {
  const { studio, book, record } = testStudio()
  const refrain = 'Nobody on the quay spoke at all.'
  const { pid, cids } = await book(
    [[refrain, 'The wind rose that night.', refrain, 'Then it rained.'].join('\n\n')],
    PLAIN,
  )
  await record(pid)
  const [cid] = cids
  const { id } = (await studio.chapter(pid, cid)).lines.findLast(({ text }) => text === refrain)!
  await studio.lineStyle(pid, cid, id, { pauseAfter: 2 }, true)
  await studio.editParagraph(pid, cid, 0, '')
  const left = (await studio.chapter(pid, cid)).lines.filter(({ text }) => text === refrain)
  expect(left).toMatchObject([{ id, style: { pauseAfter: 2 }, locked: true, status: 'ok' }])
})

test('a reworded sentence keeps its pause and its direction, and another in its place has none', async () => {
  const { studio, pid, cid, chapter } = await recorded()
  const own = { pauseAfter: 1.2, instruct: 'out of breath' }
  const { lines } = await chapter()
  for (const { id } of lines) await studio.lineStyle(pid, cid, id, own, true)
  await studio.replaceAll(pid, 'lantern', 'lamp')
  const { id, text } = lines.find(line => line.text.startsWith('Nobody'))!
  await studio.editLine(pid, cid, id, text.replace('lamps', 'lights'))
  const now = (await chapter()).lines
  expect(now.map(({ style }) => style)).toEqual(lines.map(() => own))
  // The lock was for the take that it had.
  expect(now.filter(({ status }) => status === 'new')).toMatchObject([{ locked: false }, { locked: false }])
  await studio.editParagraph(pid, cid, 2, 'Somebody laughed.')
  expect((await chapter()).lines.find(line => line.text === 'Somebody laughed.')).toMatchObject({ style: {} })
})

test('a locked sentence whose sound was lost is recorded again with the others', async () => {
  const { studio, book, record } = testStudio()
  const { pid, cids } = await book([sentences(3)], PLAIN)
  await record(pid)
  const project = studio.project(pid)
  const chapter = project.chapter(cids[0])
  const [line] = chapter.lines
  await studio.lineStyle(pid, cids[0], line.id, null, true)
  rmSync(project.currentFile(chapter, line)!)
  // Half of another was never written.
  const other = project.currentFile(chapter, chapter.lines[1])!
  truncateSync(other, Math.round(statSync(other).size / 2))
  project.findLostSound(chapter)
  expect((await studio.summary(pid)).stats).toMatchObject({ toRecord: 2, locked: 0 })
  await record(pid)
  expect(line).toMatchObject({ status: 'ok', locked: true })
})
