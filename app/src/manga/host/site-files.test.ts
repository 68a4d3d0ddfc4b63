import { mkdtempSync, rmSync, utimesSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { runInNewContext } from 'node:vm'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Fetch } from '../../desktop/types.ts'
import { OLD_SITE, SITE } from '../../main/core/config.ts'
import { STUDIO, startManga } from './host.fixture.ts'
import { siteFiles } from './site-files.ts'

vi.mock('./shipped.ts', async original => ({ ...(await original()), shipped: (name: string) => `ran.push('${name}')` }))

const ALL = ['shell.css', 'gen-overlay.js', 'gen-hook.js']
const copy = (mark: string) => `/* html.xt-app */ ran.push('${mark}')`.padEnd(200)

function site(mark: string, hook = () => new Response(copy(mark))) {
  return vi.fn<Fetch>(async address => (address.includes('gen-hook') ? hook() : new Response(copy(mark))))
}

function folder() {
  const dir = mkdtempSync(join(tmpdir(), 'site-files-'))
  onTestFinished(() => rmSync(dir, { recursive: true }))
  return dir
}

test('copies come once a day from the one origin, and count only for the build that fetched them all', async () => {
  const dir = folder()
  const files = siteFiles(dir, '1')
  const fetch = site('first')
  expect(await files.refresh(fetch)).toEqual(ALL)
  for (const [address, options] of fetch.mock.calls) {
    expect(address).toMatch(new RegExp(`^${OLD_SITE}/assets/.*\\?app=\\d+$`))
    expect(options).toMatchObject({ cache: 'no-store', redirect: 'error' })
  }
  for (const [name, hours] of Object.entries({ 'shell.css': 23, 'gen-hook.js': 24 })) {
    const then = new Date(Date.now() - hours * 3_600_000 - 1_000)
    utimesSync(join(dir, name), then, then)
  }
  expect(await files.refresh(site('second'))).toEqual(['gen-hook.js'])
  expect([files.read('shell.css'), files.read('gen-hook.js')]).toEqual([copy('first'), copy('second')])

  const updated = siteFiles(dir, '2')
  await updated.refresh(site('third', () => Response.error()))
  expect(updated.read('shell.css')).toBe(`ran.push('shell.css')`)
  expect(await updated.refresh(site('third'))).toEqual(ALL)
  expect(updated.read('shell.css')).toBe(copy('third'))
})

test.each([
  ['an error page', () => new Response(`\n <!DOCTYPE html>${copy('bad')}`)],
  ['too short', () => new Response('x'.repeat(199))],
  ['endless', () => new Response(new ReadableStream({ pull: stream => stream.enqueue(Buffer.alloc(2 ** 20, 'x')) }))],
  ['a redirect', () => new Response(copy('bad'), { status: 302 })],
])('%s leaves the copy that is here', async (_what, answer) => {
  const files = siteFiles(folder(), '1')
  await files.refresh(site('good'))
  expect(await files.refresh(site('good', answer), true)).toEqual([])
  expect(files.read('gen-hook.js')).toBe(copy('good'))
})

test('the shipped scene runs apart; a fetched one only as the page’s own, and only on the site', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { desktop, show, log, manga } = await startManga({ path: '/manga-gallery.php' })
  const scenes = (how: string) =>
    desktop
      .called(how)
      .map(args => args.filter(arg => typeof arg === 'string').join())
      .filter(text => text.includes('ran.push'))
  function run(text: string, origin = SITE) {
    const ran: string[] = []
    runInNewContext(text, { ran, location: { origin } })
    return ran
  }
  await show(STUDIO)
  expect(scenes('page.runScriptApart').map(text => run(text))).toEqual([['gen-overlay.js', 'gen-hook.js']])

  desktop.answers.fetch = site('fetched')
  await vi.advanceTimersByTimeAsync(8_000)
  await vi.waitFor(() => expect(log()).toContain(`Newer studio frame files from the website: ${ALL.join(', ')}`))
  await show(STUDIO)
  expect(scenes('page.runScriptApart')).toHaveLength(1)
  const [fetched] = scenes('page.runScript')
  expect(run(fetched)).toEqual(['fetched', 'fetched'])
  expect(() => run(fetched, 'https://evil.example')).toThrow('Not the studio.')
  expect(manga().options.atStart?.(SITE)).toMatchObject({ css: copy('fetched') })
})
