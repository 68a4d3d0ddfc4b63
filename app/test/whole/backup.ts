// A backup, a sign-out, another person at the same computer, and the backup brought into an empty profile.

import assert from 'node:assert/strict'
import { mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { readJson } from '../../src/common/files/json-file.ts'
import { recordOf } from '../../src/common/values.ts'
import { shelf } from '../../stand-ins/site/books.ts'
import { ADA, BRAM } from '../../stand-ins/site/people.ts'
import type { WholeSuite } from '../person.ts'
import { goHome, signIn } from './arrive.ts'
import { handsOn, LONG, until, type Walk } from './walk.ts'

async function fromAccountMenu({ shell }: WholeSuite, entry: string) {
  await shell.getByTitle('Account, settings and help').click()
  await shell.getByRole('menuitem', { name: entry }).click()
}

async function signOut(suite: WholeSuite) {
  await fromAccountMenu(suite, 'Sign out')
  await suite.shell.getByRole('dialog').getByRole('button', { name: 'Sign out' }).click()
  await handsOn(suite.shell).button('Sign in').waitFor()
}

/** All that a backup keeps, each kind opened by its own part of the suite. */
async function everything({ ask, inMain }: WholeSuite) {
  const profile = await inMain(ctx => ctx.USER_DATA)
  const hasCover = (id: string) => !!recordOf(readJson(join(profile, 'audio/projects', id, 'project.json'))).cover
  const [covers, titles] = await Promise.all([ask('covers.list'), ask('pub.list')])
  assert.ok(Array.isArray(covers) && Array.isArray(titles))
  return {
    covers: await Promise.all(covers.map(({ id }) => ask('covers.get', id))),
    titles: await Promise.all(titles.map(({ id }) => ask('pub.get', id))),
    sales: await ask('sales.state'),
    // The list waits for no cover that is still being made small.
    audiobooks: await until('the audiobooks’ covers', async () => {
      const rows = await inMain(ctx => ctx.audio.recent())
      return rows.every(({ id, cover }) => cover || !hasCover(id)) ? rows : null
    }),
  }
}

async function backUp({ suite, turn, look, saved }: Walk) {
  const { press, sees } = handsOn(suite.shell)
  const drive = join(suite.folder, 'drive')
  mkdirSync(drive, { recursive: true })
  await fromAccountMenu(suite, 'Settings')
  await press(turn === 1 ? 'Choose a folder' : 'Back up now')
  if (turn === 1) await suite.dialogs.folder(drive)
  await sees(/^Backed up: \d+ files and the words of \d+ books?\.$/, LONG)
  saved('the backup', async () => assert.ok(readdirSync(join(drive, 'Quillane Forge backup/books')).length))
  await look('settings')
  await press('Close')
  return drive
}

/** What lies on this computer belongs to the computer; the account's books, pages and tokens leave with its owner. */
async function anotherPerson({ suite, look }: Walk) {
  const { shell } = suite
  const { button, press, sees } = handsOn(shell)
  const books = shelf(suite.services)
  const alsoBrams = books.of(BRAM).map(({ title }) => title)
  const adas = books.of(ADA).filter(({ title }) => !alsoBrams.includes(title))
  assert.ok(adas.length)

  await signOut(suite)
  assert.deepEqual(await suite.inMain(({ views, account }) => [views.write, views.manga, account?.token.get()]), [
    null,
    null,
    '',
  ])
  await signIn(suite, BRAM)
  await press(/^Write a book/)
  await button('Decide later').or(button('Continue')).first().click()
  await sees('What will you write today, Bram?')
  await shell.getByRole('main').getByText(alsoBrams[0]).waitFor()
  const onHome = await shell.locator('body').innerText()
  await press('My books')
  await suite.sees('write', '.book__card', alsoBrams[0])
  const inStudio = String(await suite.inPage('write', 'document.body.innerText'))
  for (const hers of [ADA.email, 'Ada', ...adas.map(({ title }) => title)])
    assert.ok(!`${onHome} ${inStudio}`.includes(hers), `Bram sees “${hers}”.`)
  await press('Library')
  await look('library')

  await signOut(suite)
  await signIn(suite, ADA)
  await press(/^Write a book/)
  await button('Decide later').or(button('Continue')).first().click()
  await goHome(suite, 'Write')
}

/** `onNewComputer` lends a suite with an empty profile, signed in. */
export async function backupRoad(walk: Walk, onNewComputer: (work: (walk: Walk) => Promise<void>) => Promise<void>) {
  const before = await everything(walk.suite)
  assert.ok(before.covers.length && before.titles.length && before.audiobooks.length)
  const drive = await backUp(walk)
  await anotherPerson(walk)

  await onNewComputer(async ({ suite, look }) => {
    const { press, sees, button } = handsOn(suite.shell)
    await fromAccountMenu(suite, 'Settings')
    await press('Choose a backup')
    await suite.dialogs.folder(drive)
    await button('Bring them back').waitFor()
    await look('restore')
    await press('Bring them back')
    await sees(/^\d+ files are back\.$/, LONG)
    assert.deepEqual(await everything(suite), before)
  })
}
