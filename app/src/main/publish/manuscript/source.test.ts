import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { publishForTest } from '../publish.fixture.ts'

const STORY =
  'Było późno, a ona nie wiedziała, że to już jest ten dzień, na który się czeka jak na prom do miasta. '.repeat(9)

test.each([
  ['that it has', 'pl', 'The ferry ran.'],
  ['that is read in it', 'en', STORY],
])('the notes of a manuscript stand under a heading in the language %s', async (_, language, text) => {
  const { sampleTitle, ctx, ok, saveFolder, choose, end } = publishForTest()
  onTestFinished(end)
  const { id } = await sampleTitle({ language })
  const file = join(saveFolder, 'book.rtf')
  const note = '{\\super \\chftn}{\\footnote \\pard {\\super \\chftn} Do 1931.}'
  const signs = text.replace(/[^ -~]/g, letter => `\\u${letter.charCodeAt(0)}?`)
  writeFileSync(file, `{\\rtf1 {\\b Chapter 1}\\par ${signs}\\par {\\b Chapter 2}\\par ${signs}${note}\\par}`)
  choose(file)
  await ok('pub.manuscriptPick', id)
  const { book } = await ctx.manuscript.bookFor(ctx.records.read(id)!)
  expect(book.chapters?.map(({ title }) => title)).toEqual(['Chapter 1', 'Chapter 2', 'Przypisy'])
})
