import { expect, test } from 'vitest'
import { PLAIN, testStudio } from '../each-test.fixture.ts'

const ENGLISH = `Dr. Salt had 25 boats, and that was all of them. She said to the boy that the sea was high.

You are to go with her to the harbour, and this is for the captain.`
const QUOTED = `“Dr. Salt had 25 boats,” said Osric to the girl with the basket. “Mr. Hill had 30,” said Lena.

He had 12 of them, and that was all that he had.`
const FRENCH = `Le docteur avait 25 bateaux, et c’était tout. Elle dit au garçon que la mer était haute et qu’il fallait partir.`

test('a book that starts from a translation has the language of its own text', async () => {
  const { studio, book } = testStudio()
  const { pid } = await book([FRENCH], { lang: 'fr' })
  const languageOf = async (text: string) => {
    const { draftId } = await studio.importDraft({ kind: 'paste', text })
    return (await studio.createFromDraft(draftId, { from: pid })).data.settings.lang
  }
  expect([await languageOf(`${ENGLISH} ${ENGLISH}`), await languageOf(FRENCH)]).toEqual(['en', 'fr'])
})

test('a manuscript in German is no English book', async () => {
  const { studio } = testStudio()
  const text = 'Der Mann und die Frau hatten 25 Boote, und das war nicht alles. Sie sagte, es sei mit ihm zu Ende.\n\n'
  const { draftId } = await studio.importDraft({ kind: 'paste', text: text.repeat(5) })
  expect((await studio.createFromDraft(draftId, {})).data.settings.lang).toBe('de')
})

test('one that was once made French is English again, with nothing to record again, whoever reads it', async () => {
  const first = testStudio()
  const { pid, cids } = await first.book([QUOTED, `${ENGLISH}\n\n${ENGLISH}`], { ...PLAIN, lang: 'fr' })
  const { pid: french } = await first.book([FRENCH], { lang: 'fr' })
  await first.studio.scanCast(pid, { ai: false })
  await first.studio.update(pid, { settings: { mode: 'cast' } })
  await first.record(pid)
  await first.studio.update(pid, { settings: { mode: 'single' } })
  await first.record(pid)
  const { updated } = first.studio.project(pid).data
  for (const _ of ['the next start', 'and the one after it']) {
    const { studio } = testStudio({ home: first.home })
    // At once, while the other chapters are still as they were.
    const { lines } = await studio.chapter(pid, cids[1])
    expect(lines[0].spoken).toMatch(/^Doctor Salt had twenty-five boats/)
    const { data, stats } = await studio.summary(pid)
    expect([data.settings.lang, data.updated, stats.ok + stats.flagged]).toEqual(['en', updated, stats.lines])
    expect((await studio.summary(french)).data.settings.lang).toBe('fr')
  }
  const { studio } = testStudio({ home: first.home })
  const { stats } = await studio.update(pid, { settings: { mode: 'cast' } })
  expect(stats.ok + stats.flagged).toBe(stats.lines)
})

const ARABIC = `كان هناك ولد اسمه سامي يعيش قرب البحر. في كل صباح كان سامي يسأل البحر: «لماذا أنت أزرق؟» وكان البحر يضحك ولا يجيب.

ومنذ ذلك اليوم، يرسم سامي سمكة جديدة كل صباح.`
const long = (text: string) => Array.from({ length: 8 }, () => text).join('\n\n')

test.each([
  ['with an English foreword', [long(ENGLISH), long(FRENCH), long(FRENCH)]],
  ['in two languages, a chapter each', [long(ENGLISH), long(FRENCH), long(ENGLISH)]],
  ['in two languages, a paragraph each', [long(`${ENGLISH}\n\n${FRENCH} ${FRENCH}`)]],
  ['in two languages, a short chapter each', [ENGLISH, FRENCH, ENGLISH, FRENCH, ENGLISH]],
  ['of short stories, one of them Arabic', [FRENCH, FRENCH, ARABIC, FRENCH, FRENCH]],
  ['of a few words', ['The End of the Sea']],
])('a book %s stays French', async (_, texts) => {
  const first = testStudio()
  const { pid } = await first.book(texts, { lang: 'fr' })
  const { studio } = testStudio({ home: first.home })
  expect((await studio.summary(pid)).data.settings.lang).toBe('fr')
})
