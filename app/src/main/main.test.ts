import { existsSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { windowRequest } from '../../test/desktop/pages.ts'
import { testDesktop } from '../../test/desktop.ts'
import { testSuite } from '../../test/suite.ts'
import type { MenuItem, Picture } from '../desktop/types.ts'
import { cleanPlace } from './window/api-app.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

const profile = () => mkdtempSync(join(process.env.QF_TESTS_FOLDER ?? tmpdir(), 'test-profile-'))

test('the suite starts: one window with the shell page, shown once it has loaded', async () => {
  const { desktop, window, page, ctx, ask } = await testSuite()
  expect(desktop.windows).toHaveLength(1)
  expect(page('shell').address()).toMatch(/^file:.*shell\/index\.html$/)
  await vi.waitFor(() => expect(window().isVisible()).toBe(true), 10_000)
  expect([...desktop.state.schemes]).toEqual([
    ['xa-media', { stream: true, fetch: true }],
    ['qf-media', { stream: true, fetch: false }],
  ])
  expect(ctx.account?.device).toBe('Quillane Forge on Linux')
  expect(await ask('app.state')).toMatchObject({ platform: 'linux', build: 'linux', signedIn: false, packaged: false })
  expect(ctx.logger.tail()).toContain('Quillane Forge 1.0.0 (linux) started.')
})

test('a second copy in the same profile ends at once and writes nothing', async () => {
  const userData = profile()
  const desktop = testDesktop({ userData, first: false })
  const { startSuite } = await import('./main.ts')
  expect(await startSuite(desktop)).toBeNull()
  expect([desktop.state.ended, readdirSync(userData), desktop.windows]).toEqual([0, [], []])
})

test('broken files of the profile: the suite starts, and what could be rescued is kept', async () => {
  const userData = profile()
  for (const name of ['prefs.json', 'secrets.json', 'window.json']) writeFileSync(join(userData, name), '{"step":"do')
  const { window, ask, ctx } = await testSuite(testDesktop({ userData }))
  expect(window().bounds()).toMatchObject({ width: 1440, height: 920 })
  await ask('app.prefs', { step: 'done' })
  ctx.secrets.set('site', 'x')
  for (const name of ['prefs.json.bad', 'secrets.json.bad'])
    expect(readFileSync(join(userData, name), 'utf8')).toBe('{"step":"do')
})

test('the window comes back where it was left', async () => {
  vi.useFakeTimers()
  const userData = profile()
  const first = await testSuite(testDesktop({ userData }))
  first.window().place({ x: 40, y: 50, width: 1000, height: 700 })
  vi.advanceTimersByTime(600)
  first.window().state.minimized = true
  first.window().place({ x: 0, y: 0, width: 300, height: 200 })
  vi.advanceTimersByTime(600)
  const second = await testSuite(testDesktop({ userData }))
  expect(second.window().bounds()).toEqual({ x: 40, y: 50, width: 1000, height: 700 })
})

const opened = (suite: { ctx: object }) => {
  const paths: string[] = []
  Object.assign(suite.ctx, { manga: { openFile: (path: string) => paths.push(path) } })
  return paths
}

test('a second start brings the window forward and hands over its files and links', async () => {
  const suite = await testSuite()
  const { desktop, window, events } = suite
  const paths = opened(suite)
  window().state.minimized = true
  const argv = ['Story.XMANGA', '--like=x.xmanga', 'quillaneforge:a/../b.xmanga', 'quillaneforge://open/manga']
  desktop.app.fire('second-instance', { argv, cwd: '/somewhere' })
  expect(paths).toEqual(['/somewhere/Story.XMANGA'])
  expect([window().isMinimized(), window().isFocused()]).toEqual([false, true])
  expect(events()).toEqual([['go', { page: 'home', ws: 'manga' }]])
  // A shell page whose window is gone hears no event, and begins where it was left.
  expect(suite.ctx.prefs.get('workspace')).toBe('manga')
  desktop.app.fire('second-instance', { argv: ['quillaneforge://'], cwd: '/' })
  expect(events()).toHaveLength(1)
})

test('files and links that come before the suite is ready wait; the later link wins', async () => {
  const desktop = testDesktop({ platform: 'darwin', argv: ['quillaneforge://write', 'own.xmanga'], cwd: '/work' })
  let ready = () => {}
  desktop.app.whenReady = () =>
    new Promise(resolve => {
      ready = resolve
    })
  const starting = testSuite(desktop)
  await vi.waitFor(() => expect(desktop.called('page.hideLocalAddresses')).toEqual([]), 10_000)
  await new Promise(setImmediate)
  expect(desktop.app.ask('open-url', 'quillaneforge://manga')).toBe(true)
  expect(desktop.app.ask('open-url', 'quillaneforge://audio')).toBe(true)
  expect(desktop.app.ask('open-file', '/a/b.xmanga')).toBe(true)
  ready()
  const suite = await starting
  expect(suite.ctx.prefs.get('workspace')).toBe('audio')
  // Files that are gone change nothing, and later ones go straight on.
  const paths = opened(suite)
  desktop.app.fire('second-instance', { argv: ['c.xmanga'], cwd: '/' })
  expect(paths).toEqual(['/c.xmanga'])
})

test('links leave the suite for the browser only as https and mailto', async () => {
  const { ctx, desktop, ask, page } = await testSuite()
  const tries = ['http://a.example', 'file:///etc/passwd', 'data:text/html,x', 'javascript:alert(1)', 'nothing', null]
  for (const address of tries) expect(await ask('app.external', address)).toBe(false)
  expect(await ask('app.external', 'https://a.example')).toBe(true)
  expect(ctx.openExternal('mailto:a@example.com')).toBe(true)
  await ask('app.sitePage', 'terms')
  await ask('app.sitePage', 'forgot')
  await ask('app.sitePage', 'constructor')
  expect(await page('shell').follow('https://b.example/')).toBe(false)
  page('shell').fire('window-request', windowRequest('https://c.example/'))
  expect(desktop.called('files.openAddress').flat()).toEqual([
    'https://a.example/',
    'mailto:a@example.com',
    ctx.config.companyUrl('terms'),
    `${ctx.config.SITE}/forgot-password`,
    `${ctx.config.SITE}/`,
    'https://b.example/',
    'https://c.example/',
  ])
  const list = join(profile(), 'opened')
  vi.stubEnv('QF_QA_OPEN_LOG', list)
  const watched = await testSuite()
  expect(watched.ctx.openExternal('https://a.example')).toBe(true)
  expect(readFileSync(list, 'utf8')).toBe('https://a.example/\n')
  expect(watched.desktop.called('files.openAddress')).toEqual([])
})

test('pages get the rights that writing needs, and the microphone is the audio studio’s', async () => {
  const { desktop, ctx } = await testSuite()
  const site = desktop.partition('persist:quillane')
  const audio = desktop.createView({})
  ctx.views.audio = audio
  const page = desktop.createView({ partition: site }).page
  const asked = ['clipboard-write', 'fullscreen', 'notifications', 'media', 'screen-capture', 'device'] as const
  expect(asked.filter(right => site.allows(page, right))).toEqual(['clipboard-write', 'fullscreen', 'notifications'])
  expect(site.allows(null, 'media')).toBe(false)
  expect(desktop.partition('').allows(audio.page, 'media')).toBe(true)
  expect(desktop.called('page.hideLocalAddresses', page)).toHaveLength(1)
})

test('the studio lies in the shell’s content area and steps aside while it is covered', async () => {
  const { ctx, desktop, ask, window, page } = await testSuite()
  await ask('nav.open', 'write', { page: 'books' })
  const write = ctx.views.write!
  window().place({ width: 1200, height: 800 })
  expect(await ask('app.layout', { x: 200.4, y: 48, width: 5000, height: 600 })).toBe(true)
  expect([write.isVisible(), write.bounds()]).toEqual([true, { x: 200, y: 48, width: 1000, height: 600 }])
  await ask('app.layout', { x: 1, y: 2, width: '3', height: 4 })
  expect(write.bounds().x).toBe(200)

  const jpeg = async () => Buffer.from('a still')
  const picture: Picture = {
    width: 8,
    height: 6,
    jpeg,
    png: jpeg,
    opaque: async () => picture,
    scale: async () => picture,
  }
  desktop.answers.capture = () => picture
  expect(await ask('app.cover', true)).toEqual({ ok: true, shot: 'data:image/jpeg;base64,YSBzdGlsbA==' })
  expect(write.isVisible()).toBe(false)
  expect(await ask('app.cover', true)).toEqual({ ok: true, shot: '' })
  await ask('app.cover', false)
  expect(write.isVisible()).toBe(true)

  // Closed before its picture came: the late picture changes nothing.
  let arrive = (_: null) => {}
  desktop.answers.capture = () =>
    new Promise(resolve => {
      arrive = resolve
    })
  const covering = ask('app.cover', true)
  await ask('app.cover', false)
  arrive(null)
  await covering
  expect(write.isVisible()).toBe(true)

  // A view that gives no picture keeps no sheet waiting.
  expect(await ask('app.cover', true)).toEqual({ ok: true, shot: '' })
  page('shell').reload()
  await vi.waitFor(() => expect([ctx.covered, write.isVisible()]).toEqual([false, true]), 10_000)
})

test('a picture of the covered studio that came late is told, and another one after a change of the look', async () => {
  const { desktop, ask, events } = await testSuite()
  await ask('nav.open', 'write', { page: 'books' })
  const shots = ['late', 'dark']
  const picture = async (): Promise<Picture> => {
    const bytes = Buffer.from(shots.shift()!)
    return { width: 8, height: 6, jpeg: async () => bytes, png: async () => bytes, opaque: picture, scale: picture }
  }
  const told = () =>
    events().flatMap(([channel, shot]) => (channel === 'still' ? atob(String(shot).split(',')[1]!) : []))
  desktop.answers.capture = async () => {
    await new Promise(resolve => setTimeout(resolve, 600))
    return picture()
  }
  expect(await ask('app.cover', true)).toEqual({ ok: true, shot: '' })
  await vi.waitFor(() => expect(told()).toEqual(['late']), 10_000)
  await ask('app.appearance', 'dark')
  await vi.waitFor(() => expect(told()).toEqual(['late', 'dark']), 10_000)
})

test('the audiobook page stays in sight under a sheet, and comes back on top after it', async () => {
  const { ctx, desktop, ask, window } = await testSuite()
  await ask('nav.open', 'write', { page: 'books' })
  await ask('nav.open', 'audio')
  const { shell, write, audio } = ctx.views
  const ground = () => desktop.called('view.setBackground', shell!).at(-1)
  expect(await ask('app.cover', true)).toEqual({ ok: true, shot: '' })
  expect([audio!.isVisible(), window().views.at(-1), ground()]).toEqual([true, shell, ['#00000000']])
  await ask('nav.open', 'write')
  await ask('app.cover', false)
  expect([write!.isVisible(), audio!.isVisible(), window().views[0], ground()]).toEqual([
    true,
    false,
    shell,
    ['#fcfbf9'],
  ])
})

test('settings of the shell: only its own, in their kinds', async () => {
  const { ctx, ask } = await testSuite()
  ctx.prefs.set({ lastPlace: { write: { page: 'home' }, manga: { page: 'library' } } })
  const patch = { lastPlace: { manga: { page: 'nowhere' } }, sidebar: 'no', appearance: 'dark', appId: 'x', step: 'ai' }
  expect(await ask('app.prefs', patch)).toMatchObject({
    lastPlace: { write: { page: 'home' }, manga: null },
    sidebar: true,
    appearance: 'system',
    step: 'ai',
  })
  expect(await ask('app.prefs', null)).not.toHaveProperty('appId')
  expect(await ask('app.appearance', 'light')).toBe('light')
  expect(await ask('app.appearance', 'pink')).toBe('system')
  expect(cleanPlace({ page: 'studio', id: 'x'.repeat(200), target: { route: 'book', arg: 42 } })).toEqual({
    page: 'studio',
    id: 'x'.repeat(80),
    target: { route: 'book', arg: '42' },
  })
})

test('a change of the look reaches the window, the shell, the site and its pages', async () => {
  const { ctx, ask, window, page, events, desktop } = await testSuite(testDesktop({ platform: 'win32' }))
  await ask('nav.open', 'write', {})
  await ask('app.appearance', 'dark')
  expect(window().state.background).toBe('#141413')
  expect(desktop.called('window.setButtonColors').at(-1)).toEqual(['#00000000', '#f1f0ed'])
  expect(events().at(-1)).toEqual(['theme', { dark: true, appearance: 'dark' }])
  expect(page('write').sent.at(-1)).toEqual({ channel: 'xt:theme', args: [{ theme: 'dark', dark: true }] })
  const { jar } = desktop.partition(ctx.config.PARTITION)
  expect(jar.all()).toMatchObject([{ name: 'xt_theme', value: 'dark', secure: true }])
})

test('a quit: the hook, then the question, then the end', async () => {
  const { ctx, desktop, window } = await testSuite()
  const order: string[] = []
  let mayQuit = false
  let answer = false
  ctx.onQuit = () => {
    order.push('hook')
    throw new Error('a hook that fails')
  }
  const askQuit = async () => {
    order.push('asked')
    mayQuit = answer
    return answer
  }
  Object.assign(ctx, { mayQuit: () => mayQuit, askQuit })
  desktop.app.on('before-quit', event => {
    order.push('module')
    if (!mayQuit) event.preventDefault()
  })
  desktop.app.quit()
  expect([order.splice(0), desktop.state.ended]).toEqual([['hook', 'asked', 'module'], null])

  window().close()
  await new Promise(setImmediate)
  expect([order.splice(0), desktop.windows.length]).toEqual([['asked'], 1])
  answer = true
  window().close()
  await vi.waitFor(() => expect(desktop.state.ended).toBe(0), 10_000)
  expect(order).toEqual(['asked', 'hook', 'module'])
  expect([ctx.win, ctx.studio, Object.values(ctx.views)]).toEqual([null, null, [null, null, null, null]])
})

test('on macOS the suite goes on without its window and makes a new one', async () => {
  const { desktop, window, ctx } = await testSuite(testDesktop({ platform: 'darwin' }))
  ctx.covered = true
  window().close()
  expect([desktop.state.ended, ctx.covered]).toEqual([null, false])
  desktop.app.fire('activate')
  expect([desktop.windows.length, !!ctx.views.shell]).toEqual([1, true])
})

function labels(items: readonly MenuItem[]): string[] {
  return items.flatMap(item => {
    if ('items' in item) return [item.label, ...labels(item.items)]
    return 'separator' in item
      ? []
      : [`${'role' in item ? item.role : item.label} ${'shortcut' in item ? item.shortcut : ''}`]
  })
}

test('the menu', async () => {
  const { desktop, events, ask, page } = await testSuite()
  const all = labels(desktop.state.menu)
  expect(all).toContain('Settings… Mod+,')
  expect(all).toContain('Reload F5')
  expect(all).not.toContain('about ')
  const item = (label: string) =>
    desktop.state.menu
      .flatMap(menu => ('items' in menu ? menu.items : []))
      .find(one => 'label' in one && one.label === label)
  const press = (label: string) => (item(label) as { action(): void }).action()
  press('Manga & Comics')
  press('Show or Hide Sidebar')
  expect(events()).toEqual([
    ['go', { page: 'home', ws: 'manga', switch: true }],
    ['cmd', 'sidebar'],
  ])
  await ask('nav.open', 'write', {})
  press('Reload')
  // Its last words are saved first.
  await expect.poll(() => desktop.called('page.reload', page('write'))).toHaveLength(1)
  const mac = await testSuite(testDesktop({ platform: 'darwin' }))
  expect(labels(mac.desktop.state.menu).slice(0, 3)).toEqual(['Quillane Forge', 'about ', 'Settings… Mod+,'])
})

test('a failure that nobody caught is logged and shown, once while its box is open, and the suite goes on', async () => {
  const { own, desktop, ctx } = await testSuite()
  for (let times = 0; times < 30; times++) own.emit('uncaughtException', new Error('out of ink'))
  own.emit('unhandledRejection', 'no reason')
  expect(desktop.called('dialogs.error')).toEqual([['Quillane Forge ran into a problem', 'out of ink']])
  expect(ctx.logger.tail(2)).toMatch(/Uncaught: Error: out of ink.*\n.*Unhandled: no reason/)
  expect(existsSync(ctx.logger.dir())).toBe(true)
  await new Promise(setImmediate)
  own.emit('uncaughtException', new Error('again'))
  expect(desktop.called('dialogs.error')).toHaveLength(2)
})
