// A new person who came for manga gets both models it takes, on the built suite.

import { afterAll, expect, test } from 'vitest'
import type { Forge } from '../../src/shell/lib.ts'
import { PAINTER, WRITER } from '../../stand-ins/world.ts'
import { wholeSuite } from '../person.ts'

declare const QF: Forge

const suite = await wholeSuite({ signedIn: true, prefs: { onboarded: false, step: 'purpose' } })
const { shell, world } = suite
afterAll(() => suite.end())

const IDEA = 'A courier crosses the last ridge.'
const button = (name: string | RegExp) => shell.getByRole('button', { name, exact: true })
const row = (name: string) => shell.getByRole('group', { name, exact: true })
const download = (name: string) => row(name).getByRole('button', { name: 'Download', exact: true }).click()

test('with the art model alone they are told of the writer before an idea can fail', async () => {
  await button(/^Draw a manga or comic/).click()
  await shell.getByRole('radio', { name: /^On this computer/ }).click()
  world.hub.troubles.push({ silentAfter: 2 ** 10 })
  await download(PAINTER.name)
  await shell.getByText('Download the writer too: it turns your idea into a script.').waitFor()
  await expect.poll(() => suite.inMain(ctx => ctx.localAi?.dl.list()[0]?.received)).toBe(2 ** 10)
  await button('Pause the download').click()
  await button('Continue').click()

  await shell.getByText(`Getting ${PAINTER.name} ready`).waitFor()
  await button('See the download').click()
  await shell.getByRole('radio', { name: /^On this computer/ }).click()
  await button('Resume').click()
  await row(PAINTER.name).getByText('In use').waitFor()
  await button('Close').click()

  await shell.getByText('A writer is needed too').waitFor()
  await shell.getByPlaceholder(/^Who is in it/).fill(IDEA)
  await shell.getByPlaceholder(/^Who is in it/).press('Enter')
  await shell.getByRole('dialog').getByRole('button', { name: 'Get the writer' }).click()
  await download(`${WRITER.name} (writer)`)
  await row(`${WRITER.name} (writer)`).getByText('In use').waitFor()
  await button('Back to what I was starting').click()
  await shell.getByText('A writer is needed too').waitFor({ state: 'detached' })
  // Until the page has heard that its download is over, an idea would have to wait.
  const isHeard = () => shell.locator('body').evaluate(() => !QF.S.ai?.manga?.downloading && !QF.S.ai?.manga?.noWriter)
  await expect.poll(isHeard).toBe(true)

  await shell.getByPlaceholder(/^Who is in it/).press('Enter')
  await suite.sees('manga', '#xt-brf-text')
  await expect.poll(() => suite.inPage('manga', `window['xt-brf-text'].value`)).toBe(IDEA)
}, 120_000)
