/*
 * Runs the update code against a simulated desktop, with fake timers in place of hours of waiting.
 * `start` makes a copy, keeps each dialog's options in `shown` and answers with the button last
 * given to `press`. On top of it, `notifying` serves a notice through fetch, and `replacing` makes
 * an AppImage whose updater events the tests fire themselves. The timers have to be faked before a
 * copy starts, because its first check hangs on one. Reading a notice and comparing versions are
 * tested directly, without a copy.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { testContext } from '../../../test/context.ts'
import { testDesktop } from '../../../test/desktop.ts'
import type { MessageOptions } from '../../desktop/types.ts'
import { compareVersions, readNotice } from './update-notice.ts'
import { updates } from './updates.ts'

const HOUR = 3_600_000

beforeEach(() => {
  // This fakes `Date` as well, so the end of a Later moves with the timers.
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  // A leftover APPIMAGE would turn the copies of later tests into ones that replace themselves.
  vi.unstubAllEnvs()
})

type Settings = NonNullable<Parameters<typeof testDesktop>[0]>

/** A copy with its window in front; `answer` gives the pressed button by its label. */
function start(settings: Settings) {
  // `settings` come last and win. Against 1.9.9 an offer of 1.10.0 also shows that versions aren't
  // compared as text.
  const desktop = testDesktop({ isPackaged: true, version: '1.9.9', ...settings })
  const suite = testContext(desktop)
  const { ctx } = suite
  const shown: MessageOptions[] = []
  let press = ''
  // `press` is read when a dialog opens, so a test can change it between two dialogs. A label that
  // the dialog lacks, '' included, closes it like Cancel.
  desktop.answers.message = options => {
    shown.push(options)
    const at = options.buttons.indexOf(press)
    return at < 0 ? (options.cancelIndex ?? 0) : at
  }
  const window = desktop.createWindow({ width: 900, height: 600, title: '', background: '' })
  // Without a window in front, dialogs that come on their own would be held back.
  window.show()
  ctx.win = window
  updates(ctx)
  return {
    ...suite,
    window,
    shown,
    press: (label: string) => {
      press = label
    },
    item: () => {
      const item = ctx.updates!.menuItem()
      return item && 'label' in item ? item.label : null
    },
  }
}

function notifying(notice: unknown, settings: Settings = { platform: 'win32' }) {
  const suite = start(settings)
  // Setting this after `start` is early enough, as the first check waits for its timer. Each call
  // makes a new Response because a body can be read only once.
  suite.desktop.answers.fetch = async () => new Response(JSON.stringify(notice))
  return suite
}

test('a notice is read for one platform', () => {
  // Linux has no build, mac has its own version, and win isn't listed, so it takes the common
  // 1.9.0. The foreign page and the notes that aren't text are replaced.
  const notice = { version: '1.9.0', platforms: { linux: null, mac: '2.0.0' }, page: 'https://evil.example/', notes: 1 }
  const page = 'https://quillane.example/download/'
  expect(readNotice(notice, 'linux')).toBeNull()
  expect(readNotice(notice, 'mac')).toEqual({ version: '2.0.0', page, notes: '' })
  expect(readNotice(notice, 'win')).toEqual({ version: '1.9.0', page, notes: '' })
  for (const version of ['1.2', 'v1.2.3', '1.2.3-beta', '1.2.3\n', 7]) expect(readNotice({ version }, 'win')).toBeNull()
  // Each breaks one rule of `safePage`: no https, a port, a user name, no address at all.
  const pages = ['http://quillane.example/', 'https://quillane.example:8443/', 'https://a@quillane.example/', 'x']
  for (const odd of pages) expect(readNotice({ version: '1.0.0', page: odd }, 'win')!.page).toBe(page)
  // The bell character is dropped before the cut: a, tab and b take 3 of the 400 places, which
  // leaves 397 for the x's.
  const good = { version: '1.0.0', page: 'https://WWW.quillane.example/get', notes: `\u0007a\tb${'x'.repeat(1_000)}` }
  expect(readNotice(good, 'win')).toMatchObject({
    page: 'https://www.quillane.example/get',
    notes: `a\tb${'x'.repeat(397)}`,
  })
})

test('versions compare as numbers', () => {
  // The last two pairs each hold something that isn't a three-part version, so they give 0 and not
  // a guess.
  const pairs = [
    ['1.10.0', '1.9.9'],
    ['1.2.3', '1.2.3'],
    ['0.9.0', '1.0.0'],
    ['2.0', '1.0.0'],
    ['2.0.0', 'dev'],
  ]
  expect(pairs.map(([a, b]) => compareVersions(a!, b!))).toEqual([1, 0, -1, 0, 0])
})

