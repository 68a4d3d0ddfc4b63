import { expect, test } from 'vitest'
import { PLAIN, sentences, testStudio } from '../each-test.fixture.ts'

test('a chapter that its author parts by hand keeps its recordings and its speakers', async () => {
  const { studio, book, record, spoken } = testStudio()
  const first = '“The boat is late tonight, and so are we,” said Ann.\n\nNobody came.'
  const second = `“We should wait for it until the morning,” said Osric.\n\n“Yes.”\n\n${sentences(2)}`
  const { pid, cids } = await book([`${first}\n\n${second}`, 'Nobody came.'], { ...PLAIN, mode: 'cast' })
  await studio.scanCast(pid, { ai: false })
  const speakers = (await studio.chapter(pid, cids[0])).lines.map(({ voice, text }) => `${voice} ${text}`)
  await record(pid)
  const before = spoken().length

  await studio.addChapter(pid, 'Dusk', first)
  const { chapters } = await studio.addChapter(pid, 'Dawn', second)
  const { stats } = await studio.removeChapter(pid, cids[0])
  expect(stats).toMatchObject({ toRecord: 0, ok: stats.lines })
  const parts = await Promise.all(chapters.slice(2).map(({ id }) => studio.chapter(pid, id)))
  expect(parts.flatMap(({ lines }) => lines.map(({ voice, text }) => `${voice} ${text}`))).toEqual(speakers)
  await record(pid)
  for (const { id } of parts) expect((await studio.render(pid, id)).missing).toBe(0)
  expect(spoken().filter(({ id }) => id !== 'x')).toHaveLength(before)

  // Words that many chapters have were not brought from any.
  expect((await studio.addChapter(pid, 'Later', 'Nobody came.')).stats.toRecord).toBe(1)
})
