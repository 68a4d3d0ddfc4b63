// From an EPUB to an M4B in the real window, by what the person presses: voices, recording, checking, mending, listening.

import { execFileSync } from 'node:child_process'
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import type { Chapter } from '../../src/audio/book/project/records.ts'
import type { BookRecord } from '../../src/audio/studio/types.ts'
import { readJson } from '../../src/common/files/json-file.ts'
import { steer } from '../../stand-ins/voice/index.ts'
import { converted, STORY } from '../books/index.ts'
import { type WholeSuite, wholeSuite } from '../person.ts'

const STAGE = { timeout: 90_000 }
const PATIENT = { timeout: 30_000 }
const MISREAD = 'let the fog decide'

let suite: WholeSuite

beforeAll(async () => {
  suite = await wholeSuite({ signedIn: true, voices: true, prefs: { workspace: 'audio' } })
  // However often it is tried, until it is said another way.
  const faults = [{ does: 'misread', text: MISREAD, as: 'lead a frog aside', times: 99 }] as const
  steer(join(suite.profile, 'audio/voice-models'), { tones: true, faults: [...faults] })
}, 120_000)

afterEach(() => expect(suite.troubles()).toEqual([]))

afterAll(() => suite?.end())

const press = (name: string | RegExp) => suite.audio.getByRole('button', { name, exact: true }).first().click()
const sees = (text: string | RegExp) => suite.audio.getByText(text).first().waitFor()

function onDisk(file: string) {
  const projects = join(suite.profile, 'audio/projects')
  return readJson(join(projects, readdirSync(projects)[0], file))
}

const book = () => onDisk('project.json') as BookRecord
const firstLines = () => (onDisk(`chapters/${book().chapters[0].id}.json`) as Chapter).lines

/** What the page's one player is playing; '' while it is still. */
const sounding = async () =>
  (await suite.frame('audio')).evaluate<string>(
    'A.player.paused || !A.player.currentTime ? "" : decodeURIComponent(decodeURIComponent(A.player.src))',
  )

test('an EPUB becomes a book', STAGE, async () => {
  const file = join(suite.folder, 'salt.epub')
  writeFileSync(file, converted())
  await suite.drop(suite.shell.getByRole('textbox', { name: /^Add a manuscript/ }), file)
  await press(/^Make the audiobook/)
  await sees('Mara Ellison · 3 chapters · 0% done')
})

test('it gets a narrator, its characters, and a name to say right', STAGE, async () => {
  const { audio } = suite
  await audio.getByRole('tab', { name: 'Voices' }).click()
  await audio.getByRole('combobox', { name: 'Narrator' }).selectOption('kokoro:bm_george')
  await press('A full cast')
  await sees(/^Found \d+ character/)
  await press('Say it right')
  await audio.getByRole('textbox', { name: 'Written' }).fill('Osric')
  await audio.getByRole('textbox', { name: 'Said like' }).fill('OZ-rick')
  await press('Add')
  await sees('Your words (1)')
  expect(book()).toMatchObject({
    settings: { mode: 'cast', voices: { narrator: 'kokoro:bm_george' } },
    cast: expect.arrayContaining([expect.objectContaining({ name: 'The Girl' })]),
    pronounce: [{ written: 'Osric', spoken: 'OZ-rick' }],
  })
})

test('its first chapter is recorded and checked, and the rest follows', STAGE, async () => {
  await press('Record the book')
  await press('Record')
  await sees('Waiting for you to listen')
  await press('Listen and check')
  await suite.audio.getByRole('img', { name: /^The check heard: / }).waitFor()
  await press(/You could ask it to lift/)
  await expect.poll(sounding, PATIENT).toMatch(/\.wav/)
  await press('Record the rest without stopping')
  await sees('The whole book is recorded.')
  expect(book().review?.chapters[book().chapters[0].id]).toMatchObject({ state: 'ok', by: 'you' })
})

test('the flagged sentence is mended in the Studio, and its new take is heard', STAGE, async () => {
  const line = () => firstLines().find(({ text }) => text.includes(MISREAD))!
  const before = line().takes.length
  await press('1 sentence flagged ›')
  await suite.audio.getByRole('textbox', { name: 'What was wrong?' }).fill('“decide” should sound like de-side')
  await press('Fix and re-record')
  await expect.poll(() => line().take, PATIENT).toBeGreaterThanOrEqual(before)
  await expect.poll(sounding, PATIENT).toContain(line().takes[line().take].file)
  await suite.audio.getByRole('button', { name: '1 sentence flagged ›' }).waitFor({ state: 'detached' })
})

test('it is listened to, with the sentence lit', STAGE, async () => {
  const { audio } = suite
  await audio.getByRole('tab', { name: 'Chapters' }).click()
  await audio.getByRole('listitem').nth(1).getByRole('button', { name: 'Play' }).click()
  const lit = audio.getByRole('region', { name: 'Chapter text' }).locator('[aria-current]')
  await lit.filter({ hasText: 'Morning found the boat' }).waitFor()
  await lit.filter({ hasText: 'The girl had counted' }).waitFor()
})

test('it is exported, and the M4B has its chapters', STAGE, async () => {
  await press('Export')
  await suite.audio.getByRole('textbox', { name: 'Author' }).fill('M. Ellison')
  await press('Export the audiobook')
  await suite.audio.getByRole('dialog', { name: 'Your audiobook is ready' }).waitFor({ timeout: 60_000 })
  const file = join(suite.profile, 'audio/exports/The Salt Road/The Salt Road.m4b')
  const asked = ['-v', 'error', '-of', 'json', '-show_chapters', '-show_format', file]
  expect(JSON.parse(execFileSync('ffprobe', asked, { encoding: 'utf8' }))).toMatchObject({
    format: { tags: { title: STORY.title, artist: 'M. Ellison' } },
    chapters: ['Opening Credits', ...STORY.chapters.map(({ title }) => title), 'End Credits'].map(title => ({
      tags: { title },
    })),
  })
})
