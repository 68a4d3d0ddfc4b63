import { expect, test, vi } from 'vitest'
import { desks } from '../desk.fixture.ts'

vi.setConfig({ testTimeout: 90_000 })

const open = desks()

const KNOWN = {
  ok: true,
  writer: { id: 'QWEN3-8B', name: '' },
  art: { id: 'z-image-turbo-lite', name: '' },
  drew: [
    { id: 'z-image-turbo', name: '', n: 2 },
    { id: 'z-image-turbo-compact', name: '', n: 1 },
    { id: 'mine', name: 'My own mix', n: 1 },
  ],
  cover: 'Z-Image Turbo · Balanced',
}

test('models are listed by family, and only those the person named can be taken off', async () => {
  const models = ['z-image-turbo-lite', 'qwen3.5-27b', 'gone', 'qwen3.5-27b-hq']
  const { page, button, group, stored, barriers } = await open({
    section: 'rights',
    patch: { rights: { models } },
    answers: { 'pub.models': () => KNOWN },
  })
  await group('Z-Image Turbo')
    .getByText('Draws · Drew 2 pictures in this title, drew 1 picture in this title, drew the cover’s artwork')
    .waitFor()
  await group('My own mix').getByText('Not on the list').waitFor()
  expect(await button(/chosen now/).allTextContents()).toEqual(['Qwen3 8B (the writer chosen now)'])
  expect(await barriers()).toEqual([])

  await button('Take it off this list').click()
  await button('Qwen3 8B (the writer chosen now)').click()
  await page.getByLabel('Add a model').selectOption({ label: 'Microsoft Edge voices' })
  await page.getByText('May you sell it? Not clear').waitFor()
  await expect
    .poll(async () => (await stored()).rights.models)
    .toEqual(['z-image-turbo-lite', 'gone', 'qwen3-8b', 'edge'])
})

test('statement, editing question, copyright page and rail follow the answers', async () => {
  const { page, group, stored } = await open({ section: 'rights', patch: { ai: { text: '', images: '' } } })
  const choose = (name: string, value: string) => page.getByLabel(name, { exact: true }).selectOption(value)
  const editing = page.getByLabel('How much did you edit')
  const todo = page.getByTitle('Say whether AI helped make it: the stores ask')
  for (const tick of await page.getByRole('region', { name: 'Before it goes out' }).getByRole('checkbox').all())
    await tick.check()
  expect([await editing.isVisible(), await todo.count()]).toEqual([false, 1])

  await choose('The text', 'generated')
  await editing.selectOption('extensive')
  expect(await group('Copyright page').textContent()).toContain('with the help of AI tools and edited by the author.')
  await choose('The text', 'none')
  await choose('The pictures and the cover', 'none')
  await page.getByText('No statement is needed: AI made none of it.').waitFor()
  expect([await editing.isVisible(), await todo.count()]).toEqual([false, 0])
  await expect
    .poll(stored)
    .toMatchObject({ ai: { images: 'none', edited: 'extensive' }, rights: { done: { read: true, mine: true } } })
})

test('the answer that a book starts with is said nowhere until the author has said that it is right', async () => {
  const { page, button, group, stored } = await open({ section: 'overview' })
  const step = page.getByRole('button', { name: /Say how AI was used/ })
  expect(await step.textContent()).toContain('Stores ask')
  await button('Rights').click()
  const made = 'The text of this book was created with the help of AI tools.'
  const asked = page.getByText('Is this right?')
  await asked.waitFor()
  // Another answer leaves the question about the text.
  await page.getByLabel('The pictures and the cover', { exact: true }).selectOption('none')
  expect(await group('Copyright page').textContent()).not.toContain(made)
  await button('Details').first().click()
  await button('Rights').click()
  await asked.waitFor()
  expect((await stored()).ai.unseen).toEqual(['text'])
  await button('It is right').click()
  await group('Copyright page').getByText(made).waitFor()
  expect(await asked.count()).toBe(0)
  await expect.poll(async () => (await stored()).ai).toMatchObject({ text: 'generated', unseen: [] })
})

test('an author’s own text is never called made by AI', async () => {
  const { page, group, stored } = await open({ section: 'rights' })
  await page.getByText('Is this right?').waitFor()
  await page.getByLabel('The text', { exact: true }).selectOption('none')
  await page.getByText('Is this right?').waitFor({ state: 'detached' })
  expect(await group('Copyright page').textContent()).not.toContain('AI')
  await expect.poll(async () => (await stored()).ai).toMatchObject({ text: 'none', unseen: [] })
})

test('arrow keys look through the closed list of models; Enter adds the one shown', async () => {
  const { page, stored, calls } = await open({
    section: 'rights',
    patch: { ai: { unseen: [] }, rights: { models: [] } },
  })
  const list = page.getByLabel('Add a model')
  await list.press('ArrowDown')
  await list.press('ArrowDown')
  const second = await list.locator('option').nth(2).getAttribute('value')
  expect([await list.inputValue(), calls('pub.save')]).toEqual([second, []])
  await list.press('Enter')
  await expect.poll(async () => (await stored()).rights.models, { timeout: 20_000 }).toEqual([second])
})
