import { chmodSync, existsSync, mkdtempSync, readFileSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { testDesktop } from '../../../test/desktop.ts'
import { Prefs } from './prefs.ts'
import { Secrets } from './secrets.ts'
import { readWaiting, setAside, waitingRoom } from './set-aside.ts'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'settings-'))
})
const file = (name: string) => join(folder, name)
const stored = (name: string) => JSON.parse(readFileSync(file(name), 'utf8'))

test('settings of another kind than their default are passed over', () => {
  const appId = '0123456789abcdef0123456789abcdef'
  const kept = { appId, purpose: 'book', uiZoom: 1, routes: ['x'], sidebar: 'yes', appearance: 'pink', old: 1 }
  writeFileSync(file('prefs.json'), `\uFEFF${JSON.stringify(kept)}`)
  const prefs = new Prefs(folder)
  expect(prefs.data).toMatchObject({
    appId,
    purpose: 'book',
    uiZoom: 1,
    routes: {},
    sidebar: true,
    appearance: 'system',
  })
  expect(stored.bind(null, 'prefs.json')).toThrow()

  prefs.set({ sidebar: 'no', usageCounts: false, appId })
  expect(stored('prefs.json')).toMatchObject({ sidebar: true, usageCounts: false })
  expect(stored('prefs.json')).not.toHaveProperty('old')
})

test('only a change is written, and one workspace’s entry leaves the others', () => {
  const prefs = new Prefs(folder)
  expect(stored('prefs.json').appId).toMatch(/^[0-9a-f]{32}$/)
  prefs.setIn('routes', 'write', 'local')
  const { mtimeNs, ino } = statSync(file('prefs.json'), { bigint: true })
  prefs.set({ sidebar: true, routes: { write: 'local' } })
  expect(statSync(file('prefs.json'), { bigint: true })).toMatchObject({ mtimeNs, ino })
  prefs.setIn('routes', 'manga', 'plan')
  expect(new Prefs(folder).get('routes')).toEqual({ write: 'local', manga: 'plan' })
})

test.each(['{"sidebar": false, "backup": {"folder": "/boo', '[]', 'null', ''])(
  'a broken file is set aside, never written over: %j',
  text => {
    writeFileSync(file('prefs.json'), text)
    writeFileSync(file('secrets.json'), text)
    expect(new Prefs(folder).get('sidebar')).toBe(true)
    new Secrets(folder, testDesktop().crypto, { log() {} }).set('a', 'b')
    expect(readFileSync(file('prefs.json.bad'), 'utf8')).toBe(text)
    expect(readFileSync(file('secrets.json.bad'), 'utf8')).toBe(text)
    expect(stored('prefs.json').sidebar).toBe(true)
  },
)

test('without a keychain secrets are plain, the user’s own, and said so once; with one all become encrypted', () => {
  const log = vi.fn()
  const desktop = testDesktop({ keychain: false })
  const secrets = new Secrets(folder, desktop.crypto, { log })
  secrets.set('quillane', 'one')
  secrets.set('site', 'two')
  expect(stored('secrets.json')).toEqual({ quillane: { plain: 'one' }, site: { plain: 'two' } })
  expect(statSync(file('secrets.json')).mode & 0o777).toBe(0o600)
  expect(log.mock.calls).toEqual([
    ['warn', 'account', 'No system keychain: sign-in tokens are kept in a file only this user can read.'],
  ])

  desktop.state.keychain = true
  const next = new Secrets(folder, desktop.crypto, { log })
  expect([next.get('quillane'), next.get('constructor'), next.slot('site', /^three$/).get()]).toEqual(['one', '', ''])
  next.clear('site')
  expect(Object.keys(stored('secrets.json'))).toEqual(['quillane'])
  expect(readFileSync(file('secrets.json'), 'utf8')).not.toContain('one')
  expect(new Secrets(folder, desktop.crypto, { log }).get('quillane')).toBe('one')
})

