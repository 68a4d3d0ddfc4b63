import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { publishForTest } from '../publish.fixture.ts'

test('the notes of a manuscript stand under a heading in the book’s language', async () => {
  const { sampleTitle, ctx, ok, saveFolder, choose, end } = publishForTest()
  onTestFinished(end)
  const { id } = await sampleTitle({ language: 'pl' })
  const file = join(saveFolder, 'book.rtf')
  const note = '{\\super \\chftn}{\\footnote \\pard {\\super \\chftn} Do 1931.}'
  writeFileSync(file, `{\\rtf1 {\\b Chapter 1}\\par It was late.\\par {\\b Chapter 2}\\par The ferry ran.${note}\\par}`)
  choose(file)
  await ok('pub.manuscriptPick', id)
  const { book } = await ctx.manuscript.bookFor(ctx.records.read(id)!)
  expect(book.chapters?.map(({ title }) => title)).toEqual(['Chapter 1', 'Chapter 2', 'Przypisy'])
})
