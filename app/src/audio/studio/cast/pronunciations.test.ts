import { expect, test } from 'vitest'
import { testStudio } from '../each-test.fixture.ts'

test('a name that is a word too is said otherwise only as a name', async () => {
  const { studio, book } = testStudio()
  const { pid, cids } = await book(['They went to Nice on a nice day, and MARA was late.'])
  expect(await studio.pronounceSet(pid, 'Nice', 'NEESE')).toMatchObject({ affected: 1 })
  await studio.pronounceSet(pid, 'Mara', 'MAH-ra')
  const [{ spoken }] = studio.project(pid).chapter(cids[0]).lines
  expect(spoken).toBe('They went to NEESE on a nice day, and MAH-ra was late.')
})

test('a word typed with a capital is said so wherever it stands', async () => {
  const { studio, book } = testStudio()
  const { pid, cids } = await book(['Draught after draught came in.'])
  expect(await studio.pronounceSet(pid, 'Draught', 'draft')).toMatchObject({ affected: 1 })
  expect(studio.project(pid).chapter(cids[0]).lines[0].spoken).toBe('draft after draft came in.')
})

test('respellings are asked for in syllables of the book’s language', async () => {
  const { studio, book, answerWith, asked } = testStudio()
  const { pid, cids } = await book(['Da flirrten Khediven.\n\nNachts flirrten Khediven.'], { lang: 'de' })
  const live = studio.project(pid)
  const chapter = live.chapter(cids[0])
  for (const line of chapter.lines)
    live.addTake(chapter, line, { m: { heard: line.text.replace('flirrten', 'kamen') } })
  answerWith(() => ({ items: [] }))
  await studio.pronounceSuggest(pid)
  await studio.pronounceMisreads(pid, { ai: true })
  expect(asked).toEqual(Array(2).fill(expect.stringContaining('plain German syllables')))
})
