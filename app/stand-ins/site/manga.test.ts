// The studio keeps what a person made, however they leave it.

import { readFileSync } from 'node:fs'
import { strFromU8, unzipSync } from 'fflate'
import { afterAll, expect, test } from 'vitest'
import { mangaPages, STUDIO } from '../../src/manga/page/page.fixture.ts'
import { comics } from './manga-projects.ts'
import { ADA } from './people.ts'

/**
 * One site and one account serve all the tests here, and comics stay from test to test. The first
 * test expects a list with its own comic alone, so it has to run before the others.
 */
const { services, open, close } = await mangaPages()
afterAll(close)

/**
 * Compared as a string: a panel whose `art` or `earlier` equals this has kept the very same
 * picture.
 */
const DOT =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

/**
 * Asks the account itself, not the page, and afresh at each poll. The latest change comes first.
 */
const titles = () =>
  comics(services)
    .of(ADA)
    .map(({ title }) => title)

test('a comic that is left at once reaches the account, and an old copy here never replaces it', async () => {
  const { page } = await open(STUDIO)
  const title = page.getByRole('textbox', { name: 'Title' })
  // A loaded page is not yet a working studio, so this also waits for the flag that the page's
  // script sets.
  const openStudio = async (query = '') => {
    await page.goto(services.site + STUDIO + query)
    await page.waitForFunction('window.DUZavovUrorezBooted')
  }
  await title.fill('First')
  await expect.poll(titles).toEqual(['First'])
  const [{ id }] = comics(services).of(ADA)
  // Taken while the title is still First. Put back further down, it makes the browser's copy older
  // than the account's.
  const old = await page.evaluate(`localStorage.getItem('xm-open-project')`)

  await title.fill('First, changed')
  // Nothing waits between the typing and this departure: the change has to reach the account
  // although the page is already being left.
  await openStudio('?new=1')
  await expect.poll(titles).toEqual(['First, changed'])
  await title.fill('Second')
  await openStudio(`?manga_project_id=${id}`)
  expect(await title.inputValue()).toBe('First, changed')
  // Sorted, because the order in the account depends on which comic was saved last.
  expect(titles().sort()).toEqual(['First, changed', 'Second'])

  await page.evaluate(`localStorage.setItem('xm-open-project', ${JSON.stringify(old)})`)
  await openStudio()
  expect(await title.inputValue()).toBe('First, changed')
})

test('a comic opens where it was left, a new idea replaces nothing drawn, and an export says what is still to draw', async () => {
  const { page, button, sent, answer } = await open(STUDIO)
  const drawn = Array(4).fill({ scene: 'The ferry', line: '', art: DOT })
  // Page 1 and 3 are fully drawn, page 2 is empty and page 4 lacks a panel. The new idea lands
  // behind page 3, as page 4 of 5; then page 3 is deleted. What is left is drawn, empty, the
  // undrawn fog and the page with three panels, hence "page 2, 3 and 4" at the end.
  const pages = [drawn, [], drawn, drawn.slice(1)]
  await page.evaluate(
    project => localStorage.setItem('xm-open-project', project),
    JSON.stringify({ id: 'ferry', title: 'Ferry', pages, isSaved: false }),
  )
  await page.reload()
  for (const n of [2, 3]) {
    await button('Next page').click()
    await page.getByText(`Page ${n} of 4`).waitFor()
  }
  await page.getByRole('textbox', { name: 'Panel 1' }).fill('Hold her steady!')
  // `toContain`, since the comics of the test before are still in the account.
  await expect.poll(titles).toContain('Ferry')
  await page.reload()
  await page.getByText('Page 3 of 4').waitFor()

  // An element's id is also a name on `window`. The click comes from a script because this item is
  // inside the closed More menu.
  await page.evaluate(`window['ps-idea'].click()`)
  await page.getByRole('textbox', { name: 'Idea' }).fill('A fog comes up.')
  await button('Plan the page').click()
  await expect.poll(() => sent('xm:lai-chat')).toHaveLength(1)
  await answer('xm:lai-chat', { ok: true, text: '{"panels": [{"scene": "Fog"}]}' })
  await page.getByText('Page 4 of 5').waitFor()
  expect(await page.evaluate(`DUZavovUrorez.getProject().pages[2][0].line`)).toBe('Hold her steady!')

  await button('Previous page').click()
  await button('Delete').click()
  await button('Go on').click()
  await page.getByText('Page 3 of 4').waitFor()

  await page.evaluate(`window['xt-mgc-export-wizard'].click()`)
  await page.getByLabel('All pages as a comic book (CBZ)').check()
  // Both waits start before the click, so that neither a quick download nor a brief message is
  // missed.
  const downloaded = page.waitForEvent('download')
  const told = page.getByText('Panels still to draw on page 2, 3 and 4.').waitFor()
  // The bar and the dialog each have an Export button; the dialog's comes later in the page.
  await button('Export').last().click()
  await told
  const files = unzipSync(readFileSync(await (await downloaded).path()))
  expect(Object.keys(files)).toEqual(['ComicInfo.xml', '001.png', '002.png', '003.png', '004.png'])
  expect(strFromU8(files['ComicInfo.xml'])).toContain(
    '<Title>Ferry</Title><PageCount>4</PageCount><Manga>YesAndRightToLeft<',
  )
})

