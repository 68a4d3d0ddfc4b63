// The bridge's start, its object, the look and words, and the commands.

import { afterAll, afterEach, expect, test } from 'vitest'
import { mangaPages, STUDIO } from './page.fixture.ts'

const { services, open, closePages, close } = await mangaPages()
afterEach(closePages)
afterAll(close)

const LIBRARY = '/manga-dashboard.php'
const noted = (note: string) => ({ before: `localStorage.setItem('xm-ai-route', '${note}')` })

test.each(['https://other.example', 'no address', ''])('with the site at “%s”, this page gets nothing', async site => {
  const { page } = await open(LIBRARY, {}, { site })
  expect(await page.evaluate('[typeof xtDesktop, localStorage.length, document.documentElement.className]')).toEqual([
    'undefined',
    0,
    '',
  ])
})

test('the page’s note of the route follows the suite, and is taken over while the suite has none', async () => {
  const local = await open(LIBRARY, { route: 'local', pageRoute: '' }, noted('own'))
  expect(await local.page.evaluate('({ ...localStorage })')).toEqual({
    'xm-welcome-done': '1',
    xt_ws_morvith_popup_min: '1',
  })
  expect(await local.sent('xm:lai-set')).toEqual([])

  const { page, sent, tell } = await open(STUDIO, {}, noted('own'))
  await page.evaluate(`document.addEventListener('xm:ai-route', () => void xtDesktop.localAi.set({ mode: 'cloud' }))`)
  await tell('xm:route', { page: 'xandrel' })
  expect(await sent('xm:lai-set')).toEqual([
    [{ route: 'plan' }, 'own'],
    [{ mode: 'cloud' }, 'xandrel'],
  ])
})

test('a storage that refuses does not keep the bridge from starting', async () => {
  const before = `Object.defineProperty(window, 'localStorage', { get() { throw new Error('No.') } })`
  const { page } = await open(LIBRARY, { route: 'plan', pageRoute: 'xandrel' }, { before, system: 'win32' })
  expect(await page.evaluate('xtDesktop')).toMatchObject({ version: '1.1.28', build: 'win', quillane: '1' })
})

test('a callback that throws hears the next file too, until it is removed', async () => {
  const { page, sent, tell } = await open(LIBRARY)
  await page.evaluate('names = []; off = xtDesktop.onOpenFile(file => { names.push(file.name.length); throw 1 }); 0')
  for (const file of [
    { name: 'x'.repeat(300), bytes: [1] },
    { name: 7, bytes: [1] },
    { name: 'a' },
    { name: 'ab', bytes: [1] },
  ])
    await tell('xm:open-file', file)
  await page.evaluate('off()')
  await tell('xm:open-file', { name: 'abc', bytes: [1] })
  expect([await page.evaluate('names'), await sent('xm:open-file-ready')]).toEqual([[200, 2], [[]]])
})

test('an older page’s key goes to the suite, and never comes back', async () => {
  const { page, add, sent, answer } = await open(LIBRARY)
  await add('<div class="xt-ob"><input name="apikey" value=" sk-secret "><input name="provider" value="Open AI"></div>')
  await page.evaluate(`document.dispatchEvent(new Event('xt-app-key-save'))`)
  expect(await sent('xm:ownkey-set')).toEqual([['openai', 'sk-secret']])
  await answer('xm:ownkey-set', { ok: true, key: 'sk-secret', status: { has: true, mask: '…cret', key: 'sk-secret' } })
  const nothing = { has: false, provider: '', label: '', mask: '' }
  expect(JSON.parse((await page.locator('html').getAttribute('data-xt-key-result'))!)).toEqual({
    ...nothing,
    ok: true,
    error: '',
    status: { ...nothing, has: true, mask: '…cret' },
  })
})

test('the look is in once, wins over the site’s layers, and follows the suite', async () => {
  const { page, add, tell } = await open(STUDIO)
  await add('<style>@layer site { body { background: red !important } }</style>')
  const ground = () => page.evaluate('getComputedStyle(document.body).backgroundColor')
  expect(await page.evaluate('[...document.documentElement.children].map(child => child.id)')).toEqual([
    'xt-app-shell-css',
    'qf-manga-css',
    '',
    '',
  ])
  expect(await ground()).toBe('rgb(20, 20, 19)')
  await tell('xt:theme', { theme: 'system', dark: false })
  expect(await ground()).toBe('rgb(252, 251, 249)')
  await tell('xt:theme', 'anything')
  expect(await ground()).toBe('rgb(20, 20, 19)')
  await page.getByRole('button', { name: 'Webtoon' }).click()
  await page.locator('html[data-xt-mode="webtoon"]').waitFor()
})

test('the site’s names become the suite’s, but not in what a person wrote', async () => {
  const { page, add } = await open(STUDIO)
  const name = 'Xandrel Manga Comic Studio'
  await add(`<div id="t"><p>${name}</p><div role="menu">${name}, Xandrel AI plan<textarea>${name}</textarea>
<i contenteditable><b>${name}</b></i></div></div>`)
  await expect
    .poll(() => page.locator('#t').textContent())
    .toBe(`${name}Quillane Forge, Quillane Forge AI plan${name}\n${name}`)
  await page.getByRole('button', { name: 'On this computer' }).waitFor()
  expect(await page.title()).toBe('Manga studio | Quillane Forge')

  await page.goto(services.site + LIBRARY)
  await add(
    `<p>${name}</p><div id="xtSupportChat"><b id="xtSupportChatTitle">Morvith</b><i id="xtSupportChatPageLabel">Zede di David</i></div>`,
  )
  await expect
    .poll(() => page.locator('body').innerText())
    .toMatch(/^My comics[\s\S]*Comics 0[\s\S]*Quillane Forge\s+Help Quillane Forge · \/manga-dashboard.php$/)
})

