// From a new profile to a chapter written on this computer, on the built suite.

import { readFileSync } from 'node:fs'
import { afterAll, expect, test } from 'vitest'
import { sleep } from '../../src/common/time.ts'
import { shelf } from '../../stand-ins/site/books.ts'
import { ADA } from '../../stand-ins/site/people.ts'
import { aiQueue } from '../../stand-ins/site/relay.ts'
import { WRITER } from '../../stand-ins/world.ts'
import { wholeSuite } from '../person.ts'

const suite = await wholeSuite({ signedIn: true })
const { shell, memory, world, services, dialogs, ask, inMain, press, sees } = suite
afterAll(() => suite.end())

const IDEA = 'A ferry comes back with one passenger too many.'
const IDEA_BOX = '#xtSsPremiseText'
const { jobs } = aiQueue(services)
const book = () => shelf(services).of(ADA)[0]
const onScreen = () => suite.inPage('write', 'chapterText.value')
const isWriting = () => inMain(ctx => !!ctx.localAi?.text.busy)

function isRunning(pid: number) {
  try {
    return !/^State:\s+Z/m.test(readFileSync(`/proc/${pid}/status`, 'utf8'))
  } catch {
    return false
  }
}

test('a writer is chosen, and Home shows it download', async () => {
  await shell.getByText('One step left: choose the AI that writes').waitFor()
  await shell.getByRole('button', { name: 'Set it up' }).click()
  const setUp = shell.getByRole('dialog')
  const row = setUp.getByRole('group', { name: WRITER.name, exact: true })
  await setUp.getByRole('radio', { name: /^On this computer/ }).click()
  await row.getByText('Best for this computer').waitFor()

  world.hub.troubles.push({ silentAfter: 2 ** 20 })
  await row.getByRole('button', { name: 'Download', exact: true }).click()
  await expect.poll(() => inMain(ctx => ctx.localAi?.dl.list()[0]?.received)).toBe(2 ** 20)
  await row.getByRole('button', { name: 'Pause the download' }).click()
  await row.getByText(/^Paused at/).waitFor()
  await setUp.getByRole('button', { name: 'Close', exact: true }).click()
  await shell.getByText(`Getting ${WRITER.name} ready`).waitFor()
  await shell.getByText(/^The download is paused/).waitFor()
  await suite.ask('nav.open', 'write', { path: '/dashboard/start.php' })
  await suite.sees('write', IDEA_BOX)
  await suite.type('write', IDEA_BOX, 'A ferry that')
  await shell.getByRole('button', { name: 'Home', exact: true }).click()

  await shell.getByRole('button', { name: 'See the download' }).click()
  await setUp.getByRole('radio', { name: /^On this computer/ }).click()
  await row.getByRole('button', { name: 'Resume' }).click()
  await row.getByText('In use').waitFor()
  await setUp.getByRole('button', { name: 'Close', exact: true }).click()
  await shell.locator('.chip.ai', { hasText: WRITER.name }).waitFor()

  // Neither the first writer nor a new sign-in takes away what somebody is typing.
  await expect.poll(() => inMain(ctx => ctx.prefs.get('routes').write)).toBe('local')
  await inMain(ctx => ctx.beginSitesAnew())
  await sleep(1000)
  expect(await suite.inPage('write', `document.querySelector('${IDEA_BOX}').value`)).toBe('A ferry that')
}, 60_000)

test('an idea on Home becomes a plan and a chapter, word by word from the engine', async () => {
  world.script(WRITER, { wordMs: 12 })
  await shell.getByRole('textbox', { name: /^Describe your book/ }).fill(IDEA)
  await suite.window.keyboard.press('Enter')
  await sees('write', '#aiStop')
  await suite.inPage('write', 'globalThis.seen = new Set(); setInterval(() => seen.add(chapterText.value), 20); true')
  await sees('write', '#aiNote', 'Writing on this computer…')
  await sees('write', '#aiWrite')

  expect(jobs).toMatchObject([
    { job_type: 'plan', state: 'done' },
    { job_type: 'chapter', state: 'done' },
  ])
  expect(JSON.stringify(world.writerAsked()[0])).toContain(IDEA)
  const [{ title, content }] = book().chapters
  expect([title, content, await onScreen()]).toEqual(['Before the Fog', jobs[1].text, jobs[1].text])
  await sees('write', '#chapters [aria-current]', title)
  const seen = (await suite.inPage('write', '[...seen]')) as string[]
  expect(seen.length).toBeGreaterThan(10)
  expect(seen.filter(text => !content.startsWith(text))).toEqual([])
}, 90_000)

test('Free up memory shows the resting writer, and unloads it', async () => {
  await ask('ai.memory')
  await memory.getByRole('button', { name: `Unload Writing model · ${WRITER.name}` }).click()
  await memory.getByText('The writing model was unloaded.').waitFor()
  expect(isRunning(world.writerRuns()[0].pid)).toBe(false)
  await inMain(ctx => ctx.openMemory().close())
}, 60_000)

test('Stop ends it, keeps what is written, and is no failure', async () => {
  world.script(WRITER, { wordMs: 200 })
  const first = book().chapters[0].content
  await press('write', '#aiWrite')
  await expect.poll(onScreen).not.toBe(first)
  await press('write', '#aiStop')
  await sees('write', '#aiNote:not(.failed)', 'Stopped. What is written stays.')
  await expect.poll(isWriting).toBe(false)
  expect(await onScreen()).toBe(`${first}\n\n${jobs[2].text}`)
  expect(book().chapters[0].content).toBe(await onScreen())
  await expect.poll(suite.log).toContain('A request was stopped.')
  expect(suite.log()).not.toMatch(/(WARN|ERROR) +(relay|report|ai|local-ai) /)
  expect(suite.troubles()).toEqual([])
}, 60_000)

test('a quit while it writes asks once, and leaves no program behind', async () => {
  await press('write', '#aiWrite')
  await expect.poll(isWriting).toBe(true)
  const children = await inMain(ctx => [ctx.localAi!.text.proc!.pid!, ...ctx.app.processIds()])
  const quit = () => inMain(ctx => void ctx.app.quit())

  await quit()
  await dialogs.message('Keep Writing')
  expect(await isWriting()).toBe(true)
  await quit()
  await suite.window.getByRole('button', { name: 'Quit', exact: true }).click()
  expect(await suite.program().ended).toBe(0)
  expect(jobs[3].state).toBe('stopped')
  expect(children.filter(isRunning)).toEqual([])
}, 60_000)
