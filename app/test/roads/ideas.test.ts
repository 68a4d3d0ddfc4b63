// What a person types on a Home is theirs until the studio has taken it, whatever happens to the page on its way.

import { afterAll, beforeEach, expect, test } from 'vitest'
import { sleep } from '../../src/common/time.ts'
import { wholeSuite } from '../person.ts'

const suite = await wholeSuite({
  signedIn: true,
  models: true,
  prefs: { routes: { manga: 'local' } },
})
const { services, shell } = suite
await suite.ask('ai.choose', 'write', 'local')
await suite.window.reload()
afterAll(() => suite.end())

const START = '/dashboard/start.php'
/** Too short to be begun at once, so it stays in the studio’s box. */
const SHORT = 'Salt road'

const button = (name: string | RegExp) => shell.getByRole('button', { name, exact: true })
const box = () => shell.locator('.start-box textarea')
const typed = () => box().inputValue()
const inStudio = () => suite.inPage('write', `document.querySelector('#xtSsPremiseText')?.value`)

function held() {
  let end = () => {}
  const until = new Promise<void>(resolve => (end = resolve))
  return { until, end }
}

async function home(ws: 'Write' | 'Manga' = 'Write') {
  await shell.getByRole('tab', { name: ws, exact: true }).click()
  await button('Home').click()
  await box().waitFor()
}

async function begin(idea: string) {
  await box().fill(idea)
  await box().press('Enter')
}

const asked = (path: string) =>
  expect.poll(() => services.asked.some(({ url }) => url.pathname.startsWith(path))).toBe(true)

beforeEach(() => {
  services.troubles.length = 0
  services.asked.length = 0
})

test('offline: it waits on its Home, and arrives when the person begins again', async () => {
  await home()
  services.troubles.push({ path: START, how: 'cut' })
  await begin(SHORT)
  await suite.sees('write', 'h1', 'The page didn’t open')
  await button('My books').click()
  await suite.sees('write', 'h1', 'My books')
  services.troubles.length = 0
  await home()
  await expect.poll(typed).toBe(SHORT)
  await box().press('Enter')
  await expect.poll(inStudio).toBe(SHORT)
  await home()
  await expect.poll(typed).toBe('')
})

test('a manga’s idea waits too, and goes once the studio has it', async () => {
  await home('Manga')
  services.troubles.push({ path: '/tools/', how: 'cut' })
  await begin('An owl on a lantern')
  await suite.sees('manga', 'h1', 'The page didn’t open')
  await home('Manga')
  await expect.poll(typed).toBe('An owl on a lantern')
  services.troubles.length = 0
  await box().press('Enter')
  await expect
    .poll(() => suite.inPage('manga', `document.querySelector('#xt-brf-text')?.value`))
    .toBe('An owl on a lantern')
  await home('Manga')
  await expect.poll(typed).toBe('')
})

test('the page before is still loading when it is begun, and finishes first', async () => {
  await home()
  const before = held()
  const start = held()
  const slow = { headers: { 'Content-Type': 'text/html' }, body: '<h1>Slow</h1><img src="/slow.png">' }
  services.troubles.push({ path: '/dashboard/import.php', how: slow }, { path: '/slow.png', how: before.until })
  services.troubles.push({ path: START, how: start.until })
  await button('Import a manuscript').click()
  await suite.sees('write', 'h1', 'Slow')
  await asked('/slow.png')
  await home()
  await begin(`${SHORT} two`)
  await asked(START)
  const finished = suite.inMain(
    ({ views }) => new Promise<void>(resolve => void views.write!.page.once('finish-load', () => resolve())),
  )
  before.end()
  await finished
  start.end()
  await expect.poll(inStudio).toBe(`${SHORT} two`)
})

test('the person stays on the page that would lose changes', async () => {
  await home()
  await button('My books').click()
  await suite.press('write', 'h1', 'My books')
  await suite.inPage('write', `void (onbeforeunload = event => event.preventDefault())`)
  await home()
  await begin(`${SHORT} three`)
  expect(await suite.dialogs.message('Stay')).toContain('Leave this page?')
  await home()
  await expect.poll(typed).toBe(`${SHORT} three`)
})

const offline = () => services.troubles.push({ path: '/', how: 'cut' })
const kept = 400 + 300 + 300

test('the suite is killed and starts offline: each Home has its own words, and goes on with them', async () => {
  await home('Manga')
  await box().fill('A crab in a kimono')
  await shell.getByRole('radio', { name: 'Webtoon' }).click()
  await home()
  await box().fill('An owl who forges maps')
  await sleep(kept)
  offline()
  await suite.restart('SIGKILL')
  await home()
  await expect.poll(typed).toBe('An owl who forges maps')
  await box().press('End')
  await box().pressSequentially(' of the sea')
  await suite.window.keyboard.press('F5')
  await expect.poll(typed).toBe('An owl who forges maps of the sea')
  services.troubles.length = 0
  await suite.window.keyboard.press('F5')
  await shell.getByText('What will you write today, Ada?').waitFor()
  expect(await typed()).toBe('An owl who forges maps of the sea')
  await home('Manga')
  // Nothing was drawn of the first one yet.
  await expect.poll(typed).toBe('An owl on a lantern\n\nA crab in a kimono')
  await expect.poll(() => shell.getByRole('radio', { name: 'Webtoon' }).getAttribute('aria-checked')).toBe('true')
})

test('the studio had it, but no book came of it: it is on Home again', async () => {
  await home()
  await begin(SHORT)
  await expect.poll(inStudio).toBe(SHORT)
  await home()
  await expect.poll(typed).toBe('')
  await button('My books').click()
  await suite.sees('write', 'h1', 'My books')
  await home()
  await expect.poll(typed).toBe(SHORT)

  await box().press('Enter')
  await expect.poll(inStudio).toBe(SHORT)
  await home()
  await expect.poll(typed).toBe('')
  await box().fill('Two')
  await suite.restart()
  await home()
  await expect.poll(typed).toBe(`${SHORT}\n\nTwo`)

  await begin('A ferry that only sails on a full moon')
  await suite.sees('write', '#chapterText')
  await suite.restart()
  await home()
  await expect.poll(typed).toBe('')
})

test('an example takes the place of typed words, which come back at a press', async () => {
  await home()
  await box().fill('My own idea')
  await button('Give me an idea').click()
  await expect.poll(typed).not.toBe('My own idea')
  await button('Bring them back').click()
  await expect.poll(typed).toBe('My own idea')
})
