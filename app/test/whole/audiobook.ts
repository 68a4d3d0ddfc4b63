// An EPUB becomes an audiobook that is listened to and exported.

import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { converted, STORY } from '../books/index.ts'
import type { WholeSuite } from '../person.ts'
import { goHome } from './arrive.ts'
import { handsOn, LONG, titled, type Walk } from './walk.ts'

export const audiobookNamed = async (suite: WholeSuite, title: string) =>
  (await suite.inMain(ctx => ctx.audio.recent())).find(book => book.title === title)

function chaptersIn(file: string) {
  const told = execFileSync('ffprobe', ['-v', 'error', '-of', 'json', '-show_chapters', file], { encoding: 'utf8' })
  return (JSON.parse(told) as { chapters: { tags: { title: string } }[] }).chapters.map(({ tags }) => tags.title)
}

export async function audiobookRoad(walk: Walk) {
  const { suite, look, saved } = walk
  const { audio, shell } = suite
  const { box, press, sees } = handsOn(audio)
  const title = titled(walk, STORY.title)
  const epub = join(suite.folder, 'story.epub')
  writeFileSync(epub, converted())

  await goHome(suite, 'Audio')
  await look('audio-home')
  await suite.drop(handsOn(shell).box(/^Add a manuscript/), epub)
  await box('Title').fill(title)
  await look('prepare')
  await press(/^Make the audiobook/)
  await sees('Mara Ellison · 3 chapters · 0% done')
  saved(`the audiobook “${title}”`, async suite => assert.ok(await audiobookNamed(suite, title)))

  await audio.getByRole('tab', { name: 'Voices' }).click()
  await audio.getByRole('combobox', { name: 'Narrator' }).selectOption('kokoro:bm_george')
  await look('audiobook-voices')
  await press('Record the book')
  await audio.getByRole('radio', { name: /^Record the whole book/ }).check()
  await look('record')
  await audio.getByRole('dialog').getByRole('button', { name: 'Record', exact: true }).click()
  await sees('100% done', LONG)
  saved(`the recording of “${title}”`, async suite => {
    const book = await audiobookNamed(suite, title)
    assert.equal(book?.recorded, 100)
    assert.ok((await suite.inMain((ctx, id) => ctx.audio.shareSample(id), book.id))?.secs)
  })

  await audio.getByRole('tab', { name: 'Chapters' }).click()
  await look('audiobook-chapters')
  await audio.getByRole('listitem').nth(1).getByRole('button', { name: 'Play' }).click()
  const lit = audio.getByRole('region', { name: 'Chapter text' }).locator('[aria-current]')
  await lit.filter({ hasText: 'The girl had counted' }).waitFor()
  await press('Pause')
  await look('listen')

  await press('Export')
  await box('Author').waitFor()
  await look('export')
  await press('Export the audiobook')
  const ready = audio.getByRole('dialog', { name: 'Your audiobook is ready' })
  await ready.waitFor(LONG)
  const isWhole = async () =>
    assert.deepEqual(chaptersIn(join(suite.profile, 'audio/exports', title, `${title}.m4b`)), [
      'Opening Credits',
      ...STORY.chapters.map(chapter => chapter.title),
      'End Credits',
    ])
  await isWhole()
  saved(`the M4B of “${title}”`, isWhole)
  await look('exported')
  await suite.window.keyboard.press('Escape')
  await ready.waitFor({ state: 'hidden' })
}