test('the notice asks on its own, and Later lasts a day', async () => {
  const { shown, item, events } = notifying({ version: '1.10.0', notes: 'Faster.' })
  expect(item()).toBe('Check for Updates…')
  await vi.advanceTimersByTimeAsync(30_000)
  expect(shown).toMatchObject([{ message: 'Quillane Forge 1.10.0 is available', defaultIndex: 1 }])
  expect(shown[0]!.detail).toMatch(/^You have 1\.9\.9\. .*\n\nWhat’s new: Faster\.$/s)
  expect(item()).toBe('Download Quillane Forge 1.10.0…')
  expect(events().at(-1)).toEqual(['update', { phase: 'available', version: '1.10.0' }])
  // The dialog at 30 s was closed as Later, which lasts until 24 h 30 s. The checks at 6, 12 and
  // 18 h stay silent.
  await vi.advanceTimersByTimeAsync(18 * HOUR)
  expect(shown).toHaveLength(1)
  // The check at 24 h still falls 30 s short of the end; the one at 30 h asks again.
  await vi.advanceTimersByTimeAsync(12 * HOUR)
  expect(shown).toHaveLength(2)
})

test('a skipped version is offered only from the menu, which opens the download page', async () => {
  const { ctx, shown, press, opened } = notifying({ version: '1.10.0' })
  press('Skip This Version')
  await vi.advanceTimersByTimeAsync(30_000)
  // Twice as long as a Later would last, to show that a skip doesn't run out.
  await vi.advanceTimersByTimeAsync(48 * HOUR)
  expect(shown).toHaveLength(1)
  press('Download…')
  await ctx.updates!.check(true)
  expect(shown.at(-1)).toMatchObject({ defaultIndex: 0 })
  expect(opened).toEqual(['https://quillane.example/download/'])
})

test('the dialog waits until the window comes forward', async () => {
  const { window, shown, desktop } = notifying({ version: '1.10.0' })
  const other = desktop.createWindow({ width: 1, height: 1, title: '', background: '' })
  other.show()
  // No window of the suite has the focus now, as when another application is in front.
  desktop.state.focused = null
  // Long enough for two checks, at 30 s and at 6 h. Both find the window behind, yet only one
  // prompt may wait, hence the single dialog below.
  await vi.advanceTimersByTimeAsync(7 * HOUR)
  expect(shown).toEqual([])
  window.focus()
  // Moves no time; it only lets the pending promises run.
  await vi.advanceTimersByTimeAsync(0)
  expect(shown).toHaveLength(1)
})

test('a failed check speaks only to whoever asked', async () => {
  const { ctx, desktop, shown } = notifying({})
  // Longer than the 65,536 characters that a notice may have, so reading it fails.
  desktop.answers.fetch = async () => new Response('x'.repeat(70_000))
  await vi.advanceTimersByTimeAsync(30_000)
  expect(shown).toEqual([])
  desktop.answers.fetch = async () => new Response('', { status: 500 })
  await ctx.updates!.check(true)
  expect(shown).toMatchObject([{ message: 'Couldn’t check for updates', buttons: ['OK'] }])
  expect(ctx.logger.tail(1)).toContain('Update check failed: HTTP 500')
})

test.each([
  [{ isPackaged: false }, {}, 'This copy runs from source, so it doesn’t update itself.'],
  [
    {},
    { SNAP: '/snap', SNAP_NAME: 'x' },
    'This copy doesn’t check for updates here: its store keeps this copy up to date.',
  ],
  [
    { platform: 'win32' },
    { XT_NO_UPDATES: '1' },
    'This copy doesn’t check for updates here: turned off (XT_NO_UPDATES).',
  ],
  [
    { isMacStore: true, platform: 'darwin' },
    {},
    'This copy doesn’t check for updates here: its store keeps this copy up to date.',
  ],
] as [Settings, Record<string, string>, string][])(
  'copies that don’t look for updates: %j %j',
  async (settings, env, text) => {
    for (const [name, value] of Object.entries(env)) vi.stubEnv(name, value)
    const { ctx, item } = start(settings)
    // The menu entry and the command must agree: no entry, and a refusal that gives the reason.
    expect([item(), await ctx.api['app.checkUpdates']!()]).toEqual([null, { ok: false, text }])
  },
)

test('packages of the system’s manager get the notice', async () => {
  const resourcesPath = mkdtempSync(join(tmpdir(), 'resources-'))
  // Capitals and the line break check that the file's text is trimmed and lowered before it is
  // compared.
  writeFileSync(join(resourcesPath, 'package-type'), 'RPM\n')
  const { desktop, shown } = notifying({ version: '2.0.0' }, { resourcesPath })
  await vi.advanceTimersByTimeAsync(30_000)
  expect(shown).toMatchObject([{ title: 'Update Available', defaultIndex: 1 }])
  // The notice takes the place of the self-updater here; the two mustn't both look.
  expect(desktop.called('updater.check')).toEqual([])
})

