// All that lives on one computer goes to a drive, and from there to a new computer, on the built suite. The first
// computer is gone by then, so nothing can lean on its files.

import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, onTestFinished, test } from 'vitest'
import type { AudioBridge } from '../../src/audio/host/table.ts'
import { filesIn } from '../../src/main/backup/backup.fixture.ts'
import { type SuiteOptions, type WholeSuite, wholeSuite } from '../person.ts'
import { holesIn } from '../whole/holes.ts'

const ROAD_MS = 180_000
const BOOK = 'The Lamplighter’s Daughter'
const AUDIOBOOK = 'Соль: the road?'
const SENTENCE = 'Ferrymen never hurry.'

const drive = mkdtempSync(join(tmpdir(), 'drive-'))
afterAll(() => rmSync(drive, { recursive: true, force: true }))

async function computer(options: SuiteOptions = {}) {
  const suite = await wholeSuite({ signedIn: true, prefs: { workspace: 'audio' }, ...options })
  onTestFinished(async () => void (await suite.end()))
  const page = await suite.frame('shell')
  // A toast may come and go between two looks.
  await page.evaluate(`{
    const shown = new Set()
    globalThis.toastsShown = () => [...shown].map(toast => toast.textContent)
    new MutationObserver(() => document.querySelectorAll('.toast').forEach(toast => shown.add(toast)))
      .observe(document.body, { childList: true, subtree: true })
  }`)
  const button = (name: string | RegExp) => suite.shell.getByRole('button', { name, exact: true })
  return {
    ...suite,
    button,
    told: (words: RegExp) =>
      expect.poll(() => page.evaluate('toastsShown()')).toContainEqual(expect.stringMatching(words)),
    async inSettings(name: string) {
      await suite.shell.getByTitle('Account, settings and help').click()
      await suite.shell.getByRole('menuitem', { name: 'Settings' }).click()
      await button(name).click()
    },
  }
}

type Computer = Awaited<ReturnType<typeof computer>>

/** What the audiobook page asks of the studio. */
async function inStudio({ button, frame, audio }: Computer) {
  await button('My audiobooks').click()
  await audio.getByRole('heading').first().waitFor()
  const page = await frame('audio')
  return ((...asked: unknown[]) => page.evaluate(`xa.call(...${JSON.stringify(asked)})`)) as AudioBridge['call']
}

type Studio = Awaited<ReturnType<typeof inStudio>>

async function makeAudiobook(call: Studio) {
  const text = `Chapter 1: The Ferry\n\n${SENTENCE} ${'The fog came in off the marsh. '.repeat(3)}`
  const { draftId } = await call('import.draft', { kind: 'paste', title: AUDIOBOOK, text })
  const { id } = await call('import.create', draftId)
  await call('review.mode', id, 'later')
  return id
}

async function record(call: Studio, pid: string) {
  await call('record.start', { pid })
  await expect.poll(() => call('record.queue'), { timeout: 60_000 }).toMatchObject({ jobs: [], failed: [] })
}

async function makeTitleWithCover({ button, shell }: Computer) {
  await button('Publish').first().click()
  await shell.getByTitle(`Get “${BOOK}” ready to publish`).click()
  await button('Cover & files').click()
  await button('Make the cover').click()
  await button('Create my cover').click()
  await shell.getByText('The AI designed 3 letterings for this picture.').waitFor()
  await button(/^Back to /).click()
  await shell.locator('.pub-print-small > canvas').waitFor()
}

/** Each kind, as its own part of the suite reads it. */
async function everything({ ask, inMain }: Pick<WholeSuite, 'ask' | 'inMain'>) {
  const [covers, titles] = await Promise.all([ask('covers.list'), ask('pub.list')])
  if (!Array.isArray(covers) || !Array.isArray(titles)) throw new Error('A list could not be read.')
  return {
    covers: await inMain(ctx => ctx.covers.list().map(({ id }) => ctx.covers.read(id))),
    titles: titles.map(({ id, title }) => ({ id, title })),
    sales: await ask('sales.state'),
    audiobooks: await inMain(ctx => ctx.audio.recent()),
  }
}

let before: Awaited<ReturnType<typeof everything>>