test('the site’s own AI windows and chip lead to the suite’s AI page', async () => {
  const { page, add, sent, stopClock } = await open(STUDIO)
  await stopClock()
  await page.evaluate(
    `heard = []; for (const type of ['keydown', 'click']) document.addEventListener(type, event => heard.push(event.key ?? type))`,
  )
  const guide = '<div class="xt-ob" data-xm-welcome>Welcome</div>'
  await add(`${guide}<dialog class="xm-fm-ai" open>Choose</dialog>`)
  expect(await page.locator('.xt-ob:visible, .xm-fm-ai:visible').count()).toBe(0)
  await page.clock.runFor(100)
  await add(guide)
  await page.clock.runFor(1000)
  expect([await sent('xm:go'), await page.locator('.xt-ob, .xm-fm-ai[open]').count()]).toEqual([[['ai']], 0])

  await page.locator('#ps-ai-mode').click()
  expect(await page.evaluate('heard')).toEqual(['Escape'])
  await page.locator('#ps-ai-mode').dispatchEvent('click')
  expect([await page.evaluate('heard'), await sent('xm:go')]).toEqual([
    ['Escape', 'click'],
    [['ai'], ['ai']],
  ])
})

test('the mouse’s Back button and the keyboard’s are the suite’s own Back', async () => {
  const { page, sent } = await open(LIBRARY)
  const stayed = await page.evaluate(`[
    new MouseEvent('mouseup', { button: 0, cancelable: true }),
    new MouseEvent('mouseup', { button: 3, cancelable: true }),
    new MouseEvent('mouseup', { button: 4, cancelable: true }),
    new KeyboardEvent('keydown', { key: 'BrowserBack', cancelable: true }),
    new KeyboardEvent('keydown', { key: 'BrowserHome', cancelable: true }),
    new KeyboardEvent('keydown', { key: 'Backspace', cancelable: true }),
  ].map(event => !document.body.dispatchEvent(event))`)
  expect([stayed, await sent('xm:go')]).toEqual([
    [false, true, true, true, true, false],
    [['back'], ['back']],
  ])
})

test('keys press the studio’s own controls, and are the page’s elsewhere', async () => {
  const { page, sent } = await open(STUDIO)
  const press = async (...keys: string[]) => {
    await page.evaluate(
      `heard = []; document.body.onkeydown = event => void (event.key.length === 1 && heard.push(event.key))`,
    )
    for (const key of keys) await page.keyboard.press(key)
    return page.evaluate('heard')
  }
  expect(
    await press('Control+s', 'Control+Shift+N', 'Control+Shift+N', 'Control+PageUp', 'Alt+2', 'Control+b'),
  ).toEqual(['b'])
  await page.evaluate(`document.dispatchEvent(new KeyboardEvent('keydown', { key: 'o', ctrlKey: true }))`)
  expect(await sent('xm:help-action')).toEqual([['save']])
  await page.getByRole('tab', { name: /Art/, selected: true }).waitFor()
  await page.getByText('Page 2 of 3').waitFor()

  await page.goto(services.site + LIBRARY)
  expect(await press('Control+s', 'Control+o', 'Control+Alt+s')).toEqual(['s', 's'])
  expect(await sent('xm:help-action')).toEqual([['open-file']])
})

test('a command takes the first control that can be pressed', async () => {
  const { page, add, tell, button } = await open(STUDIO)
  await page.evaluate('pressed = []')
  await add('<button id="ps-dc-story-btn" class="is-locked" onclick="pressed.push(1)"></button>')
  for (const name of ['outline', 'constructor', 'unknown']) await tell('xm:cmd', name)
  await add('<button onclick="pressed.push(2)"> Outline…</button>', '.xt-mgc-studio-more__panel')
  await tell('xt:app-cmd', 'outline')
  expect(await page.evaluate('pressed')).toEqual([2])

  await page.getByRole('tab', { name: /Export/ }).click()
  await page.getByRole('dialog', { name: 'Export' }).waitFor()
  await tell('xm:cmd', 'add-page')
  await page.keyboard.press('Escape')
  await page.getByText('Page 1 of 1', { exact: true }).waitFor()

  // The page may build its menu anew.
  await page.locator('#xt-app-studio-options').evaluate(item => item.remove())
  await page.getByTitle('More').click()
  await button('Studio options…').click()
  await page.getByRole('dialog', { name: 'Studio options' }).waitFor()
  expect(await page.locator('details[open], #ps-settings[open]').count()).toBe(0)
})

test('a help search that does not load opens the guides, and is tried again', async () => {
  const { page, sent } = await open(LIBRARY)
  services.troubles.push({ path: '/assets/js/xm-help-search.js', how: { status: 503 }, times: 1 })
  await page.keyboard.press('F1')
  await expect.poll(() => sent('xm:help-action')).toEqual([['guides']])
  expect(await page.locator('[data-xmhs-pending]').count()).toBe(0)
  for (const _ of ['loaded', 'there already']) {
    await page.keyboard.press('F1')
    await page.getByRole('searchbox', { name: 'Search help' }).press('Escape')
  }
  expect(await page.locator('script[src*="help-search"]').count()).toBe(1)
})
