import { afterEach, expect, test, vi } from 'vitest'
import { windowRequest } from '../../../test/desktop/pages.ts'
import { type TestPage, testDesktop } from '../../../test/desktop.ts'
import { normalizeUrl } from '../book/import/index.ts'
import { chapterPage, SITE } from '../book/web/stories.fixture.ts'
import type { ReaderState } from '../reader/shown-page.ts'
import { createReadingWindow } from './reading-window.ts'

const soon = { timeout: 20_000, interval: 10 }
const opened: ReturnType<typeof createReadingWindow>[] = []
afterEach(() => {
  for (const window of opened.splice(0)) window.cancel()
})

/** The window on a site whose pages stand in a table that may change meanwhile. */
function reading(pages: Record<string, string>, start = '', options: { readOn?: boolean } = {}) {
  const desktop = testDesktop()
  const logger = { log: vi.fn() }
  const chrome = () => ({ page: '#fcfbf9' })
  const window = createReadingWindow({ shell: desktop, logger, chrome, normalizeUrl, settle: 20, pause: 20 })
  opened.push(window)
  window.wire()
  const selection = { text: '' }
  desktop.answers.runScript = page => ({
    html: pages[page.address().replace(SITE, '')] ?? '',
    selected: selection.text,
  })
  const result = window.open(start && SITE + start, options)
  const frame = desktop.windows[0]!
  const panel = frame.page!
  const site = frame.views[0]!.page as TestPage
  const ask = (name: string, argument?: unknown) => desktop.request(panel, `xa-reader:${name}`, [argument])
  const state = async () => (await ask('state')) as ReaderState
  return {
    ...{ desktop, window, frame, panel, site, selection, result, logger, ask, state },
    notes: () => panel.sent.map(({ args: [sent] }) => (sent as ReaderState).note),
    /** Waits until the window says so. */
    says: (note: string) => vi.waitFor(async () => expect((await state()).note).toContain(note), soon),
    looks: (what: object) => vi.waitFor(async () => expect((await state()).page).toMatchObject(what), soon),
  }
}

const serial = {
  '/1': chapterPage(1, { next: '/2' }),
  '/2': chapterPage(2, { next: '/3' }),
  '/3': chapterPage(3),
}
const CONTENTS = `<html><title>The Iron Lantern</title><body><ul class="toc">${[1, 2, 3].map(n => `<li><a href="/${n}">Chapter ${n}</a></li>`).join('')}</ul></body></html>`

test('reads on from the contents page to the last chapter, each added once', async () => {
  const { says, ask, result, notes, logger } = reading({ '/': CONTENTS, ...serial }, '/', { readOn: true })
  await says(
    'Added “Chapter 3 - The Crossing 3”. No “Next” link here: that looks like the last chapter. Press Done to make the book.',
  )
  expect(notes()).toContain('Opening the first chapter…')
  expect(notes()).toContain('Added “Chapter 1 - The Crossing 1”. Next chapter in a moment…')
  expect(await ask('done')).toBe(true)
  expect(await result).toMatchObject({
    title: 'The Iron Lantern',
    chapters: [1, 2, 3].map(n => ({ url: `${SITE}/${n}` })),
    source: { browsed: true, last: `${SITE}/3` },
  })
  expect(logger.log).toHaveBeenCalledWith('info', 'import', 'Reading window opened', {
    site: 'www.lanternnovels.example',
  })
})

test('reading on from the middle ends at the book’s own page, and never starts the book over', async () => {
  const pages = { '/': CONTENTS, ...serial, '/3': chapterPage(3, { next: '/' }) }
  const { says, state } = reading(pages, '/2', { readOn: true })
  await says('This is the book’s own page again: that was the last chapter. Press Done to make the book.')
  expect((await state()).chapters.map(({ title }) => title)).toEqual([
    'Chapter 2 - The Crossing 2',
    'Chapter 3 - The Crossing 3',
  ])
})

test('a check for people halts the reading until it is answered', async () => {
  const pages = { ...serial, '/2': '<title>Just a moment...</title><script>window._cf_chl_opt = 1</script>' }
  const { says, state } = reading(pages, '/1', { readOn: true })
  await says('The site wants to check you’re a person. Answer it on the page; reading carries on after.')
  expect((await state()).chapters).toHaveLength(1)
  pages['/2'] = serial['/2']
  await says('that looks like the last chapter')
  expect((await state()).chapters).toHaveLength(3)
})

test.each([
  ['a lock', { '/2': chapterPage(2, { body: '<p>Unlock this chapter</p>' }) }, 'Stopped: this chapter looks locked.'],
  ['a loop', { '/2': chapterPage(2, { next: '/1' }) }, 'The next link goes back to a page already read.'],
  ['no story', { '/2': '<html><title>x</title><body>Hello</body></html>' }, 'Stopped: no story on this page.'],
  [
    'the person’s own network',
    { '/2': `${chapterPage(2)}<a rel="next" href="http://10.0.0.1/">Next</a>` },
    'No “Next” link here',
  ],
])('reading on ends at %s', async (_, pages, sentence) => {
  const { says, state } = reading({ ...serial, ...pages }, '/1', { readOn: true })
  await says(sentence)
  expect((await state()).readOn).toBe(false)
})

