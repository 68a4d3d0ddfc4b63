import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { shelf } from '../stand-ins/site/books.ts'
import { ADA, BRAM } from '../stand-ins/site/people.ts'
import { wholeSuite } from './person.ts'

const suite = await wholeSuite()
const { shell, window, services, press, type, sees, inMain } = suite
afterAll(() => suite.end())

const button = (name: string | RegExp) => shell.getByRole('button', { name, exact: true })
const isWriteShown = () => inMain(ctx => ctx.views.write?.isVisible())

async function signIn({ email, password }: typeof ADA) {
  await shell.getByRole('textbox', { name: 'Email' }).click()
  await window.keyboard.type(email)
  await shell.getByRole('textbox', { name: 'Password' }).click()
  await window.keyboard.type(password)
  await button('Sign in').click()
}

test('the first picture needs no second browser', async () => {
  await button('Sign in').waitFor()
  expect(await inMain(ctx => ctx.app.processIds())).toEqual([])
})

test('sign in, write a chapter, switch workspace, sign out, sign in as somebody else', async () => {
  await signIn(ADA)
  await shell.getByRole('heading', { name: 'What will you write today, Ada?' }).waitFor()
  await button('My books').click()
  await press('write', '.book__card', 'The Lamplighter’s Daughter')
  await press('write', 'button', 'Add a chapter')
  await sees('write', '[aria-current]', 'Chapter 4')
  await type('write', '#chapterText', 'She counted the green lamps again. Forty.')
  const chapters = () => shelf(services).of(services.people.byEmail(ADA.email)!)[0]!.chapters
  await expect.poll(() => chapters()[3]?.content).toBe('She counted the green lamps again. Forty.')
  expect(await suite.inPage('write', 'typeof xtDesktop + typeof xtWriteStudioPayload')).toBe('objectfunction')
  expect(await suite.inPage('write', 'document.cookie')).toContain('xt_theme=system')

  await window.keyboard.press('Control+2')
  await shell.getByRole('heading', { name: 'What story shall we draw, Ada?' }).waitFor()
  await expect.poll(isWriteShown).toBe(false)
  await window.keyboard.press('Control+1')
  await expect.poll(isWriteShown).toBe(true)

  await button(/Ada/).click()
  await shell.getByRole('menuitem', { name: 'Sign out' }).click()
  await shell.getByRole('dialog').getByRole('button', { name: 'Sign out' }).click()
  await button('Sign in').waitFor()
  expect(await inMain(ctx => [ctx.views.write, ctx.account?.token.get()])).toEqual([null, ''])
  expect(services.held.sessions).toEqual({})

  await signIn(BRAM)
  // A new person begins with the first run.
  await button(/^Write a book/).click()
  await button('Decide later').click()
  await shell.getByRole('heading', { name: 'What will you write today, Bram?' }).waitFor()
  await button('My books').click()
  await sees('write', '.book__card', '3 chapters')
  expect(suite.errors).toEqual([])
}, 120_000)

test('a reload and a new start come back to the last place, also right after it changed', async () => {
  const library = shell.getByRole('region', { name: 'Library' })
  await button('Library').click()
  await library.getByText('The Lamplighter’s Daughter').first().waitFor({ state: 'attached' })
  await window.reload()
  await library.waitFor()

  await button('My books').click()
  await suite.restart()
  await sees('write', '.book__card', '3 chapters')
}, 120_000)

test('the menu works by keys while one of the suite’s own pages has them', async () => {
  await button('Home').click()
  const idea = shell.getByRole('textbox', { name: /^Describe your book/ })
  await idea.fill('')
  const row = (name: string | RegExp) => window.getByRole('menuitem', { name }).and(window.locator(':focus')).waitFor()
  await window.keyboard.press('F10')
  await row('File')
  await window.keyboard.press('ArrowDown')
  await row('New…')
  await window.keyboard.press('v')
  await window.keyboard.press('ArrowRight')
  await row(/^(?:Undo|Paste)/)
  // What has the keys by now is what a slow page would have taken them back from.
  await new Promise(resolve => setTimeout(resolve, 300))
  await window.keyboard.press('Escape')
  await window.locator('.menu').waitFor({ state: 'detached' })
  await window.keyboard.type('An owl')
  await expect.poll(() => idea.inputValue()).toBe('An owl')

  // Typed faster than the menu can take the keys.
  const isBusy = window.evaluate(() => {
    for (const end = performance.now() + 500; performance.now() < end; );
  })
  await Promise.all([isBusy, ...['F10', 'v', 'm', 'Enter'].map(key => window.keyboard.press(key))])
  await shell.getByRole('heading', { name: 'What story shall we draw, Bram?' }).waitFor()
  await shell.getByRole('tab', { name: 'Write' }).click()
  expect(await idea.inputValue()).toBe('An owl')
}, 120_000)

test('a manuscript dropped on the Audio Home arrives as a file', async () => {
  const file = join(suite.folder, 'Draft.txt')
  writeFileSync(file, 'Once')
  await inMain(({ api }) => {
    api['ai.overview'] = () => ({ audio: { ready: true } }) as never
    api['nav.open'] = (_ws, target) => !!Object.assign(globalThis, { target })
  })
  await window.reload()
  await shell.getByRole('tab', { name: 'Audio' }).click()
  await suite.drop(shell.getByRole('region', { name: 'Home' }).getByRole('textbox'), file)
  const dropped = () => inMain(() => Reflect.get(globalThis, 'target')?.start?.file)
  await expect.poll(dropped).toMatch(/Draft\.txt$/)
  expect(readFileSync(await dropped(), 'utf8')).toBe('Once')
})

test('the main process works on without a window, and its questions wait for the person', async () => {
  const [one, two, saved] = ['one.csv', 'two.csv', 'Book.pdf'].map(name => join(suite.folder, name))
  for (const file of [one, two]) writeFileSync(file, '')
  await window.goto('about:blank')
  const answers = inMain(async ({ desktop: { dialogs }, win }) => [
    await dialogs.message(win, { message: 'Go on?', buttons: ['No', 'Yes'] }),
    await dialogs.open(win, { kind: 'file' }),
    await dialogs.open(win, { kind: 'file', several: true }),
    await dialogs.open(win, { kind: 'folder' }),
    await dialogs.save(win, { startAt: 'Untitled.pdf' }),
    await dialogs.save(win, {}),
  ])
  await window.goto(await suite.program().address(2))
  expect(await suite.dialogs.message('Yes')).toBe('Go on?')
  await suite.dialogs.open(one)
  await suite.dialogs.open(one, two)
  await suite.dialogs.folder(suite.folder)
  expect(await suite.dialogs.save(saved)).toEqual({ title: 'Save', name: 'Untitled.pdf' })
  await suite.dialogs.cancel()
  expect(await answers).toEqual([1, [one], [one, two], [suite.folder], saved, null])

  await suite.setDark(true)
  await (await suite.frame('shell')).evaluate(`qf.call('nothing.known').catch(() => {})`)
  await expect.poll(() => suite.refused).toContain('shell: nothing.known: Unknown: nothing.known')
}, 120_000)
