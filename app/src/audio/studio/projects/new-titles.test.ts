import { expect, test } from 'vitest'
import { PLAIN, sentences, testStudio } from '../each-test.fixture.ts'

async function audiobookOf(named: Record<string, string>) {
  const written = { chapters: Object.entries(named) }
  const account = {
    async callQ(query: string) {
      const { from = 0, to = 999 } = Object.fromEntries(new URLSearchParams(query))
      const chapters = written.chapters.map(([title, about], at) => ({ n: at + 1, title, text: sentences(9, about) }))
      const asked = chapters.filter(({ n }) => n >= Number(from) && n <= Number(to))
      return { status: 200, json: { success: true, title: 'Boats', chapters: asked } }
    },
  }
  const made = testStudio({ account })
  const { draftId } = await made.studio.importDraft({ kind: 'text-book', id: 7 })
  const { id: pid } = await made.studio.createFromDraft(draftId)
  await made.studio.update(pid, { settings: PLAIN })
  const titles = () => made.studio.project(pid).data.chapters.map(({ title }) => title)
  return { ...made, pid, written, titles }
}

test('a chapter renamed in Write is renamed and told, and nothing of it is recorded again', async () => {
  const { studio, written, titles, pid, record, spoken } = await audiobookOf({
    Tar: 'ferry',
    Salt: 'barge',
    Rope: 'lamp',
  })
  await record(pid)
  const before = spoken().length
  const [, , { id }] = studio.project(pid).data.chapters
  await studio.renameChapter(pid, id, 'My Rope')
  written.chapters = [
    ['Tar', 'ferry'],
    ['Fog', 'barge'],
    ['Hemp', 'lamp'],
  ]
  expect((await studio.checkNewChapters(pid)).edited).toMatchObject([{ title: 'Fog', lines: 0 }])
  expect(titles()).toEqual(['Tar', 'Fog', 'My Rope'])
  expect((await studio.checkNewChapters(pid)).edited).toEqual([])
  await record(pid)
  expect(spoken()).toHaveLength(before)
})

test.each([
  ['titles changed places', { Tar: 'ferry', Salt: 'barge' }, { Salt: 'ferry', Tar: 'barge' }],
  [
    'numbers moved on',
    { 'Part 1': 'ferry', 'Part 2': 'barge' },
    { 'Part 1': 'storm', 'Part 2': 'ferry', 'Part 3': 'barge' },
  ],
  ['two say the same', { Tar: 'ferry', Salt: 'ferry' }, { Fog: 'ferry', Hemp: 'ferry' }],
])('no chapter is renamed on a guess: %s', async (_, before, after) => {
  const { studio, written, titles, pid } = await audiobookOf(before)
  written.chapters = Object.entries(after)
  await studio.checkNewChapters(pid)
  for (const title of Object.keys(before)) expect(titles()).toContain(title)
})
