// The studio keeps what a person made, however they leave it.

import { afterAll, expect, test } from 'vitest'
import { mangaPages, STUDIO } from '../../src/manga/page/page.fixture.ts'
import { comics } from './manga-projects.ts'
import { ADA } from './people.ts'

const { services, open, close } = await mangaPages()
afterAll(close)

const titles = () =>
  comics(services)
    .of(ADA)
    .map(({ title }) => title)

test('a comic that is left at once reaches the account, and an old copy here never replaces it', async () => {
  const { page } = await open(STUDIO)
  const title = page.getByRole('textbox', { name: 'Title' })
  const openStudio = async (query = '') => {
    await page.goto(services.site + STUDIO + query)
    await page.waitForFunction('window.DUZavovUrorezBooted')
  }
  await title.fill('First')
  await expect.poll(titles).toEqual(['First'])
  const [{ id }] = comics(services).of(ADA)
  const old = await page.evaluate(`localStorage.getItem('xm-open-project')`)

  await title.fill('First, changed')
  await openStudio('?new=1')
  await expect.poll(titles).toEqual(['First, changed'])
  await title.fill('Second')
  await openStudio(`?manga_project_id=${id}`)
  expect(await title.inputValue()).toBe('First, changed')
  expect(titles().sort()).toEqual(['First, changed', 'Second'])

  await page.evaluate(`localStorage.setItem('xm-open-project', ${JSON.stringify(old)})`)
  await openStudio()
  expect(await title.inputValue()).toBe('First, changed')
})
