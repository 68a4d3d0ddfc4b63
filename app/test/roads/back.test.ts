// Back across the border between the suite's own screens and the studios, in the real window: whatever is opened from
// somewhere leads back there, and from there on as if nobody had been away.

import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterAll, afterEach, describe, expect, test } from 'vitest'
import type { Workspace } from '../../src/common/records/route.ts'
import type { ScreenRoute } from '../../src/shell/frame/routes.ts'
import type { Forge } from '../../src/shell/lib.ts'
import { shelf } from '../../stand-ins/site/books.ts'
import { comics } from '../../stand-ins/site/manga-projects.ts'
import { ADA } from '../../stand-ins/site/people.ts'
import { wholeSuite } from '../person.ts'

declare const QF: Forge

const AUDIOBOOKS = { pone: 'The Salt Road', ptwo: 'Marsh Lights' }
const COMICS = ['Moth and Marmalade', 'Owl by Lantern']

function putAudiobook(profile: string, id: string, title: string) {
  const files = {
    'project.json': {
      ...{ version: 1, id, title, author: '', created: 1, updated: 1, snapshots: [] },
      ...{ settings: {}, cast: [], pronounce: [], chapters: [{ id: 'c1', title: 'One', words: 2 }] },
    },
    'chapters/c1.json': { id: 'c1', title: 'One', paragraphs: ['Salt road.'], lines: [], scenes: [] },
  }
  for (const [name, content] of Object.entries(files)) {
    const file = join(profile, 'audio/projects', id, name)
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, JSON.stringify(content))
  }
}

const suite = await wholeSuite({
  signedIn: true,
  prepare(profile, { services }) {
    for (const [id, title] of Object.entries(AUDIOBOOKS)) putAudiobook(profile, id, title)
    shelf(services).add(ADA.id, { title: 'Forty Ferries' })
    for (const title of COMICS) comics(services).add(ADA, true).title = title
  },
})
const { shell, audio } = suite
afterAll(() => suite.end())
afterEach(() => expect(suite.troubles()).toEqual([]))

const page = await suite.frame('shell')
const top = shell.locator('#top')
const button = (name: string | RegExp) => shell.getByRole('button', { name, exact: true })
const backButton = top.getByRole('button', { name: /^(Back|All titles)/ })
const backLabel = async () => ((await backButton.count()) ? backButton.getAttribute('aria-label') : '')
const goBack = (label: string) => top.getByRole('button', { name: label, exact: true }).click()
const title = (name: string) => top.locator('.top-title').getByText(name, { exact: true }).waitFor()
/** Without the mouse: the list may be read anew, in another order, between the aim and the press. */
const recent = (name: string) =>
  shell.locator('#recents').getByRole('button', { name, exact: true }).dispatchEvent('click')
const tab = (name: string) => shell.getByRole('tab', { name, exact: true }).click()
const go = (route: ScreenRoute) => page.evaluate(route => QF.go(route), route)
/** Its place in the suite, without what is only for its Back. */
const shown = () =>
  page.evaluate(() => {
    const { page, id } = QF.S.route
    return [QF.S.ws, page, id ?? ''].join(' ')
  })

const { coverId, titleId } = await (async () => {
  const cover = await suite.ask('covers.create', { title: 'Blue Hour', author: 'Ada', genre: 'fantasy', size: 'ebook' })
  const record = await suite.ask('pub.forItem', 'audio:ptwo', { title: 'Marsh Lights', kind: 'audiobook' })
  if (!cover.ok || !record.ok) throw new Error('Nothing to go back to.')
  return { coverId: cover.doc.id, titleId: record.rec.id }
})()
const [{ id: bookId }] = shelf(suite.services).of(ADA)

const NAMES: Record<Workspace, string> = { write: 'Write', manga: 'Manga', audio: 'Audio' }
const THINGS: Record<Workspace, string> = { write: 'Forty Ferries', manga: COMICS[0], audio: AUDIOBOOKS.pone }

const SCREENS: [string, (ws: Workspace) => ScreenRoute, (ws: Workspace) => string][] = [
  ['Home', () => ({ page: 'home' }), ws => `Back to ${NAMES[ws]} home`],
  ['the Library', () => ({ page: 'library' }), () => 'Back to Library'],
  ['the covers', () => ({ page: 'covers' }), () => 'Back to Book covers'],
  ['a cover', () => ({ page: 'cover', id: coverId }), () => 'Back to Blue Hour'],
  [
    'the book check',
    () => ({ page: 'bookcheck', id: String(bookId), title: 'Forty Ferries' }),
    () => 'Back to Check the book',
  ],
  ['the titles', () => ({ page: 'publish' }), () => 'Back to Publish'],
  ['a title', () => ({ page: 'publish', id: titleId }), () => 'Back to Marsh Lights'],
]