/** An AppImage whose feed has version 2.0.0. */
function replacing() {
  // Has to come before `start`, because the install kind is read once, when the updater is made.
  vi.stubEnv('APPIMAGE', '/opt/forge')
  const suite = start({})
  const updater = suite.desktop.updater!
  // The event fires before the result is returned, so the phase is already downloading when
  // `check` looks at it.
  suite.desktop.answers.check = () => {
    updater.fire('available', '2.0.0')
    return { version: '2.0.0' }
  }
  return { ...suite, updater, installs: () => suite.desktop.called('updater.quitAndInstall').length }
}

test('a newer version downloads quietly, and the restart waits for the work that it would cut off', async () => {
  const { ctx, updater, shown, press, item, installs } = replacing()
  // `busy` reads this variable at each call, so changing it below ends the work.
  let work = 'An audiobook is still recording'
  Object.assign(ctx, { audio: { busy: () => work } })
  await vi.advanceTimersByTimeAsync(60_000)
  expect([item(), shown]).toEqual(['Downloading Update…', []])
  updater.fire('downloaded', '2.0.0')
  // The unasked prompt tries every 30 s all this time and finds work each time, so nothing is
  // shown.
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  expect([item(), shown]).toEqual(['Restart to Update…', []])
  press('Restart When It’s Done')
  await ctx.updates!.check(true)
  expect(shown).toMatchObject([{ message: work, defaultIndex: 0, cancelIndex: 2 }])
  // Looks at 5, 10, 15 and 20 s, all while the recording runs; the one at 25 s, after it ended,
  // restarts.
  await vi.advanceTimersByTimeAsync(20_000)
  expect([installs(), ctx.quitting]).toEqual([0, false])
  work = ''
  await vi.advanceTimersByTimeAsync(5_000)
  expect([installs(), ctx.quitting]).toEqual([1, true])
})

test('the restart is offered once by itself, 30 s after the work at most', async () => {
  const { ctx, updater, shown, installs } = replacing()
  let work: unknown = true
  Object.assign(ctx, { audio: { busy: () => work } })
  await ctx.updates!.check(true)
  expect(shown).toMatchObject([{ title: 'Update Available', message: 'Quillane Forge 2.0.0 is available' }])
  // The empty version leaves the 2.0.0 from 'available'. Work still runs at this moment, so the
  // prompt is put off by 30 s although the work ends right after.
  updater.fire('downloaded', '')
  work = ''
  await vi.advanceTimersByTimeAsync(30_000)
  expect(shown[1]).toMatchObject({ title: 'Update Ready', buttons: ['Restart to Update', 'Later'], defaultIndex: 1 })
  // The dialog was closed as Later. The regular checks go on for a day but do nothing while an
  // update is ready.
  await vi.advanceTimersByTimeAsync(24 * HOUR)
  expect([shown.length, installs()]).toEqual([2, 0])
})

test('an install that fails lets later quits ask again', async () => {
  // A failed restart can show itself in two ways, an exception or an error event during the call,
  // and both must end the same.
  for (const how of ['throws', 'reports']) {
    const { ctx, updater, press, desktop } = replacing()
    press('Restart to Update')
    const failed = new Error('EACCES')
    Object.assign(updater, {
      quitAndInstall: () => {
        // By the time of the call the suite must already count as quitting, or its own questions
        // could stop the restart.
        expect(ctx.quitting).toBe(true)
        if (how === 'throws') throw failed
        updater.fire('error', failed)
      },
    })
    await vi.advanceTimersByTimeAsync(60_000)
    updater.fire('downloaded', '2.0.0')
    await vi.advanceTimersByTimeAsync(0)
    expect(ctx.quitting).toBe(false)
    // Still ready, so the downloaded version can be installed from the menu or at the next quit.
    expect(ctx.updates!.state().phase).toBe('ready')
    desktop.windows.length = 0
  }
})

// One row for each outcome that `fail` tells apart: nothing published, which is good news to the
// person, then offline, then anything else, the only one logged as an error.
test.each([
  ['HTTP 404 at the feed', 'You have the newest version', 'WARN'],
  ['net::ERR_INTERNET_DISCONNECTED', 'Couldn’t check for updates', 'WARN'],
  ['something odd', 'Couldn’t check for updates', 'ERROR'],
])('a feed that fails with "%s"', async (text, message, level) => {
  const { ctx, desktop, shown } = replacing()
  // Rejects without firing an event, so the report comes from the catch in `check`.
  desktop.answers.check = () => Promise.reject(new Error(text))
  await ctx.updates!.check(true)
  expect(shown).toMatchObject([{ message }])
  expect(ctx.logger.tail(1)).toMatch(new RegExp(`${level} +update`))
  // Back at idle, or the next check would be turned away.
  expect(ctx.updates!.state().phase).toBe('idle')
})
