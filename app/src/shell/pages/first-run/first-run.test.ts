import { expect, test } from 'vitest'
import { local, model, offer, ownKey, plan } from '../ai/options.fixture.ts'
import { screens } from '../screens.fixture.ts'

const open = screens()
const NEW = { prefs: { onboarded: false } }

test('a cover needs an art model, whatever Manga uses, and leads to the covers', async () => {
  const painter = model('Painter', { note: 'Draws pages' })
  const answers = {
    'ai.options': () =>
      offer([local([painter], { extra: [model('Writer')] }), plan()], { ready: true, chosen: 'plan' }),
    'ai.model'() {
      painter.state = 'downloading'
      return { ok: true }
    },
  }
  const shell = await open(answers, {
    prefs: { onboarded: false, step: 'ai', workspace: 'audio', aiSeen: { audio: true } },
  })
  const { page, button, calls } = shell
  await page.getByRole('heading', { name: 'Welcome, Nora. What would you like to make first?' }).waitFor()
  expect(await shell.barriers()).toEqual([])
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'Choose the AI that paints your covers' }).waitFor()
  await page.getByText('2.6 GB · Draws covers').waitFor()
  await page.getByRole('img', { name: 'Step 2 of 2' }).waitFor()
  expect([await page.getByRole('radio').count(), await page.getByRole('group').count()]).toEqual([1, 1])
  expect(await button('Continue').isDisabled()).toBe(true)
  expect(await shell.barriers()).toEqual([])

  await button('Download').click()
  await page.getByText('It keeps downloading while you look around.').waitFor()
  await button('Continue').click()
  await page.getByRole('region', { name: 'Book covers' }).waitFor()
  await page.getByRole('tab', { name: 'Write', selected: true }).waitFor()
  expect(calls('ai.model')).toEqual([['manga', 'download', 'painter']])
  const aiSeen = { audio: true, manga: true }
  expect(calls('app.prefs')).toContainEqual([{ onboarded: true, step: 'done', workspace: 'write', aiSeen }])
})

test('Continue waits for a key that is in use, and for the hosted AI’s yes', async () => {
  let chosen: '' | 'own_key' = ''
  const ways = [ownKey({ saved: { provider: 'one', name: 'One', note: '' } }), plan({ recommended: true })]
  const answers = {
    'ai.options': () => offer(ways, { chosen, ready: !!chosen }),
    'ai.choose'(_ws: string, way: string) {
      if (way !== 'own_key') return { ok: false, error: 'Sign in first.' }
      chosen = way
      return { ok: true }
    },
  }
  const { page, button, toast } = await open(answers, NEW)
  await button(/^Draw a manga/).click()
  await page.getByText('Continue to use Quillane Forge AI.').waitFor()
  expect(await button('Use it').count()).toBe(0)
  await button('Continue').click()
  await toast('Sign in first.')
  await page.getByRole('radio', { name: 'Your own API key' }).click()
  expect(await page.getByTitle('Add your key to carry on.').isDisabled()).toBe(true)
  await button('Use my key').click()
  await page.getByText('All set.').waitFor()
  await button('Continue').click()
  await page.getByRole('heading', { name: 'What story shall we draw, Nora?' }).waitFor()
})

test('it goes on where it was left, and can be left without an AI', async () => {
  const { page, button, calls } = await open({ 'ai.options': () => new Promise(() => {}) }, NEW)
  await button(/^Make an audiobook/).click()
  await page.getByText('Checking what this computer can run…').waitFor()
  await page.reload()
  await page.getByRole('heading', { name: 'Choose the voice that narrates' }).waitFor()
  await button('Back').click()
  await button(/^Write a book/).click()
  await button('Decide later').click()
  await page.getByRole('heading', { name: 'What will you write today, Nora?' }).waitFor()
  expect(calls('ai.choose')).toEqual([])
})
