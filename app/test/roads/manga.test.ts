// From an idea on Manga's Home to a page that is drawn on this computer, exported, shared and kept, on the built suite.

import { mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { MANGA_SITE } from '../../src/main/core/config.ts'
import { comics } from '../../stand-ins/site/manga-projects.ts'
import { ADA } from '../../stand-ins/site/people.ts'
import { shelves } from '../../stand-ins/site/shelf.ts'
import { PAINTER } from '../../stand-ins/world.ts'
import { wholeSuite } from '../person.ts'

const IDEA = 'A courier crosses the "last" ridge with a <lantern> that must not go out.'

const suite = await wholeSuite({
  signedIn: true,
  models: true,
  prefs: { workspace: 'manga', routes: { manga: 'local' } },
})
const { shell, window, world, services, folder } = suite
afterAll(() => suite.end())

const sees = (selector: string, text?: string) => suite.sees('manga', selector, text)
const press = (selector: string, text?: string) => suite.press('manga', selector, text)
const inPage = (script: string) => suite.inPage('manga', script)
const kept = () => comics(services).whole(ADA)
const exports = join(folder, 'Downloads', 'Quillane Forge')
const askedOfAi = () => services.asked.filter(({ url }) => url.pathname.startsWith('/api/public-tool-manga'))
const sheet = shell.getByRole('dialog')
const inSheet = (name: string) => sheet.getByRole('button', { name, exact: true })

/** The top bar's, which is there once the studio has said which comic is open. */
async function openShareSheet(title: string) {
  await shell.getByRole('button', { name: 'Share', exact: true }).click()
  await sheet.getByRole('heading', { name: `“${title}”` }).waitFor()
}

test('an idea on Home lands in the studio once, and the writer on this computer plans a page', async () => {
  mkdirSync(join(folder, 'Downloads'), { recursive: true })
  await shell.locator('.chip.ai', { hasText: PAINTER.name }).waitFor()
  await shell.getByPlaceholder(/^Who is in it/).fill(IDEA)
  await window.keyboard.press('Enter')
  await sees('#xt-brf-text')
  expect(await inPage(`window['xt-brf-text'].value`)).toBe(IDEA)
  await press('#xt-brf button', 'Plan the page')
  await sees('#ps-next', 'Draw the panels')
  expect(world.writerAsked()).toHaveLength(1)
  await expect.poll(() => kept()[0]?.project?.pages[0][0].scene).toContain(IDEA)
}, 60_000)

test('the engine draws while the scene plays, one press does not lead away from it, and a Stop is no failure', async () => {
  world.script(PAINTER, { ms: 120_000 })
  await window.keyboard.press('Control+g')
  await sees('.xt-gen', 'Manga · DrawingDrawing panel 1 of 4')
  await expect.poll(world.drawingRuns).toHaveLength(1)
  expect(await inPage(`document.querySelector('.xg-stage').getAnimations({ subtree: true }).length`)).toBeGreaterThan(0)
  await shell.getByRole('button', { name: 'My comics', exact: true }).click()
  expect(await suite.dialogs.message('Stay')).toContain('Leave this page?')
  await shell.getByRole('button', { name: 'Home', exact: true }).click()
  await shell.getByPlaceholder(/^Who is in it/).fill('A robot learns to garden.')
  await window.keyboard.press('Enter')
  await shell.getByText(/It has been copied: choose “Start from an idea”/).waitFor()
  await press('#xt-mgc-gen-cancel')
  await sees('#ps-next', 'Draw the panels')
  expect(await inPage(`window['xt-mgc-status'].textContent`)).toBe('')

  world.script(PAINTER)
  await press('#ps-next')
  // Panel by panel: on a busy machine all four take longer than one wait may.
  for (const runs of [2, 3, 4, 5])
    await expect.poll(() => world.drawingRuns().length, { timeout: 30_000 }).toBeGreaterThanOrEqual(runs)
  await press('#ps-next', 'Letter the page')
  await expect.poll(() => kept()[0].project?.pages[0].filter(({ art }) => art)).toHaveLength(4)
  expect(world.drawingRuns().map(({ prompt }) => prompt.includes('A courier crosses'))).toEqual(Array(5).fill(true))
  expect(askedOfAi().map(({ fields }) => fields.action)).toEqual(Array(5).fill('local_prompt'))
}, 180_000)

test('a request for the online AI does not leave', async () => {
  await inPage(`fetch('${MANGA_SITE}/api/public-tool-manga.php', { method: 'POST', body: '{}' }).catch(() => {})`)
  await sees('#xt-app-ai-blocked', 'Kept on this computer')
  await press('#xt-app-ai-blocked button', 'Keep Local AI')
}, 60_000)

test('the page is exported to the export folder, and posted from the Share sheet with its own link', async () => {
  const [{ title }] = kept()
  await press('#xt-app-wf-export button')
  await press('#ps-export button', 'Export')
  await sees('#xt-mgc-export-ready-msg', `Saved ${title}-page-1.png in Downloads › Quillane Forge.`)
  const page = sharp(join(exports, `${title}-page-1.png`))
  expect(await page.metadata()).toMatchObject({ format: 'png', width: 900, height: 1300 })
  // An empty page is nearly white.
  expect((await page.stats()).channels[1].mean).toBeLessThan(200)

  await openShareSheet(title)
  await inSheet('Post this page…').click()
  await press('#xt-app-share button', 'Save & make a link')
  await sees('.xt-app-share__status', 'Saved to your account. The link is copied')
  await press('#xt-app-share button', 'Bluesky')
  await sees('.xt-app-share__status', 'Bluesky opened in your browser.')
  const link = `${services.site}/manga-share.php?token=${kept()[0].token}`
  expect(new URL(suite.opened()[0]).searchParams.get('text')).toBe(
    `Made with Quillane Forge ✨ #manga #comics #webtoon ${link}`,
  )
  expect(readdirSync(exports).sort()).toEqual([`${title}-page-1-twitter.png`, `${title}-page-1.png`])
  const opensWith = `fetch('${link}', { credentials: 'omit' }).then(({ status }) => status)`
  expect(await inPage(opensWith)).toBe(200)
  await press('#xt-app-share button', 'Stop sharing')
  await sees('.xt-app-share__status', 'Sharing is off.')
  expect(await inPage(opensWith)).toBe(404)
  await window.keyboard.press('Escape')
}, 90_000)

test('the comic gets a page of its own, with its picture, through the suite’s Share sheet', async () => {
  const [{ id, title }] = kept()
  await openShareSheet(title)
  await sheet.getByLabel('A few words about it (optional)').fill('The lantern stays lit.')
  await inSheet('Share').click()
  await sheet.getByAltText('QR code of the link').waitFor()
  const { items } = shelves(services)
  expect(items).toMatchObject([{ ref: `manga:${id}`, kind: 'comic', title, blurb: 'The lantern stays lit.' }])
  expect(items[0].cover).not.toBe('')
  await inSheet('Done').click()
  await press('#xt-mgc-canvas-stage')
}, 60_000)

test('its manga file, named on the command line, opens as a comic of its own', async () => {
  const [{ title, project }] = kept()
  const file = join(folder, 'Mine.xmanga')
  await window.keyboard.press('Control+Shift+S')
  expect(await suite.dialogs.save(file)).toEqual({ title: 'Save Manga File', name: `${title}.xmanga` })
  await sees('#xt-app-dl-toast', 'Saved Mine.xmanga')
  await shell.getByRole('button', { name: 'My comics', exact: true }).click()
  await sees('.xmd-card', title)

  await suite.restart(undefined, [file])
  await sees('#ps-next', 'Export…')
  await expect.poll(() => kept().map(comic => comic.project?.pages)).toEqual([project?.pages, project?.pages])
  expect(await inPage(`window['xt-brf'].open`)).toBe(false)
}, 90_000)

test('a second idea, for a comic, leaves the first as it is and is drawn by the hosted AI', async () => {
  await suite.ask('ai.choose', 'manga', 'plan')
  await shell.getByRole('button', { name: 'Home', exact: true }).click()
  await shell.getByText('Comic', { exact: true }).click()
  await shell.getByPlaceholder(/^Who is in it/).fill('A robot learns to garden.')
  await window.keyboard.press('Enter')
  await press('[data-studio="comic"] #xt-brf button', 'Plan the page')
  await press('#ps-next', 'Draw the panels')
  await sees('#ps-next', 'Letter the page')
  await sees('#ps-ai-mode', 'Quillane Forge AI')
  await expect.poll(() => kept().map(({ isComic }) => isComic)).toEqual([true, false, false])
  expect([world.drawingRuns().length, ...suite.troubles()]).toEqual([5])
}, 90_000)