test('the picture that a new drawing replaced can be had back, also later; an added page begins with its script', async () => {
  const { page, button, sent, answer } = await open(STUDIO)
  const panel = { scene: 'The ferry', line: '', art: DOT }
  await page.evaluate(
    project => localStorage.setItem('xm-open-project', project),
    JSON.stringify({ id: 'again', title: 'Again', pages: [Array(4).fill(panel)], isSaved: false }),
  )
  await page.reload()
  await page.getByRole('tab', { name: 'Art' }).click()
  await button('Draw panel 2 again').click()
  await expect.poll(() => sent('xm:lai-generate')).toHaveLength(1)
  await answer('xm:lai-generate', { ok: true, dataUrl: DOT })
  const earlier = button('Earlier picture of panel 2')
  await earlier.waitFor()
  const shown = () => page.evaluate(`DUZavovUrorez.getProject().pages[0][1].art`)
  // The answer was `DOT` too, yet the panel holds something else: the studio does not keep the
  // answer as it came. That difference is what lets the last check tell the earlier picture from
  // the new one.
  expect(await shown()).not.toBe(DOT)
  const isKept = () =>
    comics(services)
      .whole(ADA)
      .some(({ project }) => project?.pages[0][1].earlier === DOT)
  // The reload must wait for this, so that the earlier picture is already in the account.
  await expect.poll(isKept).toBe(true)
  await page.reload()
  await page.getByRole('tab', { name: 'Art' }).click()
  await earlier.click()
  expect(await shown()).toBe(DOT)

  await page.getByRole('tab', { name: 'Letter' }).click()
  await button('Add').click()
  await page.getByPlaceholder('What is seen').first().waitFor()
})

test('a long comic is written down when the typing rests, not at every key', async () => {
  // Counts each write to storage and then passes it on, so the page stores as usual.
  const before = `const set = Storage.prototype.setItem
    window.kept = 0
    Storage.prototype.setItem = function (...entry) { kept++; return set.apply(this, entry) }`
  const { page, button, stopClock } = await open(STUDIO, {}, { before })
  // Six million characters are more than browsers commonly let `localStorage` hold, which is why
  // the end of the test looks for the comic in `caches`.
  await page.evaluate(`DUZavovUrorez.getProject().pages[0][3].line = 'a'.repeat(6e6)`)
  const title = page.getByRole('textbox', { name: 'Title' })
  await title.fill('Ferry')
  await button('Saved').waitFor()
  // From here timers stand still until `runFor`. The 17 keys that follow may cause no write,
  // however slowly they are typed; half a second of the page's time then has to bring one.
  await stopClock()
  const kept = () => page.evaluate('kept')
  const first = await kept()
  await title.pressSequentially(' across the sound')
  expect(await kept()).toBe(first)
  await page.clock.runFor(500)
  const titleKept = () =>
    page.evaluate(`caches.match('/').then(file => file.text()).then(text => JSON.parse(text).title)`)
  await expect.poll(titleKept).toBe('Ferry across the sound')
})
