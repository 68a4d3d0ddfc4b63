import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { builtPage } from '../../../test/person/built.ts'
import { site } from '../../desktop/chromium/desktop.fixture.ts'
import { eventually } from '../../desktop/chromium/wait.fixture.ts'
import { liveDesktop } from '../../desktop/chromium/window/live.fixture.ts'
import type { Page } from '../../desktop/types.ts'
import { normalizeUrl } from '../book/import/index.ts'
import { chapterPage } from '../book/web/stories.fixture.ts'
import { createReadingWindow } from '../reading-window/reading-window.ts'

// The panel and a story site in the real window. The site's name leads to this computer.

const SITE = 'http://stories.example'
const built = vi.hoisted(() => ({ folder: '', remove() {} }))
vi.mock('../../common/places.ts', async original => {
  const places = await original<typeof import('../../common/places.ts')>()
  const ownFile = (name: string) =>
    /^(audio\/reader\/|shell$|\.$)/.test(name) ? join(built.folder, name) : places.ownFile(name)
  return { ...places, ownFile }
})

Object.assign(built, await builtPage('audio/reader'))

let isPerson = false
const unending = '<img src="/silent"><iframe src="/silent"></iframe>'
const web = await site({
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
const { desktop, tab, logged, stop } = await liveDesktop({
  flags: [`--host-resolver-rules=MAP stories.example ${new URL(web.at('/')).host}`],
})

afterAll(async () => {
  await stop()
  web.close()
  built.remove()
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
  const frame = tab.frameLocator('iframe[name="reader"]')
  const address = frame.getByRole('textbox', { name: 'Address' })

  await frame.getByText('The site is checking that you’re a person.').waitFor()
  await frame.getByRole('button', { name: 'Stop reading on' }).waitFor()
  expect(await frame.getByRole('list', { name: '2 chapters added' }).getByRole('listitem').count()).toBe(2)
  expect(await view.runScript('typeof reader + typeof desktop')).toBe('undefinedundefined')

  // What the person types stays, whatever the window tells meanwhile.
  await address.fill('my sto')
  isPerson = true
  view.reload()
  await frame.getByRole('status').getByText('that looks like the last chapter').waitFor()
  expect(await address.inputValue()).toBe('my sto')
  await frame.getByRole('listitem').getByText('Chapter 3 <b>x</b>').waitFor()
  expect(logged).toEqual([])

  // A double click takes one chapter off, not the next one too.
  await frame
    .getByRole('button', { name: /^Remove/ })
    .first()
    .dblclick()
  await frame.getByRole('button', { name: 'Done: make the book (2)' }).click()
  expect((await result)?.chapters.map(({ url }) => url)).toEqual([2, 3].map(n => `${SITE}/${n}`))
  await eventually(() => [panel.isDestroyed(), view.isDestroyed()]).toEqual([true, true])
}, 120_000)