test('chapters are added by hand, and the next one opens', async () => {
  const { ask, state, says, looks, selection, site } = reading(serial, '/2')
  await looks({ chapters: 1, next: true })
  expect(await ask('add', true)).toMatchObject({ added: 1, next: `${SITE}/3` })
  await looks({ chapters: 1, next: false })
  expect(site.address()).toBe(`${SITE}/3`)
  await ask('add', true)
  await says('No “Next” link found: open the next chapter yourself.')
  await ask('add', false)
  await says('That chapter is already in the list.')
  selection.text = 'Chosen with the mouse, word for word. '.repeat(10)
  await ask('add', false)
  await says('Added the text you selected')
  await ask('remove', 0)
  expect((await state()).chapters).toHaveLength(2)
})

test('the browser’s page about a failure is no chapter', async () => {
  const { desktop, ask, says, state } = reading({ ...serial, '/4': chapterPage(4) }, '/1', { readOn: true })
  desktop.answers.load = (_page, address) => {
    if (address.endsWith('/3')) throw new Error('ERR_TIMED_OUT')
    return address
  }
  await says('That page didn’t open (Error: ERR_TIMED_OUT).')
  expect(await state()).toMatchObject({ readOn: false, page: {}, chapters: [{}, {}] })
  await ask('readOn', true)
  await says('Stopped: no story on this page.')
  await ask('go', `${SITE}/3`)
  await says('That page didn’t open')
  expect(await ask('add', true)).toBeNull()
  await says('This page can’t be read.')
})

test('only its own panel is answered', async () => {
  const { desktop, panel, site, ask, window } = reading(serial, '/1')
  const refusals = {
    state: null,
    go: false,
    nav: false,
    add: null,
    first: false,
    readOn: false,
    remove: true,
    done: false,
  }
  for (const [name, refused] of Object.entries({ ...refusals, cancel: true })) {
    expect(await desktop.request(site, `xa-reader:${name}`), name).toBe(refused)
    expect(await desktop.request(panel, `xa-reader:${name}`, [], { isMainFrame: false }), name).toBe(refused)
    expect(await desktop.request(panel, `xa-reader:${name}`, [], { address: `${SITE}/1` }), name).toBe(refused)
  }
  expect(window.isOpen()).toBe(true)
  expect(await ask('done')).toBe(false)
  await ask('cancel')
  expect(window.isOpen()).toBe(false)
})

test('closing with chapters asks what becomes of them', async () => {
  const { ask, desktop, frame, looks, result, window } = reading(serial, '/1')
  await looks({ chapters: 1 })
  await ask('add')
  frame.close()
  await vi.waitFor(() => expect(desktop.called('dialogs.message')).toHaveLength(1), soon)
  expect(desktop.called('dialogs.message')[0][1]).toMatchObject({
    message: 'Use the 1 chapter you added?',
    buttons: ['Use them', 'Discard', 'Keep reading'],
    cancelIndex: 2,
  })
  expect(window.isOpen()).toBe(true)
  desktop.answers.message = () => 0
  await vi.waitFor(() => {
    frame.close()
    expect(window.isOpen()).toBe(false)
  }, soon)
  expect((await result)?.chapters).toHaveLength(1)
  await vi.waitFor(() => expect(frame.isDestroyed()).toBe(true), soon)

  const empty = window.open()
  expect(await window.open()).toBeNull()
  desktop.windows.at(-1)!.close()
  expect(await empty).toBeNull()
})

test('the site gets no window, no permission, no download and no other kind of address', async () => {
  const { desktop, site, says, ask, looks } = reading(serial, '/1')
  await looks({ chapters: 1 })
  const partition = desktop.partition('persist:xa-reading')
  expect(site.partition).toBe(partition)
  const rights = ['media', 'geolocation', 'notifications', 'clipboard-read'] as const
  expect(rights.filter(right => partition.allows(site, right))).toEqual([])
  site.fire('window-request', windowRequest(`${SITE}/2`))
  site.fire('window-request', windowRequest('file:///etc/passwd'))
  const origin = 'https://advert.example'
  site.fire('window-request', windowRequest(`${origin}/offer`, { pressed: false }))
  site.fire(
    'window-request',
    windowRequest(`${SITE}/1`, { origin, post: { contentType: '', body: Buffer.from('a=1') } }),
  )
  await vi.waitFor(() => expect(site.address()).toBe(`${SITE}/2`), soon)
  expect(await site.follow('mailto:jo@stories.example')).toBe(false)
  const cancel = vi.fn()
  partition.fire('download', { cancel } as never, site)
  expect(cancel).toHaveBeenCalled()
  await says('Downloads are off in this window. To bring in a file, download it in your browser and use Import a file.')
  expect(await ask('go', '192.168.1.20')).toBe(false)
  await says('That is an address on your own network.')
  await ask('go', `${SITE}/${'x'.repeat(5000)}`)
  expect(desktop.called('page.load').at(-1)?.[0]).toHaveLength(4000)
})
