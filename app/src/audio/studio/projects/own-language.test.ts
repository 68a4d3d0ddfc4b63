import { expect, test } from 'vitest'
import { PLAIN, testStudio } from '../each-test.fixture.ts'

const ENGLISH = `Dr. Salt had 25 boats, and that was all of them. She said to the boy that the sea was high.

You are to go with her to the harbour, and this is for the captain.`
const FRENCH = `Le docteur avait 25 bateaux, et c’était tout. Elle dit au garçon que la mer était haute et qu’il fallait partir.`

test('a book that starts from a translation has the language of its own text', async () => {
  const { studio, book } = testStudio()
  const { pid } = await book([FRENCH], { lang: 'fr' })
  const languageOf = async (text: string) => {
    const { draftId } = await studio.importDraft({ kind: 'paste', text })
    return (await studio.createFromDraft(draftId, { from: pid })).data.settings.lang
  }
  expect([await languageOf(ENGLISH), await languageOf(FRENCH)]).toEqual(['en', 'fr'])
})

test('one that was once made French is English again, with nothing to record again', async () => {
  const first = testStudio()
  const { pid } = await first.book([ENGLISH], { ...PLAIN, lang: 'fr' })
  const { pid: french } = await first.book([FRENCH], { lang: 'fr' })
  await first.record(pid)
  for (const _ of ['the next start', 'and the one after it']) {
    const { studio } = testStudio({ home: first.home })
    const { data, stats, chapters } = await studio.summary(pid)
    expect([data.settings.lang, stats.ok + stats.flagged]).toEqual(['en', stats.lines])
    expect((await studio.chapter(pid, chapters[0].id)).lines[0].spoken).toMatch(/^Doctor Salt had twenty-five boats/)
    expect((await studio.summary(french)).data.settings.lang).toBe('fr')
  }
})
