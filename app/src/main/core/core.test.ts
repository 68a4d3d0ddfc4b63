import { writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { fitBounds, minSize } from '../window/window-bounds.ts'
import { ACCOUNTS_API, companyUrl, userAgent } from './config.ts'
import { requestGuard } from './guard.ts'
import { fromArgs, target } from './links.ts'

const BROWSER = 'Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 (KHTML, like Gecko)'

test('user agents name the workspace’s older app and the suite, and no desktop shell', () => {
  const base = `${BROWSER} QUILLANE-forge/0.9.1 Chrome/156.0.0.0 SomeShell/33.1.0-beta.2 Safari/537.36`
  const plain = `${BROWSER} Chrome/156.0.0.0 Safari/537.36`
  expect(userAgent(base, '1.2.3', 'write', 'linux')).toBe(
    `${plain} XandrelTextDesktop/1.0.10 (linux) QuillaneForge/1.2.3 (linux)`,
  )
  expect(userAgent(plain, '1.2.3', 'audio', 'win32')).toBe(
    `${plain} XandrelAudioDesktop/1.0.0 (win) QuillaneForge/1.2.3 (win)`,
  )
  expect(userAgent(plain, '1.2.3', 'shell', 'darwin')).toBe(`${plain} QuillaneForge/1.2.3 (mac)`)
  expect(userAgent(plain, '1.2.3', 'constructor', 'darwin')).toBe(`${plain} QuillaneForge/1.2.3 (mac)`)
})

test('addresses', () => {
  expect(companyUrl('nothing')).toBe(companyUrl('constructor'))
  expect(ACCOUNTS_API).toMatch(/^https:\/\/[^/]+\/wp-json\/quillane\/v1$/)
})

test.each([
  ['quillaneforge://manga', 'manga'],
  ['quillaneforge://open/manga', 'manga'],
  ['QuillaneForge://WRITE/anything', 'write'],
  ['quillaneforge://audio?x=1', 'audio'],
  ['quillaneforge://', ''],
  ['quillaneforge://open', ''],
  ['quillaneforge://settings', ''],
  ['https://quillane.example/manga', null],
  ['/home/ada/book.xmanga', null],
  [`quillaneforge://manga/${'x'.repeat(300)}`, null],
  [['quillaneforge://manga'], null],
])('the link %s names %j', (link, ws) => {
  expect(target(link, 'quillaneforge')).toBe(ws)
})

test('links among a program’s arguments', () => {
  const args = ['quillaneforge://self', 'a.xmanga', 'QUILLANEFORGE://audio', 7, '--flag=quillaneforge://x']
  expect(fromArgs(args, 'quillaneforge')).toEqual(['QUILLANEFORGE://audio'])
})

const wide = { x: 0, y: 0, width: 1920, height: 1040 }
const second = { x: 1920, y: 0, width: 1280, height: 984 }

test.each([
  ['nothing saved', null, wide, wide, { width: 1440, height: 920 }],
  ['a small screen', undefined, { ...wide, width: 1280, height: 680 }, wide, { width: 1280, height: 680 }],
  ['too small to count', { x: 5, y: 5, width: 100, height: 100 }, wide, wide, { width: 1440, height: 920 }],
  ['not a rectangle', 'x', wide, wide, { width: 1440, height: 920 }],
  [
    'its screen is gone',
    { x: 3000, y: 50, width: 1000, height: 700 },
    wide,
    wide,
    { x: 460, y: 170, width: 1000, height: 700 },
  ],
  [
    'over the edge',
    { x: 1220, y: 40, width: 1000, height: 700 },
    wide,
    wide,
    { x: 920, y: 40, width: 1000, height: 700 },
  ],
  ['larger than its screen', { x: 1900, y: 0, width: 3000, height: 2000 }, wide, second, { ...second }],
])('the window opens well: %s', (_name, saved, primary, near, bounds) => {
  expect(fitBounds(saved, { primary, matching: () => near })).toEqual(bounds)
})

test('a window may be as small as a small screen', () => {
  expect(minSize({ width: 800, height: 500 })).toEqual({ width: 800, height: 500 })
  expect(minSize({ width: 0, height: 0 })).toEqual({ width: 900, height: 600 })
})

test('a request that a full disk fails says what is in its way', async () => {
  const { guarded } = requestGuard({ log() {} }, 'covers')
  const save = guarded(() => writeFileSync('/dev/full', 'a cover'))
  expect(await save()).toEqual({ ok: false, error: 'The disk is full. Free some space, then try again.' })
})
