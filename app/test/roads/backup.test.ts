// All that lives on one computer goes to a drive, and from there to a new computer, on the built suite.

import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, onTestFinished, test } from 'vitest'
import { audioSuite, closeWorld } from '../../src/audio/host/host.fixture.ts'
import { type SuiteOptions, type WholeSuite, wholeSuite } from '../person.ts'

const { filesIn } = await import('../../src/main/backup/backup.fixture.ts')

const drive = mkdtempSync(join(tmpdir(), 'drive-'))
afterAll(async () => {
  await closeWorld()
  rmSync(drive, { recursive: true, force: true })
})

async function computer(options: SuiteOptions = {}) {
  const suite = await wholeSuite({ signedIn: true, ...options })
  onTestFinished(async () => void (await suite.end()))
  return suite
}

async function recordAudiobookIn(profile: string) {
  const audio = await audioSuite()
  await audio.sampleBook('recorded')
  const { projects } = audio.ctx.audio.folders()
  cpSync(projects, join(profile, 'audio/projects'), { recursive: true })
  await audio.close()
}

async function inSettings({ shell }: WholeSuite, button: string) {
  await shell.getByTitle('Account, settings and help').click()
  await shell.getByRole('menuitem', { name: 'Settings' }).click()
  await shell.getByRole('button', { name: button }).click()
}

/** Each kind, opened by its own part of the suite. */
async function everything({ ask, inMain }: WholeSuite) {
  const [covers, titles] = await Promise.all([ask('covers.list'), ask('pub.list')])
  if (!Array.isArray(covers) || !Array.isArray(titles)) throw new Error('A list could not be read.')
  return {
    covers: await Promise.all(covers.map(({ id }) => ask('covers.get', id))),
    titles: await Promise.all(titles.map(({ id }) => ask('pub.get', id))),
    sales: await ask('sales.state'),
    audiobooks: await inMain(ctx => ctx.audio.recent()),
  }
}

let before: Awaited<ReturnType<typeof everything>>

test('books, a cover, a title, sales and an audiobook are backed up', async () => {
  const suite = await computer({ prepare: recordAudiobookIn })
  const { ask, shell } = suite
  await ask('covers.create', { title: 'Forty Lamps', author: 'Ada Quill' })
  await ask('pub.forItem', 'write:1', { title: 'The Lamplighter’s Daughter' })
  await ask('sales.add', { title: 'Forty Lamps', date: '2026-03-01', units: 3, royalty: 9, currency: 'GBP' })
  before = await everything(suite)
  expect(before).toMatchObject({ covers: [{ ok: true }], titles: [{ ok: true }], audiobooks: [{ recorded: 100 }] })
  expect(JSON.stringify(before.sales)).toContain('Forty Lamps')

  await inSettings(suite, 'Choose a folder')
  expect(await suite.dialogs.folder(drive)).toMatchObject({ title: 'Choose where the backup is kept' })
  await shell.getByText(/^Backed up: \d+ files and the words of 1 book\.$/).waitFor()
  expect(Object.values(filesIn(join(drive, 'Quillane Forge backup/books')))).toEqual([
    expect.stringMatching(/^# The Lamplighter’s Daughter\n\n[\s\S]*## .+\n\n\S/),
  ])
  await shell.getByRole('button', { name: 'Back up now' }).click()
  await shell.getByText('Already up to date.').waitFor()
  expect([suite.errors, suite.refused]).toEqual([[], []])
}, 120_000)

test('on a new computer they are brought back, and everything opens', async () => {
  const suite = await computer()
  const { shell } = suite
  await shell.getByRole('button', { name: 'Library', exact: true }).click()
  expect(await everything(suite)).toMatchObject({ covers: [], titles: [], audiobooks: [] })
  await inSettings(suite, 'Choose a backup')
  await suite.dialogs.folder(drive)
  await shell
    .getByText(/does not: 1 cover \(.+\), 1 title in Publish \(.+\), 1 audiobook \(.+\), your sales\./)
    .waitFor()
  await shell.getByRole('button', { name: 'Bring them back' }).click()
  await shell.getByText(/^\d+ files are back\.$/).waitFor()
  await shell.getByRole('button', { name: 'Close' }).click()

  const library = shell.getByRole('region', { name: 'Library' })
  for (const name of ['Forty Lamps', 'The Salt Road'])
    await library.getByRole('button', { name, exact: true }).waitFor()
  expect(await everything(suite)).toEqual(before)
  const listen = await suite.inMain((ctx, id) => ctx.audio.shareSample(id), before.audiobooks[0].id)
  expect(listen?.secs).toBeGreaterThan(0)
  expect([suite.errors, suite.refused]).toEqual([[], []])
}, 120_000)