describe.each(['write', 'manga', 'audio'] as const)('to the %s studio and back', ws => {
  test.each(SCREENS)('from %s', async (_, screen, label) => {
    await tab(NAMES[ws])
    const route = screen(ws)
    await go({ page: 'home', ws })
    if (route.page !== 'home') {
      // A way there, which is to be found again.
      await go({ page: route.page === 'library' ? 'covers' : 'library' })
      await go(route)
    }
    if (route.page === 'cover' || route.page === 'publish') await title(label(ws).slice(8))
    const before = await backLabel()
    const place = await shown()
    await recent(THINGS[ws])
    await title(THINGS[ws])
    await goBack(label(ws))
    await expect.poll(shown).toBe(place)
    await expect.poll(backLabel).toBe(before)
  })

  test('from another studio', async () => {
    const other: Workspace = ws === 'write' ? 'manga' : 'write'
    await go({ page: 'home', ws: other })
    await recent(THINGS[other])
    await title(THINGS[other])
    await expect.poll(() => page.evaluate(ws => QF.S.nav[ws]?.loading, other)).toBe(false)
    const [item] = await suite.ask('library.recent', ws)
    await suite.inMain((ctx, ws, target) => ctx.send('go', { page: 'studio', ws, target }), ws, item.target)
    await title(item.title)
    await goBack(`Back to ${THINGS[other]}`)
    await expect.poll(shown).toBe(`${other} studio `)
    await title(THINGS[other])
  })
})

test('while a page is slow to come, Back leads to the one that still shows, which keeps its own way back', async () => {
  await go({ page: 'home', ws: 'write' })
  await go({ page: 'library' })
  await page.evaluate(() => QF.open('write', { page: 'books' }))
  await suite.sees('write', 'h1', 'My books')
  await expect.poll(backLabel).toBe('Back to Library')
  const { troubles } = suite.services
  troubles.push({ path: '/dashboard/write.php', how: 'silent' })
  await recent('Forty Ferries')
  await goBack('Back to My books')
  troubles.length = 0
  await title('My books')
  await expect.poll(backLabel).toBe('Back to Library')
  await recent('Forty Ferries')
  await title('Forty Ferries')
  await goBack('Back to My books')
  await title('My books')
  await goBack('Back to Library')
  await expect.poll(shown).toBe('write library ')
})

test('from the Library to one audiobook, from there to the Library and to another, and all the way back', async () => {
  await go({ page: 'home', ws: 'audio' })
  await recent(AUDIOBOOKS.pone)
  await title(AUDIOBOOKS.pone)
  await button('Library').click()
  await shell.locator('article').getByRole('button', { name: AUDIOBOOKS.ptwo, exact: true }).click()
  await title(AUDIOBOOKS.ptwo)
  await audio.getByRole('button', { name: 'Voices' }).first().waitFor()
  await goBack('Back to Library')
  await goBack(`Back to ${AUDIOBOOKS.pone}`)
  await title(AUDIOBOOKS.pone)
  await audio.locator('[data-place="project:pone"]').waitFor()
  await goBack('Back to Audio home')
  await expect.poll(shown).toBe('audio home ')
})

test('from the book check to its audiobook and back', async () => {
  await go({ page: 'home', ws: 'write' })
  await go({ page: 'bookcheck', id: String(bookId), title: 'Forty Ferries' })
  await page.evaluate(id => QF.audiobookOfBook({ id, title: 'Forty Ferries' }), String(bookId))
  await audio.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
  await goBack('Back to Check the book')
  await expect.poll(shown).toBe(`write bookcheck ${bookId}`)
})

test('a Home that the audio studio was opened from is the one that Back leads to', async () => {
  await tab('Write')
  await button('Home').click()
  await shell.locator('#recents').getByRole('button', { name: 'Forty Ferries' }).click({ button: 'right' })
  await shell.getByRole('menuitem', { name: 'Make the audiobook' }).click()
  await audio.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
  await goBack('Back to Write home')
  await expect.poll(shown).toBe('write home ')
})

test('Back in the audio studio closes its window first, and then leads through its places', async () => {
  await go({ page: 'home', ws: 'audio' })
  await button('My audiobooks').click()
  await audio.getByRole('button', { name: `Open ${AUDIOBOOKS.pone}` }).click()
  await title(AUDIOBOOKS.pone)
  await button('Voices').click()
  await title('Voices')
  await audio.getByRole('button', { name: 'Audiobook settings' }).click()
  await audio.getByRole('dialog').waitFor()
  await goBack(`Back to ${AUDIOBOOKS.pone}`)
  await audio.getByRole('dialog').waitFor({ state: 'detached' })
  await title('Voices')
  // In quick succession: the studio has not told of the first place when the second is asked for.
  await page.evaluate(() => {
    for (const _ of [1, 2]) document.querySelector<HTMLElement>('#top [aria-label^="Back"]')!.click()
  })
  await title('My audiobooks')
  await goBack('Back to Audio home')
  await expect.poll(shown).toBe('audio home ')
})

test('from a title’s pictures to the AI that draws and back, the title still knows where it was opened from', async () => {
  await go({ page: 'library' })
  await go({ page: 'publish', id: titleId, section: 'pictures' })
  await shell.getByRole('button', { name: 'Set up the AI that draws' }).first().click()
  await shell.getByRole('dialog', { name: 'AI set-up' }).getByRole('button', { name: 'Back', exact: true }).click()
  await title('Marsh Lights')
  await goBack('Back to Library')
})

test('after the page was loaded anew, the audio studio still says what it shows', async () => {
  await go({ page: 'home', ws: 'audio' })
  await recent(AUDIOBOOKS.pone)
  await title(AUDIOBOOKS.pone)
  await tab('Write')
  await button('Library').click()
  await suite.window.keyboard.press('F5')
  await expect.poll(() => page.isDetached()).toBe(true)
  // From another studio, whose place is nothing that the audio studio is told.
  await recent('Forty Ferries')
  await title('Forty Ferries')
  await tab('Audio')
  await title(AUDIOBOOKS.pone)
  await top.getByRole('button', { name: 'Publish', exact: true }).waitFor()
})
