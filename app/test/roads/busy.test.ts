// An old computer has much to do: what was typed last is kept, though its page is busy for seconds when the suite quits.

import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { Project } from '../../src/audio/book/project/project.ts'
import { wholeSuite } from '../person.ts'
import { goHome } from '../whole/arrive.ts'

const suite = await wholeSuite({
  signedIn: true,
  prepare(profile) {
    const chapters = [{ title: 'Fog', text: 'Fog lay on the water.' }]
    Project.create(join(profile, 'audio/projects'), { title: 'Corran Point', chapters })
  },
})
const { shell, audio } = suite
afterAll(() => suite.end())

async function quitBusy(name: 'shell' | 'audio') {
  const page = await suite.frame(name)
  await page.evaluate(() => {
    setTimeout(() => {
      for (const end = Date.now() + 3000; Date.now() < end; );
    })
  })
  await suite.restart()
  expect(suite.troubles()).toEqual([])
}

test('a title', async () => {
  await shell.getByRole('button', { name: 'Publish', exact: true }).click()
  await shell
    .getByTitle(/ready to publish/)
    .first()
    .click()
  await shell.getByRole('button', { name: 'Details', exact: true }).click()
  await shell.getByRole('textbox', { name: 'Tagline', exact: true }).fill('The tide keeps its own accounts')
  await quitBusy('shell')
  const tagline = await suite.inMain(({ records }) => records.read(records.all()[0].id)?.tagline)
  expect(tagline).toBe('The tide keeps its own accounts')
})

test('an audiobook', async () => {
  await goHome(suite, 'Audio')
  await shell.getByText('Corran Point').first().click()
  await audio.getByRole('tab', { name: 'Export' }).click()
  await audio.getByRole('textbox', { name: 'Title' }).fill('Corran Light')
  await quitBusy('audio')
  expect(await suite.inMain(ctx => ctx.audio.recent())).toMatchObject([{ title: 'Corran Light' }])
})