test('secrets of another computer count as none', () => {
  const other = { a: { enc: Buffer.from('foreign').toString('base64') }, b: { plain: 7 }, c: null }
  writeFileSync(file('secrets.json'), JSON.stringify(other))
  const secrets = new Secrets(folder, testDesktop().crypto, { log() {} })
  expect(['a', 'b', 'c'].map(name => secrets.get(name))).toEqual(['', '', ''])
})

test('a profile that can’t be written keeps everything for this run', () => {
  const log = vi.fn()
  const gone = join(folder, 'file')
  writeFileSync(gone, '')
  chmodSync(gone, 0o400)
  const prefs = new Prefs(gone)
  prefs.set({ sidebar: false })
  const secrets = new Secrets(gone, testDesktop().crypto, { log })
  secrets.set('quillane', 'one')
  expect([prefs.get('sidebar'), secrets.get('quillane'), existsSync(join(gone, 'prefs.json'))]).toEqual([
    false,
    'one',
    false,
  ])
  expect(log).toHaveBeenCalledWith('error', 'account', expect.stringMatching(/^Could not save a sign-in token: /))
})

test('a sign-out on a full disk leaves no token behind, and the other secrets', () => {
  const secrets = new Secrets(folder, testDesktop().crypto, { log() {} })
  secrets.set('aside', 'a key')
  secrets.set('quillane', 'one')
  symlinkSync('/dev/full', file(`secrets.json.tmp-${process.pid}`))
  secrets.clear('quillane')
  const next = new Secrets(folder, testDesktop().crypto, { log() {} })
  expect([next.get('quillane'), next.get('aside')]).toEqual(['', 'a key'])
})

test('what a person leaves while the keychain is out of reach takes the place of nothing that waits', async () => {
  const desktop = testDesktop()
  const ada = 'c'.repeat(24)
  const start = (keychain: boolean) => {
    desktop.state.keychain = keychain
    const secrets = new Secrets(folder, desktop.crypto, { log() {} })
    // Whatever else is kept gives the keys to the keychain too.
    secrets.set('other', String(keychain))
    const aside = setAside(folder, secrets)
    return { aside, leave: waitingRoom(aside).leave, waiting: () => readWaiting(aside, ada, 'pages') }
  }
  await start(true).leave(ada, 'pages', { shell: { idea: 'an otter', penName: 'Quince' }, books: ['1'] })
  const without = start(false)
  expect(await without.waiting()).toEqual({})
  await without.leave(ada, 'pages', { shell: { idea: '', seen: 'now' }, books: ['2'] })
  start(true)
  await start(false).leave(ada, 'pages', { shell: { seen: 'later' } })
  // It is back by the time she leaves again.
  await start(true).leave(ada, 'pages', { shell: { penName: 'Perpetua' } })
  const { aside, waiting } = start(true)
  expect(await waiting()).toEqual({
    shell: { idea: 'an otter', penName: 'Perpetua', seen: 'later' },
    books: ['1', '2'],
  })
  await aside.drop(ada, 'pages.json')
  expect([await waiting(), await aside.names(ada)]).toEqual([{}, []])
})

test('what waits for a person outlasts a keychain that is out of reach for a while', async () => {
  const desktop = testDesktop()
  const [ada, bram] = ['a', 'b'].map(letter => letter.repeat(24)) as [string, string]
  const start = (keychain: boolean) => {
    desktop.state.keychain = keychain
    return setAside(folder, new Secrets(folder, desktop.crypto, { log() {} }))
  }
  await start(true).put(ada, '7.json', Buffer.from('hers'))
  const without = start(false)
  expect(await without.get(ada, '7.json')).toBeNull()
  await without.put(bram, '8.json', Buffer.from('his'))
  for (const aside of [start(true), start(true)]) {
    expect(String(await aside.get(ada, '7.json'))).toBe('hers')
    expect(String(await aside.get(bram, '8.json'))).toBe('his')
    await aside.put(bram, '9.json', Buffer.from('more'))
  }
})
