// An open audiobook and what goes on around it, in the real window: the AI set-up, signing out, and the next person.

import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { ADA, BRAM } from '../../stand-ins/site/people.ts'
import { type WholeSuite, wholeSuite } from '../person.ts'
import { download, signIn } from '../whole/arrive.ts'
import { handsOn } from '../whole/walk.ts'

const ROAD = { timeout: 90_000 }
const TITLE = 'The Salt Road'

let suite: WholeSuite

const inPage = async (script: string) => (await suite.frame('audio')).evaluate(script)

async function signOut() {
  await handsOn(suite.shell).press(/^Ada/)
  await suite.shell.getByRole('menuitem', { name: 'Sign out' }).click()
  await suite.shell.getByRole('dialog').getByRole('button', { name: 'Sign out' }).click()
  await handsOn(suite.shell).box('Email').waitFor()
}

beforeAll(async () => {
  suite = await wholeSuite({ signedIn: true, prefs: { workspace: 'audio' } })
  suite.world.steerVoices({ tones: true })
  const [shell, audio] = [handsOn(suite.shell), handsOn(suite.audio)]
  await shell.press('My audiobooks')
  await audio.press(/^Paste text/)
  await audio.box('Title').fill(TITLE)
  await audio.box('Text').fill('The girl counted the sacks again and again. '.repeat(20))
  await audio.press('Continue')
  await audio.press('Make the audiobook')
}, 180_000)

afterEach(() => expect(suite.troubles()).toEqual([]))

afterAll(() => suite?.end())

test('a book that waits for a voice takes the one from the AI set-up', ROAD, async () => {
  const { audio, shell } = suite
  await handsOn(audio).button('Set up Kokoro').waitFor()
  await handsOn(shell).press(/^Set up the AI/)
  await download(suite, 'Kokoro')
  await shell.getByRole('dialog').getByRole('button', { name: 'Close', exact: true }).click()
  await handsOn(audio).press('Record the book')
  await audio.getByRole('dialog').getByRole('button', { name: 'Record', exact: true }).click()
  await handsOn(audio).sees('100% done')
})

test('signing out pauses the book, and after it the top bar has the book again', ROAD, async () => {
  await handsOn(suite.audio).press('Listen')
  await handsOn(suite.audio).press('Play')
  await expect.poll(() => inPage('A.player.currentTime > 0')).toBe(true)
  await signOut()
  await expect.poll(() => inPage('A.player.paused && !A.player.ended')).toBe(true)

  await signIn(suite, ADA)
  await suite.shell.locator('#top').getByText(TITLE).waitFor()
  await suite.shell.locator('#top').getByRole('button', { name: 'Share' }).waitFor()
})

test('the next person finds no window of the last one', ROAD, async () => {
  const { audio, shell } = suite
  await handsOn(audio).press('Audiobook settings')
  await audio.getByRole('tab', { name: 'Online library' }).click()
  await handsOn(audio).sees(ADA.email)
  await signOut()
  await signIn(suite, BRAM)
  await handsOn(shell).press(/^Make an audiobook/)
  await handsOn(shell).press('Continue')
  await handsOn(shell).press('My audiobooks')
  await handsOn(audio).button(`Open ${TITLE}`).waitFor()
  expect(await audio.getByRole('dialog').count()).toBe(0)
})