test('books, a cover, a title, sales and an audiobook are backed up', { timeout: ROAD_MS }, async () => {
  const suite = await computer({ models: true, voices: true })
  const { button, told } = suite
  suite.world.steerVoices({ tones: true })
  const call = await inStudio(suite)
  await record(call, await makeAudiobook(call))
  await makeTitleWithCover(suite)
  await suite.ask('sales.add', { title: BOOK, date: '2026-03-01', units: 37, royalty: 9, currency: 'GBP' })

  await suite.inSettings('Choose a folder')
  expect(await suite.dialogs.folder(drive)).toMatchObject({ title: 'Choose where the backup is kept' })
  await told(/^Backed up: \d+ files and the words of 1 book\.$/)
  expect(Object.values(filesIn(join(drive, 'Quillane Forge backup/books')))).toEqual([
    expect.stringMatching(/^# The Lamplighter’s Daughter\n\n[\s\S]*## .+\n\n\S/),
  ])
  // The editor and the studio save a moment after they are left.
  await expect.poll(() => suite.ask('backup.run')).toMatchObject({ ok: true, copied: 0 })
  await button('Back up now').click()
  await told(/^Already up to date\.$/)

  before = await everything(suite)
  expect(before).toMatchObject({
    covers: [{ title: BOOK }],
    titles: [{ title: BOOK }],
    audiobooks: [{ recorded: 100 }],
  })
  expect(suite.troubles()).toEqual([])
})

test('on a new computer they are brought back, and everything opens', { timeout: ROAD_MS }, async () => {
  const suite = await computer()
  const { shell, audio, button } = suite
  await button('My audiobooks').click()
  await audio.getByRole('heading').first().waitFor()
  expect(await everything(suite)).toMatchObject({ covers: [], titles: [], audiobooks: [] })
  await suite.inSettings('Choose a backup')
  await suite.dialogs.folder(drive)
  await shell
    .getByText(/does not: 1 cover \(.+\), 1 title in Publish \(.+\), 1 audiobook \(.+\), your sales\./)
    .waitFor()
  await button('Bring them back').click()
  await suite.told(/^\d+ files are back\.$/)
  await button('Close').click()
  expect(await everything(suite)).toEqual(before)

  // The shelf was open all the while.
  await audio.getByRole('button', { name: AUDIOBOOK }).first().click()
  await audio.getByRole('button', { name: 'Listen', exact: true }).click()
  await audio.getByRole('button', { name: 'Play', exact: true }).click()
  const heard = async () => (await suite.frame('audio')).evaluate<number>('A.player.played.length')
  await expect.poll(heard).toBeGreaterThan(0)
  await audio.getByText(SENTENCE).first().waitFor()

  await button('Publish').first().click()
  await shell.getByRole('region', { name: 'Publish' }).getByRole('button', { name: BOOK }).click()
  await shell.getByRole('navigation', { name: 'Sections' }).getByText('Sales').click()
  await shell.getByRole('region', { name: 'This title' }).getByText('37', { exact: true }).first().waitFor()
  await button('Overview').click()
  await shell.getByRole('group', { name: 'The cover' }).getByRole('button', { name: 'Open' }).click()
  const colours = () =>
    shell.locator('.cover-sheet > canvas').evaluate((canvas: HTMLCanvasElement) => {
      const leftEdge = canvas.getContext('2d')!.getImageData(1, 0, 1, canvas.height)
      return new Set(new Uint32Array(leftEdge.data.buffer)).size
    })
  await expect.poll(colours).toBeGreaterThan(20)
  await button(/^Author: /).waitFor()
  expect(suite.troubles()).toEqual([])
})

test('a backup beside a recording, an import and edits brings back a book without a hole', {
  timeout: ROAD_MS,
}, async () => {
  const suite = await computer({ models: true, voices: true })
  // So that it still records when the backup has ended.
  suite.world.steerVoices({ tones: true, faults: [{ does: 'wait', ms: 20, times: 1000 }] })
  const call = await inStudio(suite)
  const story = (title: string) =>
    ({ kind: 'paste', title, text: `${SENTENCE} The fog came in. `.repeat(150) }) as const
  const making = async (title: string) => call('import.create', (await call('import.draft', story(title))).draftId)
  const { id } = await making('Beside')
  await call('review.mode', id, 'later')
  await call('record.start', { pid: id })
  const recorded = async () => (await call('project.get', id)).stats.ok
  await expect.poll(recorded, { timeout: 60_000 }).toBeGreaterThan(20)

  const elsewhere = mkdtempSync(join(tmpdir(), 'drive-'))
  onTestFinished(() => rmSync(elsewhere, { recursive: true, force: true }))
  await suite.inMain((ctx, folder) => void ctx.prefs.set({ backup: { folder } }), elsewhere)
  const running = suite.ask('backup.run')
  await making('Made meanwhile')
  await call('project.update', id, { author: 'Ada Quill' })
  expect(await running).toMatchObject({ ok: true, failed: 0 })
  expect((await call('record.queue')).jobs).not.toEqual([])

  const fresh = await computer()
  expect(await fresh.ask('backup.restore', elsewhere)).toMatchObject({ ok: true, failed: 0 })
  expect(holesIn(fresh.profile)).toEqual([])
  const back = await fresh.inMain(ctx => ctx.audio.recent())
  expect(back.find(book => book.id === id)?.recorded).toBeGreaterThan(0)
})

test('two computers share a folder: one records, the other writes, and a third gets all of it', {
  timeout: ROAD_MS,
}, async () => {
  const shared = mkdtempSync(join(tmpdir(), 'drive-'))
  onTestFinished(() => rmSync(shared, { recursive: true, force: true }))
  const prefs = { workspace: 'audio', backup: { folder: shared } }
  const [one, other, third] = await Promise.all([
    computer({ prefs, models: true, voices: true }),
    computer({ prefs }),
    computer(),
  ])
  const backUp = async (suite: Computer) => expect(await suite.ask('backup.run')).toMatchObject({ ok: true, failed: 0 })
  one.world.steerVoices({ tones: true })
  const [recording, writing] = [await inStudio(one), await inStudio(other)]
  const id = await makeAudiobook(recording)
  await backUp(one)
  expect(await other.ask('backup.restore', shared)).toMatchObject({ ok: true, failed: 0 })
  await record(recording, id)
  await writing('project.update', id, { author: 'Ada Quill' })
  for (const suite of [one, other, one]) await backUp(suite)

  await third.inSettings('Choose a backup')
  await third.dialogs.folder(shared)
  await third.shell.getByText(/does not: 2 audiobooks/).waitFor()
  await third.button('Bring them back').click()
  await third.told(/^\d+ files are back\.$/)
  const books = await third.inMain(ctx => ctx.audio.recent())
  expect(books.map(({ recorded }) => recorded).sort()).toEqual([0, 100])
  expect(holesIn(third.profile)).toEqual([])
})
