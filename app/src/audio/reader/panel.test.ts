import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { site } from '../../desktop/chromium/desktop.fixture.ts'
import { createDesktop } from '../../desktop/chromium/index.ts'
import type { Desktop, Page } from '../../desktop/types.ts'
import { normalizeUrl } from '../book/import/index.ts'
import { chapterPage } from '../book/web/stories.fixture.ts'
import { createReadingWindow } from '../reading-window/reading-window.ts'
import { builtPanel } from './panel.fixture.ts'

// The panel and a story site in the real browser. The site's name leads to this computer.

const SITE = 'http://stories.example'
const soon = { timeout: 30_000, interval: 50 }
const built = vi.hoisted(() => ({ root: '' }))
vi.mock('../../common/places.ts', async original => {
  const places = await original<typeof import('../../common/places.ts')>()
  const ownFile = (name: string) => (name.startsWith('audio/reader/') ? join(built.root, name) : places.ownFile(name))
  return { ...places, ownFile }
})

let desktop: Desktop
let web: Awaited<ReturnType<typeof site>>
let ended: Promise<void>
let isPerson = false
const folder = mkdtempSync(join(tmpdir(), 'reader-'))

beforeAll(async () => {
  // No window of its own on the screen of whoever runs this.
  vi.stubEnv('DISPLAY', '')
  vi.stubEnv('WAYLAND_DISPLAY', '')
  built.root = await builtPanel()
  const unending = '<img src="/silent"><iframe src="/silent"></iframe>'
  web = await site({
    '/1': chapterPage(1, { next: '/2' }),
    '/2': `${chapterPage(2, { next: '/3' })}${unending}`,
    '/3': (_, response) => {
      response.writeHead(200, { 'content-type': 'text/html; charset=utf-8' })
      response.end(
        isPerson
          ? chapterPage(3, { title: 'Chapter 3 &lt;b&gt;x&lt;/b&gt;' })
          : '<title>Just a moment...</title><p>Are you a person?</p>',
      )
    },
    '/silent': () => {},
  })
  const port = new URL(web.at('/')).port
  ended = new Promise(resolve => {
    desktop = createDesktop({
      argv: [],
      exit: () => resolve(),
      log: () => {},
      flags: [`--host-resolver-rules=MAP stories.example 127.0.0.1:${port}`],
    })
  })
  vi.spyOn(console, 'log').mockImplementation(() => {})
  desktop.app.setPath('userData', folder)
  await desktop.app.lock()
  await desktop.app.whenReady()
})

afterAll(async () => {
  desktop.app.quit()
  await ended
  web.close()
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true, force: true })
  rmSync(built.root, { recursive: true, force: true })
})

test('reads on over pages that never finish loading and past a check, and shows what it has', async () => {
  const chrome = () => ({ page: '#fcfbf9' })
  const reading = createReadingWindow({
    ...{ shell: desktop, logger: { log() {} }, chrome, normalizeUrl },
    ...{ settle: 100, pause: 100 },
  })
  reading.wire()
  const pages: Page[] = []
  desktop.app.on('page-created', page => pages.push(page))
  const result = reading.open(`${SITE}/1`, { readOn: true })
  const [panel, view] = pages as [Page, Page]
  const text = (id: string) => panel.runScript(`document.getElementById('${id}').innerText`)
  const press = (id: string) => panel.runScript(`document.getElementById('${id}').click()`)

  await vi.waitFor(
    async () => expect(await text('shown')).toMatch(/^The site is checking that you’re a person\./),
    soon,
  )
  expect(await text('count')).toBe('2 chapters added')
  expect(await text('read-on')).toBe('Stop reading on')
  expect(await view.runScript('typeof reader + typeof desktop')).toBe('undefinedundefined')

  // What the person types stays, whatever the window tells meanwhile.
  await panel.runScript(`address.focus(); address.value = 'my sto'; address.dispatchEvent(new Event('input'))`)
  isPerson = true
  view.reload()
  await vi.waitFor(async () => expect(await text('note')).toContain('that looks like the last chapter'), soon)
  expect(await panel.runScript('address.value')).toBe('my sto')
  expect(await text('chapters')).toContain('Chapter 3 <b>x</b>')
  expect(await panel.runScript(`chapters.querySelectorAll('.title b').length`)).toBe(0)
  expect(await text('done')).toBe('Done: make the book (3)')

  await press('done')
  expect((await result)?.chapters.map(({ url }) => url)).toEqual([1, 2, 3].map(n => `${SITE}/${n}`))
  await vi.waitFor(() => expect([panel.isDestroyed(), view.isDestroyed()]).toEqual([true, true]), soon)
}, 120_000)
